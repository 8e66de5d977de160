import { useEffect, useState } from 'react'
import type { AdvancedViewerSession, AdvancedWindowKind } from '#shared/window-records.ts'

/** The series that the main window has opened here; it may open another one, or the same once more. */
export function useAdvancedSession(kind: AdvancedWindowKind): AdvancedViewerSession | null {
  const [session, setSession] = useState<AdvancedViewerSession | null>(null)
  useEffect(() => vexa.onInitAdvancedSession((next) => void (next.kind === kind && setSession(next))), [kind])
  return session
}
