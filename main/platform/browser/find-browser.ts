/** The browser that shows the program's windows: the one that the user names, else an installed one. */
import { accessSync, constants } from 'node:fs'
import path from 'node:path'

const LINUX_NAMES = ['google-chrome-stable', 'google-chrome', 'microsoft-edge-stable', 'microsoft-edge', 'chromium', 'chromium-browser']
const MAC_APPS = ['Google Chrome', 'Microsoft Edge', 'Chromium']
const WINDOWS_PROGRAMS = ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe', 'Chromium/Application/chrome.exe']

function candidates(): string[] {
  const { env } = process
  if (process.platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter((folder) => folder !== undefined)
    return WINDOWS_PROGRAMS.flatMap((program) => folders.map((folder) => path.join(folder, program)))
  }
  if (process.platform === 'darwin') {
    const folders = ['/Applications', path.join(env.HOME ?? '', 'Applications')]
    return MAC_APPS.flatMap((app) => folders.map((folder) => path.join(folder, `${app}.app/Contents/MacOS/${app}`)))
  }
  const folders = (env.PATH ?? '').split(path.delimiter).filter(path.isAbsolute)
  return LINUX_NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name)))
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

export function findBrowser(): string | undefined {
  return process.env.ORVELLE_BROWSER || candidates().find(isProgram)
}
