import { useEffect, useState } from 'react'
import type { ObjectError } from '#shared/dicom/object-records.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { listedObject, type ListedObject } from '#shared/images/listed-object.ts'
import { reportUsage, type ObjectFeature } from '../../analytics/index.ts'

type Reply = { readonly ok: true } | { readonly ok: false; readonly error: ObjectError | 'parseError' }

type Options<R extends Reply> = {
  /** The name under which failures are counted. */
  readonly feature?: ObjectFeature
  /** Gets the content back when the pane is closed, or when the content arrives after that. */
  readonly release?: (object: Extract<R, { ok: true }>) => void
}

const READ_FAILED = { ok: false, error: 'readFailed' } as const

/**
 * Reads a file. Answers its content or why it cannot be shown, and undefined while it is being read. The functions that
 * are passed must stay the same between renders.
 */
export function useObject<R extends Reply>(
  file: InstanceRecord | undefined,
  load: (filePath: string, listed: ListedObject) => Promise<R>,
  { feature, release }: Options<R>,
): R | typeof READ_FAILED | undefined {
  // The record of the file may change while a scan goes on, but the pane keeps to the one that it opened. Another file
  // gets another pane.
  const [opened] = useState(file)
  const [object, setObject] = useState<R | typeof READ_FAILED>()
  useEffect(() => {
    let isLeft = false
    let isHeld = false
    const loading = opened ? load(opened.filePath, listedObject(opened)).catch(() => READ_FAILED) : Promise.resolve(READ_FAILED)
    const letGo = (reply: R | typeof READ_FAILED) => void (reply.ok && release?.(reply as Extract<R, { ok: true }>))
    void loading.then((reply) => {
      if (isLeft) return letGo(reply)
      isHeld = true
      if (!reply.ok && feature) reportUsage({ type: 'featureResult', feature, result: 'failed', error: reply.error })
      setObject(reply)
    })
    return () => {
      isLeft = true
      if (isHeld) void loading.then(letGo)
    }
  }, [opened, load, feature, release])
  return object
}
