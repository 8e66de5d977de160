/** Answers a page that asks for an object other than an image: with its content, or with a code that says why there is none. */
import type { ObjectFailure } from '#shared/dicom/object-records.ts'
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import { isPathAllowedForRead } from '../access/read-allowlist.ts'
import { handle } from '../core/requests.ts'
import { hasGrown, readWholeFile } from '../files/whole-file-read.ts'
import type { ObjectReply } from './extract-object.ts'
import { extractInThread } from './extraction-thread.ts'

type ReadFailure = ObjectFailure<'pathDenied' | 'readFailed' | 'sourceChanged'>
type Extract = <Kind extends InstanceKind>(kind: Kind, bytes: Uint8Array) => Promise<ObjectReply<Kind>>

export function registerObjectRequests(extract: Extract = extractInThread) {
  const read = <Kind extends InstanceKind>(kind: Kind) => async (path: unknown, listed: ListedObject = {}): Promise<ObjectReply<Kind> | ReadFailure> => {
    if (typeof path !== 'string' || !(await isPathAllowedForRead(path))) return { ok: false, error: 'pathDenied' }
    try {
      const bytes = await readWholeFile(path, listed)
      const { length } = bytes
      const reply = await extract(kind, bytes)
      // The file may still have been on its way when it was first read.
      return reply.ok || !(await hasGrown(path, length)) ? reply : await extract(kind, await readWholeFile(path, listed))
    } catch (error) {
      if (isSourceChanged(error)) return { ok: false, error: 'sourceChanged' }
      // A message of the file system would name the patient's folder.
      console.warn('[objects]', (error as NodeJS.ErrnoException).code ?? error)
      return { ok: false, error: 'readFailed' }
    }
  }
  return handle({
    'dicom:readEncapsulatedDocument': read('document'),
    'dicom:readEncapsulatedVideo': read('video'),
    'dicom:readWaveform': read('waveform'),
    'dicom:readReport': read('report'),
    'dicom:readKeyObjectRefs': read('keyObject'),
    'dicom:readPresentationState': read('presentationState'),
  })
}
