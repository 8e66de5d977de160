/** Answers a page that asks for an object other than an image: with its content, or with a code that says why there is none. */
import type { ObjectFailure } from '#shared/dicom/object-records.ts'
import { isPathAllowedForRead } from '../access/read-allowlist.ts'
import { handle } from '../core/requests.ts'
import { readWholeFile } from '../files/whole-file-read.ts'
import type { ObjectChannel, ObjectReply } from './extract-object.ts'
import { extractInThread } from './extraction-thread.ts'

type ReadFailure = ObjectFailure<'pathDenied' | 'readFailed'>
type Extract = <C extends ObjectChannel>(channel: C, bytes: Uint8Array) => Promise<ObjectReply<C>>

export function registerObjectRequests(extract: Extract = extractInThread): void {
  const read = async <C extends ObjectChannel>(channel: C, path: unknown): Promise<ObjectReply<C> | ReadFailure> => {
    if (typeof path !== 'string' || !(await isPathAllowedForRead(path))) return { ok: false, error: 'pathDenied' }
    try {
      return await extract(channel, await readWholeFile(path))
    } catch (error) {
      // A message of the file system would name the patient's folder.
      console.warn('[objects]', (error as NodeJS.ErrnoException).code ?? error)
      return { ok: false, error: 'readFailed' }
    }
  }
  handle('dicom:readEncapsulatedDocument', (path) => read('dicom:readEncapsulatedDocument', path))
  handle('dicom:readEncapsulatedVideo', (path) => read('dicom:readEncapsulatedVideo', path))
  handle('dicom:readWaveform', (path) => read('dicom:readWaveform', path))
  handle('dicom:readReport', (path) => read('dicom:readReport', path))
  handle('dicom:readKeyObjectRefs', (path) => read('dicom:readKeyObjectRefs', path))
  handle('dicom:readPresentationState', (path) => read('dicom:readPresentationState', path))
}
