/**
 * A browser writes down what a crashed page had in memory, which may be a patient's name or image, and leaves it in the
 * user's own profile. Ours does so in a folder that goes with the run.
 */
import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import path from 'node:path'

const reportsFolder = (profileFolder: string) => path.join(profileFolder, 'crashes')

export async function discardCrashReports(profileFolder: string): Promise<void> {
  await rm(reportsFolder(profileFolder), { recursive: true, force: true, maxRetries: 5 }).catch((error: NodeJS.ErrnoException) => {
    console.warn('[browser] reports of crashes are left behind:', error.code)
  })
}

/** What the browser's environment needs for that. */
export function crashReportSettings(profileFolder: string): Readonly<Record<string, string>> {
  const folder = reportsFolder(profileFolder)
  try {
    // Without it the browser would use its own place again.
    mkdirSync(folder, { recursive: true })
  } catch {
    // Where no folder can be made, no report can be written either.
  }
  // The second keeps reports from the browser's maker, also where the user has agreed to send those of his own browsing.
  return { BREAKPAD_DUMP_LOCATION: folder, CHROME_HEADLESS: '1' }
}
