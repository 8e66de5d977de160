/** Which browser has shown the program's windows last, where that is not the first one: the next start need not try the others again. */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { OWN_FILE } from '../../core/user-data-folder.ts'
import type { InstalledBrowser } from './find-browser.ts'

const noteIn = (userData: string) => path.join(userData, 'last-browser')

export function lastBrowser(userData: string): string | undefined {
  try {
    return readFileSync(noteIn(userData), 'utf8')
  } catch {
    return undefined
  }
}

export function noteLastBrowser(userData: string, { program }: InstalledBrowser, installed: readonly InstalledBrowser[]): void {
  try {
    if (program === installed[0]?.program) rmSync(noteIn(userData), { force: true })
    else writeFileSync(noteIn(userData), program, OWN_FILE)
  } catch {
    // Without the note, the next start only takes longer.
  }
}
