/** Programs that come with Windows, by their full paths. For a mere name Windows could find another program beside the user's files. */
import path from 'node:path'

// PowerShell 7 names its own commands here. The PowerShell of Windows, started from a program that was started there, would take them for its own.
delete process.env.PSModulePath

export function windowsTool(name: string): string {
  return path.win32.join(process.env.SystemRoot ?? process.env.windir ?? 'C:\\Windows', 'System32', name)
}

export const powerShell = () => windowsTool('WindowsPowerShell\\v1.0\\powershell.exe')
