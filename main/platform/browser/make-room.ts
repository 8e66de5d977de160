/** The browser begins anew without the user's settings where the disk is too full to open them. */
import { rm, statfs } from 'node:fs/promises'
import path from 'node:path'

const ENOUGH_BYTES = 16 * 1024 * 1024
/** What the browser keeps only to be faster, and makes again. */
const CACHES = ['Cache', 'Code Cache', 'GPUCache', 'DawnGraphiteCache', 'DawnWebGPUCache']

/** Call before the browser starts. */
export async function makeRoomForSettings(profileFolder: string): Promise<void> {
  try {
    const { bavail, bsize } = await statfs(profileFolder)
    if (bavail * bsize >= ENOUGH_BYTES) return
    await Promise.all(CACHES.map((name) => rm(path.join(profileFolder, 'Default', name), { recursive: true, force: true })))
  } catch {
    // At the first start there is no profile yet. Otherwise the window opens all the same.
  }
}
