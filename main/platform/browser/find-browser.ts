/** The browsers that can show the program's windows: the one that the user names, else those that are installed, the best first. */
import { accessSync, constants } from 'node:fs'
import path from 'node:path'

export type InstalledBrowser = { readonly name: string; readonly program: string }

/** On macOS a browser's program file is named after the browser. */
const BROWSERS = [
  { name: 'Google Chrome', linux: ['google-chrome-stable', 'google-chrome'], windows: 'Google/Chrome/Application/chrome.exe' },
  { name: 'Microsoft Edge', linux: ['microsoft-edge-stable', 'microsoft-edge'], windows: 'Microsoft/Edge/Application/msedge.exe' },
  { name: 'Chromium', linux: ['chromium', 'chromium-browser'], windows: 'Chromium/Application/chrome.exe' },
] as const

function programsOf({ name, linux, windows }: (typeof BROWSERS)[number]): string[] {
  const { env } = process
  if (process.platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter((folder) => folder !== undefined)
    return folders.map((folder) => path.join(folder, windows))
  }
  if (process.platform === 'darwin') {
    const folders = ['/Applications', path.join(env.HOME ?? '', 'Applications')]
    return folders.map((folder) => path.join(folder, `${name}.app/Contents/MacOS/${name}`))
  }
  const folders = (env.PATH ?? '').split(path.delimiter).filter(path.isAbsolute)
  return linux.flatMap((program) => folders.map((folder) => path.join(folder, program)))
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

export function findBrowsers(): InstalledBrowser[] {
  // The command line of Windows takes quotation marks around a path for a part of the setting. To its user on macOS, a browser is a folder.
  const named = process.env.ORVELLE_BROWSER?.replaceAll('"', '').replace(/([^/]+)\.app\/?$/, '$&/Contents/MacOS/$1')
  if (named) return [{ name: path.parse(named).name, program: named }]
  return BROWSERS.flatMap((browser) => {
    const program = programsOf(browser).find(isProgram)
    return program ? [{ name: browser.name, program }] : []
  })
}

export const findBrowser = (): string | undefined => findBrowsers()[0]?.program
