/** Answers a page that asks for an object other than an image: with its content, or with a code that says why there is none. */
import type { ObjectFailure } from '#shared/dicom/object-records.ts'
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'
import { isPathAllowedForRead } from '../access/read-allowlist.ts'
import { handle } from '../core/requests.ts'
import { readWholeFile } from '../files/whole-file-read.ts'
import type { ObjectChannel, ObjectReply } from './extract-object.ts'
import { extractInThread } from './extraction-thread.ts'

type ReadFailure = ObjectFailure<'pathDenied' | 'readFailed' | 'sourceChanged'>
type Extract = <C extends ObjectChannel>(channel: C, bytes: Uint8Array) => Promise<ObjectReply<C>>

export function registerObjectRequests(extract: Extract = extractInThread): void {
  const read = async <C extends ObjectChannel>(channel: C, path: unknown, listed: ListedObject = {}): Promise<ObjectReply<C> | ReadFailure> => {
    if (typeof path !== 'string' || !(await isPathAllowedForRead(path))) return { ok: false, error: 'pathDenied' }
    try {
      return await extract(channel, await readWholeFile(path, listed))
    } catch (error) {
      if (isSourceChanged(error)) return { ok: false, error: 'sourceChanged' }
      // A message of the file system would name the patient's folder.
      console.warn('[objects]', (error as NodeJS.ErrnoException).code ?? error)
      return { ok: false, error: 'readFailed' }
    }
  }
  handle('dicom:readEncapsulatedDocument', (path, listed) => read('dicom:readEncapsulatedDocument', path, listed))
  handle('dicom:readEncapsulatedVideo', (path, listed) => read('dicom:readEncapsulatedVideo', path, listed))
  handle('dicom:readWaveform', (path, listed) => read('dicom:readWaveform', path, listed))
  handle('dicom:readReport', (path, listed) => read('dicom:readReport', path, listed))
  handle('dicom:readKeyObjectRefs', (path, listed) => read('dicom:readKeyObjectRefs', path, listed))
  handle('dicom:readPresentationState', (path, listed) => read('dicom:readPresentationState', path, listed))
}
