import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { useShallow } from 'zustand/react/shallow'
import { activeCell, findSeries, useGrid, useScanSession } from '../../session/index.ts'
import { HistogramSection } from '../../tools/index.ts'
import { NO_IMAGE, type Live } from '../../viewer/index.ts'
import styles from './details-panel.module.css'
import { DisplaySection } from './display-section.tsx'
import { SeriesFacts } from './series-facts.tsx'
import { WindowSection } from './window-section.tsx'

/**
 * Hooks cannot be skipped when there is no cell, so useStore needs some store to read. One shared
 * constant keeps the subscription the same from render to render.
 */
const NO_LOAD = createStore(() => ({ phase: 'idle' }))

/** Tells what is known of the active cell's series, and lets the user set how its images are shown. */
export function DetailsPanel() {
  const { t } = useTranslation('viewer')
  // Used as the key of the window section, so that its local state starts afresh when another slot
  // becomes active. A new series in the same slot does not reset it.
  const slot = useGrid(({ activeSlot }) => activeSlot)
  const cell = useGrid(activeCell)
  // The result is compared field by field, so an equal one in a new object causes no render.
  const listed = useScanSession(useShallow(({ index }) => findSeries(index, cell?.seriesUID ?? null)))
  const image = cell?.image ?? NO_IMAGE
  const hasWindow = useStore(image, ({ voi }) => voi !== null)
  const hasFailed = useStore<Live<{ readonly phase: string }>, boolean>(cell?.loader.state ?? NO_LOAD, ({ phase }) => phase === 'error')
  return (
    <div className={styles.panel}>
      <SeriesFacts listed={listed} image={image} />
      {cell && <HistogramSection viewportId={cell.viewportId} />}
      <WindowSection key={slot} cell={cell} image={image} hasWindow={hasWindow} isBlank={hasFailed || Boolean(listed?.series.kind)} />
      <DisplaySection cell={cell} series={listed?.series} image={image} hasWindow={hasWindow} />
      {!listed && <p className={styles.empty}>{t('details.emptyHint')}</p>}
    </div>
  )
}
