import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { latestPerFrame, type LatestPerFrame } from '../state/latest-per-frame.ts'
import type { SlicePosition } from '../state/cell-state.ts'
import type { Live } from '../state/live.ts'
import { sliceFromKey, sliceFromTrackFraction, thumbMetrics } from './slice-position.ts'
import styles from './slice-scroll-bar.module.css'

type SliceScrollBarProps = {
  readonly slices: Live<SlicePosition>
  readonly isActive: boolean
  /** The slice that was asked for last, counted from 1. Its image may still be loading. The next key goes on from there. */
  readonly aimedSlice: () => number
  /** Asks for a slice, counted from 1. While the thumb is dragged, this happens at most once for each displayed frame. */
  readonly onChange: (sliceIndex: number) => void
}

/** Shows where the slice lies in the stack. The thumb stays with the image on screen until the next one is there. */
export function SliceScrollBar(props: SliceScrollBarProps) {
  const hasSlices = useStore(props.slices, (position) => position.sliceTotal >= 2)
  return hasSlices ? <Track {...props} /> : null
}

function Track({ slices, isActive, aimedSlice, onChange }: SliceScrollBarProps) {
  const { t } = useTranslation('viewer')
  const track = useRef<HTMLDivElement>(null)
  const thumb = useRef<HTMLDivElement>(null)
  const badge = useRef<HTMLSpanElement>(null)
  const [dragging, setDragging] = useState(false)

  useLayoutEffect(() => {
    const draw = () => {
      if (!track.current || !thumb.current || !badge.current) return
      const { sliceIndex: index, sliceTotal: total } = slices.getState()
      const { thumbFraction, topFraction } = thumbMetrics(index, total, 1)
      thumb.current.style.height = `${thumbFraction * 100}%`
      thumb.current.style.translate = `0 ${(topFraction / thumbFraction) * 100}%`
      badge.current.textContent = `${index}/${total}`
      track.current.ariaValueMax = String(total)
      track.current.ariaValueNow = String(index)
      track.current.dataset.tooltip = t('sliceScrollBar.title', { index, total })
    }
    draw()
    return slices.subscribe(draw)
  }, [slices, t])

  const ask = useEffectEvent((slice: number) => {
    // The image on screen may be about to go, so it must be asked for again when the hand comes back to it.
    if (slice !== aimedSlice()) onChange(slice)
  })
  const wish = useRef<LatestPerFrame<number>>(null)
  useEffect(() => {
    const perFrame = latestPerFrame((slice: number) => ask(slice))
    wish.current = perFrame
    return perFrame.cancel
  }, [])

  const wishAtPointer = (event: PointerEvent) => {
    const { sliceIndex, sliceTotal } = slices.getState()
    const box = event.currentTarget.getBoundingClientRect()
    const { thumbPx } = thumbMetrics(sliceIndex, sliceTotal, box.height)
    const usable = Math.max(1, box.height - thumbPx)
    wish.current?.request(sliceFromTrackFraction((event.clientY - box.top - thumbPx / 2) / usable, sliceTotal))
  }
  const press = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    setDragging(true)
    wishAtPointer(event)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const from = aimedSlice()
    const slice = sliceFromKey(event.key, from, slices.getState().sliceTotal, { horizontal: true })
    if (slice === undefined || event.altKey || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    event.stopPropagation()
    if (slice !== from) onChange(slice)
  }

  return (
    <div
      className={`${styles.bar} ${isActive ? styles.active : ''} ${dragging ? styles.dragging : ''}`}
      data-on-image
      onWheel={(event) => event.stopPropagation()}
    >
      <div
        ref={track}
        role="slider"
        tabIndex={0}
        aria-label={t('sliceScrollBar.label')}
        aria-orientation="vertical"
        aria-valuemin={1}
        className={styles.track}
        onPointerDown={press}
        onPointerMove={dragging ? wishAtPointer : undefined}
        onPointerUp={() => setDragging(false)}
        onLostPointerCapture={() => setDragging(false)}
        onKeyDown={onKeyDown}
      >
        <div ref={thumb} className={styles.thumb}>
          <span ref={badge} hidden={!dragging} className={styles.badge} />
        </div>
      </div>
    </div>
  )
}
