/**
 * When a page crashes, the browser writes down what was in memory, which may be a patient's name or image, and keeps that
 * for good. The program's browser puts these reports into a folder that is removed after each run.
 */
import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import path from 'node:path'

/** The name of that folder. */
export const REPORTS = 'crashes'

const reportsFolder = (profileFolder: string) => path.join(profileFolder, REPORTS)

export async function discardCrashReports(profileFolder: string): Promise<void> {
  await rm(reportsFolder(profileFolder), { recursive: true, force: true, maxRetries: 5 }).catch((error: NodeJS.ErrnoException) => {
    console.warn('[browser] reports of crashes are left behind:', error.code)
  })
}

/** Environment variables that send the browser's reports to that folder and nowhere else. */
export function crashReportSettings(profileFolder: string): Readonly<Record<string, string>> {
  const folder = reportsFolder(profileFolder)
  try {
    // When the folder is missing, the browser uses its usual one.
    mkdirSync(folder, { recursive: true })
  } catch {
    // Where no folder can be made, no report can be written either.
  }
  // The second variable keeps the browser from sending reports to its maker, even if the user has agreed to that for his own browsing.
  return { BREAKPAD_DUMP_LOCATION: folder, CHROME_HEADLESS: '1' }
}
