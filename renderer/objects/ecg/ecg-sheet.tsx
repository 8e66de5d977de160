import { useEffect, useLayoutEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { EcgWaveform } from '#shared/object-records.ts'
import { sizeCanvas } from '../pane/output-scale.ts'
import { drawPaper } from './draw-paper.ts'
import type { EcgPageLayout } from './ecg-layout.ts'
import styles from './ecg-pane.module.css'
import { formatMeasure } from './format-measure.ts'
import { partInView } from './sheet-part.ts'

type EcgSheetProps = {
  readonly ecg: EcgWaveform
  readonly layout: EcgPageLayout
  /** Scrolls the sheet. */
  readonly stage: HTMLElement
  readonly view: { readonly width: number; readonly height: number }
}

/** The sheet has its full size, which may be far more than a canvas can hold: what is drawn is the part in view. */
export function EcgSheet({ ecg, layout, stage, view }: EcgSheetProps) {
  const [scroll, setScroll] = useState({ left: 0, top: 0 })
  const [canvas, setCanvas] = useState<HTMLCanvasElement | null>(null)
  const { contentWidth: width, contentHeight: height } = layout
  const { x, y, width: partWidth, height: partHeight } = partInView({ width, height }, view, scroll)

  useEffect(() => {
    const follow = () => setScroll({ left: stage.scrollLeft, top: stage.scrollTop })
    follow()
    stage.addEventListener('scroll', follow, { passive: true })
    return () => stage.removeEventListener('scroll', follow)
  }, [stage])

  useLayoutEffect(() => {
    const context = canvas?.getContext('2d')
    if (!canvas || !context) return
    const scale = sizeCanvas(canvas, partWidth, partHeight)
    context.setTransform(scale, 0, 0, scale, -x * scale, -y * scale)
    drawPaper(context, layout, ecg.groups, { x, y, width: partWidth, height: partHeight })
  }, [canvas, layout, ecg, x, y, partWidth, partHeight])

  return (
    <div className={styles.sheet} style={{ width, height }}>
      <canvas ref={setCanvas} role="img" aria-label={useSummary(ecg)} style={{ left: x, top: y }} />
    </div>
  )
}

function useSummary({ groups, heartRateBpm }: EcgWaveform): string {
  const { t } = useTranslation()
  const { channels, durationSeconds, samplingFrequencyHz } = groups[0]!
  const summary = t('ecg.summary', {
    leads: channels.length,
    seconds: formatMeasure(durationSeconds),
    hz: formatMeasure(samplingFrequencyHz),
    labels: [...new Set(groups.flatMap((group) => group.channels.map(({ label }) => label)))].join(', '),
  })
  return heartRateBpm === undefined ? summary : `${summary} ${t('ecg.heartRateFromFile', { bpm: heartRateBpm })}`
}
