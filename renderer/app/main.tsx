/** Start-up of every window's page, in order. */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import type { ErrorArea } from '../analytics/index.ts'
import { ensureImagingInitialized, warmUpGraphics } from '../imaging/index.ts'
import { startLocale, UiLayer } from '../ui/index.ts'
import { GraphicsFailureDialog, PageErrorBoundary, PageFailure } from './page-failure.tsx'
import { watchWindowErrors } from './window-errors.ts'
import { windowKindOf, type WindowKind } from './window-kind.ts'
import { loadWindowRoot } from './window-root.tsx'

const ERROR_AREA: Record<WindowKind, ErrorArea> = {
  main: 'viewer',
  segmentation: 'viewer',
  mpr: 'mpr',
  volume3d: 'volume3d',
  curvedMpr: 'curved_mpr',
}

const kind = windowKindOf(location.hash)
const area = ERROR_AREA[kind]
watchWindowErrors(area)

function firstPaint(): Promise<void> {
  return new Promise((resolve) => {
    const observer = new PerformanceObserver((paints) => {
      if (paints.getEntriesByName('first-contentful-paint').length === 0) return
      observer.disconnect()
      resolve()
    })
    observer.observe({ type: 'paint', buffered: true })
  })
}

const root = createRoot(document.getElementById('root')!)
try {
  const [WindowRoot] = await Promise.all([loadWindowRoot(kind), startLocale()])
  root.render(
    <StrictMode>
      <PageErrorBoundary area={area}>
        <WindowRoot />
        <GraphicsFailureDialog />
      </PageErrorBoundary>
      <UiLayer />
    </StrictMode>,
  )
  // The imaging takes longer to set up than the window to show. Whoever needs it earlier waits for it.
  await firstPaint()
  await ensureImagingInitialized()
  if (kind === 'main') void warmUpGraphics()
} catch (error) {
  console.error('The page could not start:', error)
  root.render(<PageFailure error={error} />)
}
