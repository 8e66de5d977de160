/** On a full disk the browser cannot open the user's settings and begins with none. So its caches are deleted beforehand. */
import { rm, statfs } from 'node:fs/promises'
import path from 'node:path'

const ENOUGH_BYTES = 16 * 1024 * 1024
/** Folders that only make the browser faster; it fills them again. */
const CACHES = ['Cache', 'Code Cache', 'GPUCache', 'DawnGraphiteCache', 'DawnWebGPUCache']

/** Deletes the caches of the browser if the disk is full. Call before the browser starts. */
export async function makeRoomForSettings(profileFolder: string): Promise<void> {
  try {
    const { bavail, bsize } = await statfs(profileFolder)
    if (bavail * bsize >= ENOUGH_BYTES) return
    await Promise.all(CACHES.map((name) => rm(path.join(profileFolder, 'Default', name), { recursive: true, force: true })))
  } catch {
    // At the first start there is no profile yet. Any other failure only means that the browser may begin without settings.
  }
}
