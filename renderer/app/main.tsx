/** Start-up of every window's page, in order. */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import type { ErrorArea } from '../analytics/index.ts'
import { ensureImagingInitialized, warmUpGraphics } from '../imaging/index.ts'
import { startLocale, UiLayer } from '../ui/index.ts'
import { GraphicsFailureDialog, PageErrorBoundary, PageFailure } from './page-failure.tsx'
import { RootRouter } from './root-router.tsx'
import { watchWindowErrors } from './window-errors.ts'
import { windowKindOf, type WindowKind } from './window-kind.ts'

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

const root = createRoot(document.getElementById('root')!)
try {
  await Promise.all([startLocale(), ensureImagingInitialized()])
  root.render(
    <StrictMode>
      <PageErrorBoundary area={area}>
        <RootRouter kind={kind} />
        <GraphicsFailureDialog />
      </PageErrorBoundary>
      <UiLayer />
    </StrictMode>,
  )
  if (kind === 'main') requestIdleCallback(() => void warmUpGraphics())
} catch (error) {
  console.error('The page could not start:', error)
  root.render(<PageFailure error={error} />)
}
