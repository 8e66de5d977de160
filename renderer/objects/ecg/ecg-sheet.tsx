import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { EcgWaveform } from '#shared/dicom/object-records.ts'
import { isolated, keepDrawn } from '../../ui/index.ts'
import { keepMiddle } from '../pane/keep-middle.ts'
import { sizeCanvas } from '../pane/output-scale.ts'
import { drawPaper } from './draw-paper.ts'
import type { EcgPageLayout, EcgTraceBox } from './ecg-layout.ts'
import styles from './ecg-pane.module.css'
import { formatMeasure } from './format-measure.ts'
import { partInView } from './sheet-part.ts'

type EcgSheetProps = {
  readonly ecg: EcgWaveform
  readonly layout: EcgPageLayout
  /** The element that scrolls the sheet. */
  readonly stage: HTMLElement
  readonly view: { readonly width: number; readonly height: number }
}

/** The whole sheet of an ECG. It may be far larger than a canvas can be, so only the part in view is drawn. */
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

  const before = useRef({ width, height })
  useLayoutEffect(() => {
    const { width: widthBefore, height: heightBefore } = before.current
    before.current = { width, height }
    if (widthBefore === width && heightBefore === height) return
    // The browser has already scrolled a sheet that became smaller. A sheet that is at its beginning stays there.
    stage.scrollTo({
      left: stage.scrollLeft && keepMiddle(scroll.left, view.width, widthBefore, width),
      top: stage.scrollTop && keepMiddle(scroll.top, view.height, heightBefore, height),
      behavior: 'instant',
    })
  }, [width, height, view, stage, scroll])

  useLayoutEffect(() => {
    const context = canvas?.getContext('2d')
    if (!canvas || !context) return
    keepDrawn(canvas, () => {
      const scale = sizeCanvas(canvas, partWidth, partHeight)
      context.setTransform(scale, 0, 0, scale, -x * scale, -y * scale)
      drawPaper(context, layout, ecg.groups, { x, y, width: partWidth, height: partHeight })
    })
  }, [canvas, layout, ecg, x, y, partWidth, partHeight])

  return (
    <div className={styles.sheet} style={{ width, height }}>
      <canvas ref={setCanvas} role="img" aria-label={useSummary(ecg)} style={{ left: x, top: y }} />
      {layout.boxes.map((box) => (
        <div key={`${box.x} ${box.y}`} aria-hidden className={styles.lead} style={{ left: box.x, top: box.y, width: box.width }}>
          <span style={{ maxWidth: roomForName(box, layout) }}>{box.label}</span>
        </div>
      ))}
    </div>
  )
}

/** The name of a short trace is longer than the trace. It ends where the next trace of its row begins. */
function roomForName({ x, y }: EcgTraceBox, { boxes, contentWidth }: EcgPageLayout): number {
  const ends = boxes.filter((other) => other.y === y && other.x > x).map((other) => other.x)
  return Math.min(contentWidth, ...ends) - x - 4
}

function useSummary({ groups, heartRateBpm }: EcgWaveform): string {
  const { t } = useTranslation()
  const { channels, durationSeconds, samplingFrequencyHz } = groups[0]!
  const summary = t('ecg.summary', {
    leads: channels.length,
    seconds: formatMeasure(durationSeconds),
    hz: formatMeasure(samplingFrequencyHz),
    labels: [...new Set(groups.flatMap((group) => group.channels.map(({ label }) => isolated(label))))].join(', '),
  })
  return heartRateBpm === undefined ? summary : `${summary} ${t('ecg.heartRateFromFile', { bpm: heartRateBpm })}`
}
