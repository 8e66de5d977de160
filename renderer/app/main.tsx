/** Starts the page of any window. The order of the steps matters. */
import { StrictMode, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { reportUsage, startAnalytics, type ErrorArea } from '../analytics/index.ts'
import { Splash } from '../splash/index.ts'
import { startLocale, UiLayer } from '../ui/index.ts'
import { readToolkit } from './engine/read-toolkit.ts'
import { PageErrorBoundary, PageFailure } from './page-failure.tsx'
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
startAnalytics(kind === 'main' ? 'main' : 'advanced')

const root = createRoot(document.getElementById('root')!)

function show(content?: ReactNode): void {
  root.render(
    <StrictMode>
      <PageErrorBoundary area={area}>{content}</PageErrorBoundary>
      {kind === 'main' && <Splash isWindowReady={content !== undefined} />}
      <UiLayer />
    </StrictMode>,
  )
}

try {
  await startLocale()
  show()
  // The window paints before this, because the imaging toolkit is most of the page's code and takes longer to load than
  // a picture to paint.
  const [, WindowRoot, { GraphicsFailureDialog }, { prepareReading }] = await Promise.all([
    readToolkit(), loadWindowRoot(kind), import('./graphics-failure.tsx'), import('../imaging/index.ts'),
  ])
  prepareReading()
  show(
    <>
      <WindowRoot />
      <GraphicsFailureDialog area={area} />
    </>,
  )
} catch (error) {
  console.error('The page could not start:', error)
  reportUsage({ type: 'appError', area, code: 'unhandled_rejection', error })
  root.render(<PageFailure error={error} />)
}
