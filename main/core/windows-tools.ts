/** Programs that come with Windows, by their full paths: a mere name is looked for beside the user's own files first. */
import path from 'node:path'

export function windowsTool(name: string): string {
  return path.win32.join(process.env.SystemRoot ?? process.env.windir ?? 'C:\\Windows', 'System32', name)
}

export const powerShell = () => windowsTool('WindowsPowerShell\\v1.0\\powershell.exe')
