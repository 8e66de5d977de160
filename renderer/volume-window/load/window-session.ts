import { useEffect, useState } from 'react'
import type { AdvancedViewerSession, AdvancedWindowKind } from '#shared/windows/window-records.ts'
import { loadVolumeImages } from '../../imaging/index.ts'
import { untilHandsRest } from '../../ui/index.ts'

/** Errors are ignored here: loading the volume meets the same files and reports them. */
const readImages = ({ instances }: AdvancedViewerSession) =>
  loadVolumeImages(instances, { signal: new AbortController().signal, onProgress() {} }).catch(() => {})

/**
 * The series that the main window has opened in this window. It may later send another one, or the same one with more
 * images.
 */
export function useAdvancedSession(kind: AdvancedWindowKind): AdvancedViewerSession | null {
  const [session, setSession] = useState<AdvancedViewerSession | null>(null)
  useEffect(() => {
    let last: AdvancedViewerSession | undefined
    return vexa.onInitAdvancedSession(async (next) => {
      if (next.kind !== kind) return
      const hasGrown = last !== undefined && next.instances.length > last.instances.length
      last = next
      // The images that were found since are read before the window shows them, so that the user can go on working meanwhile.
      if (hasGrown) await readImages(next).then(() => untilHandsRest(document))
      if (last === next) setSession(next)
    })
  }, [kind])
  return session
}
