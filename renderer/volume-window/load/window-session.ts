import { useEffect, useState } from 'react'
import type { AdvancedViewerSession, AdvancedWindowKind } from '#shared/windows/window-records.ts'
import { loadVolumeImages } from '../../imaging/index.ts'

/** What cannot be read, whoever shows the series will tell. */
const readImages = ({ instances }: AdvancedViewerSession) =>
  loadVolumeImages(instances, { signal: new AbortController().signal, onProgress() {} }).catch(() => {})

/** A drag under way, or words that are being typed for what was just drawn, would be lost with the views. */
async function untilHandsRest(): Promise<void> {
  while (document.querySelector(':active, form')) await new Promise((resolve) => setTimeout(resolve, 200))
}

/** The series that the main window has opened here; it may open another one, or the same once more. */
export function useAdvancedSession(kind: AdvancedWindowKind): AdvancedViewerSession | null {
  const [session, setSession] = useState<AdvancedViewerSession | null>(null)
  useEffect(() => {
    let last: AdvancedViewerSession | undefined
    return vexa.onInitAdvancedSession(async (next) => {
      if (next.kind !== kind) return
      const hasGrown = last !== undefined && next.instances.length > last.instances.length
      last = next
      // Whoever works with what there is does not have to wait for a slow disc.
      if (hasGrown) await readImages(next).then(untilHandsRest)
      if (last === next) setSession(next)
    })
  }, [kind])
  return session
}
