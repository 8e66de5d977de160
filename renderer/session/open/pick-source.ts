/** Opens what the user picks in a dialog of the system. */
import { reportUsage } from '../../analytics/index.ts'
import { showError } from '../source/window-messages.ts'
import { openCdMount, openDicomFilePath, openFolderPath, openZipPath } from './open-sources.ts'
import { cdMessage } from './refusals.ts'

/** The question whose dialog may not have appeared yet. */
let appearing: object | undefined

// Once the user comes back to this window, it may cover the dialog. The host then shows another in its place.
globalThis.addEventListener?.('focus', () => void (appearing = undefined))

/** A dialog of the system takes a moment to appear. A second press before that must not open a second dialog. */
async function pick<T>(ask: () => Promise<T>): Promise<T | undefined> {
  if (appearing) return undefined
  const question = (appearing = {})
  reportUsage({ type: 'openAsked', launch: 'menu' })
  try {
    return await ask()
  } finally {
    if (appearing === question) appearing = undefined
  }
}

export async function pickFolder(): Promise<void> {
  const picked = await pick(() => vexa.openFolder())
  if (picked && 'folderPath' in picked) await openFolderPath(picked.folderPath)
}

export async function pickDicomFile(): Promise<void> {
  const picked = await pick(() => vexa.openDicomFile())
  // People choose archives here, too, since Windows hides the endings of names.
  if (picked && 'filePath' in picked) await (/\.zip$/i.test(picked.filePath) ? openZipPath : openDicomFilePath)(picked.filePath)
}

export async function pickZip(): Promise<void> {
  const picked = await pick(() => vexa.openZip())
  if (picked && 'zipPath' in picked) await openZipPath(picked.zipPath)
}

export async function pickCd(): Promise<void> {
  const picked = await pick(() => vexa.pickCdMount())
  if (!picked) return
  if (picked.ok) return openCdMount(picked.mountPath ?? '')
  if (picked.code === 'CANCELED') return
  reportUsage({ type: 'openFailed', reason: 'unavailable', disc: picked.code })
  showError(cdMessage(picked.code))
}
