import { ChevronDown, ChevronUp, Contrast, Hand, Maximize, Minus, Pause, Play, Plus, Repeat, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useState, type PointerEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { singleFrames } from '#shared/images/single-frames.ts'
import { createWheelSteps, notchesOf } from '../../imaging/index.ts'
import { fitImage, toolOf, zoomBy } from '../../tools/index.ts'
import { IconButton, KEYS, pressLabel, Spinner, tooltip, useKeys } from '../../ui/index.ts'
import styles from './cine-bar.module.css'
import { CINE_FPS_MAX, CINE_FPS_MIN } from '../cine/cine-rate.ts'
import type { SlicePosition } from '../state/cell-state.ts'
import { useInstances, useIsActive } from '../cell/use-cell.ts'
import { LiveText } from '../texts/live-text.tsx'
import { upArrowSliceDelta, type SliceDelta } from '../slices/slice-direction.ts'
import { createSliceStepHold } from '../slices/slice-step-hold.ts'
import type { Cell } from '../cell/cell.ts'
import { useLongWait } from '../loading/use-long-wait.ts'

const ZOOM_STEP = 1.25

export function CineBar({ cell }: { readonly cell: Cell }) {
  const { t } = useTranslation('viewer')
  const { cine, tools, viewportId } = cell
  const element = useStore(cell.element)
  const isActive = useIsActive(cell)
  const isAlone = useStore(cell.grid, ({ layoutPreset }) => layoutPreset === '1x1')
  const isRebuilt = useStore(cell.state, ({ rebuilt }) => rebuilt !== null)
  const images = singleFrames(useInstances(cell))
  // Headers that arrive later may reverse the direction of the buttons. While the pointer is on the bar, it must stay.
  const [heldDelta, holdDelta] = useState<SliceDelta>()
  const upDelta = isRebuilt ? -1 : heldDelta ?? upArrowSliceDelta(images[0]?.imagePositionPatient, images.at(-1)?.imagePositionPatient)
  const { fps, loop, failed } = useStore(cine.state)
  const loading = useLongWait(useStore(cell.loader.state, ({ phase }) => phase === 'loading'))
  const panActive = useStore(tools.activeTool) === 'pan'
  const windowActive = useStore(tools.activeTool) === 'windowLevel'
  // The counter is as wide as the last number needs, so that the bar does not change its size while numbers grow.
  const counterWidth = useStore(cell.image, ({ sliceTotal }) => counterText({ sliceIndex: sliceTotal, sliceTotal }).length)
  const enabled = isActive && !loading
  const disabled = !enabled
  useKeys('cell', { cine: cine.toggle, takeOver: cine.stop }, enabled)
  useStopOnInput(cell, element, enabled)

  return (
    <div
      role="group"
      aria-label={t('cine.group')}
      onPointerEnter={() => holdDelta(upDelta)}
      onPointerLeave={() => holdDelta(undefined)}
      aria-disabled={disabled}
      aria-busy={loading}
      data-on-image
      className={`${styles.bar} ${isAlone ? styles.alone : ''}`}
    >
      {loading && <Spinner label={t('viewport.loadingSeries')} />}
      <StepButton cell={cell} enabled={enabled} delta={upDelta} icon={<ChevronUp />} />
      <PlayButton cine={cine} disabled={disabled} />
      <StepButton cell={cell} enabled={enabled} delta={upDelta === 1 ? -1 : 1} icon={<ChevronDown />} />

      <span className={styles.rate}>
        <IconButton
          label={t('cine.fpsDecrease')}
          disabled={disabled || fps <= CINE_FPS_MIN}
          icon={<Minus />}
          onClick={() => cine.changeRate(-1)}
        />
        <output className={styles.fps} {...tooltip(t('cine.fps'))}>
          {fps}
        </output>
        <IconButton
          label={t('cine.fpsIncrease')}
          disabled={disabled || fps >= CINE_FPS_MAX}
          icon={<Plus />}
          onClick={() => cine.changeRate(1)}
        />
      </span>
      <IconButton
        className={styles.loop}
        label={t('cine.loop')}
        hint={loop ? t('cine.loopOn') : t('cine.loopOff')}
        pressed={loop}
        disabled={disabled}
        icon={<><Repeat /><span>{t('cine.loopShort')}</span></>}
        onClick={cine.toggleLoop}
      />

      <IconButton className={styles.zoom} label={t('cine.zoomOut')} disabled={disabled} icon={<ZoomOut />} onClick={() => zoomBy(viewportId, 1 / ZOOM_STEP)} />
      <IconButton className={styles.zoom} label={t('cine.zoomIn')} disabled={disabled} icon={<ZoomIn />} onClick={() => zoomBy(viewportId, ZOOM_STEP)} />
      <IconButton label={t('cine.fit')} disabled={disabled} icon={<Maximize />} onClick={() => fitImage(viewportId)} />
      <IconButton
        label={t('cine.pan')}
        hint={panActive ? t('cine.panOn') : undefined}
        pressed={panActive}
        disabled={disabled}
        icon={<Hand />}
        onClick={() => tools.toggle('pan')}
      />
      <IconButton
        label={t('cine.window')}
        hint={windowActive ? t('cine.windowOn') : t('cine.windowOff')}
        pressed={windowActive}
        disabled={disabled}
        icon={<Contrast />}
        onClick={() => tools.toggle('windowLevel')}
      />

      <LiveText className={styles.counter} style={{ minWidth: `${counterWidth}ch` }} source={cell.image} text={counterText} />
      {failed && (
        <span role="alert" className={styles.failed}>
          {t('cine.failed')}
        </span>
      )}
    </div>
  )
}

/** Also stands above ultrasound, where the bar shows only while the pointer is near. */
export function PlayButton({ cine: { state, toggle }, disabled }: Pick<Cell, 'cine'> & { readonly disabled?: boolean }) {
  const { t } = useTranslation('viewer')
  const playing = useStore(state, (now) => now.playing)
  return (
    <IconButton
      label={playing ? t('cine.pause') : t('cine.play')}
      shortcut={pressLabel(KEYS.cell.cine.presses[0], t)}
      pressed={playing}
      disabled={disabled}
      icon={playing ? <Pause /> : <Play />}
      onClick={toggle}
    />
  )
}

const counterText = ({ sliceIndex, sliceTotal }: SlicePosition) => `${Math.max(1, sliceIndex)} / ${sliceTotal}`

type StepButtonProps = {
  readonly cell: Cell
  readonly enabled: boolean
  readonly delta: SliceDelta
  readonly icon: ReactNode
}

/** Goes one slice further when it is pressed, and on and on while it is held. */
function StepButton({ cell, enabled, delta, icon }: StepButtonProps) {
  const { t } = useTranslation('viewer')
  const atEnd = useStore(cell.image, ({ sliceIndex, sliceTotal }) => !isWithin(sliceIndex + delta, sliceTotal))
  const [hold] = useState(createSliceStepHold)
  useEffect(() => hold.stop, [hold])

  const step = () => {
    const next = cell.aimedSlice() + delta
    if (!isWithin(next, cell.image.getState().sliceTotal)) return false
    cell.showSlice(next)
    return true
  }
  const press = (event: PointerEvent) => {
    if (event.button !== 0 || !enabled) return
    event.preventDefault()
    cell.cine.stop()
    hold.start(step)
  }
  return (
    <IconButton
      label={delta === 1 ? t('cine.nextSlice') : t('cine.prevSlice')}
      shortcut={pressLabel(KEYS.cell.slice.presses[delta === 1 ? 1 : 0], t)}
      disabled={!enabled || atEnd}
      icon={icon}
      onPointerDown={press}
      onPointerUp={hold.stop}
      onPointerLeave={hold.stop}
      onPointerCancel={hold.stop}
      onBlur={hold.stop}
      // Only clicks from the keyboard are handled here. They have a `detail` of 0.
      onClick={(event) => {
        if (event.detail > 0) return
        cell.cine.stop()
        step()
      }}
    />
  )
}

const isWithin = (slice: number, total: number) => slice >= 1 && slice <= total

/** Stops cine when the user scrolls with the wheel, begins to draw, activates another cell or hides the page. */
function useStopOnInput({ cine, tools }: Cell, element: HTMLElement | null, enabled: boolean): void {
  useEffect(() => {
    if (!enabled || !element) return
    const end = new AbortController()
    const { signal } = end
    const steps = createWheelSteps()
    element.addEventListener('wheel', (event) => steps(notchesOf(event), performance.now()) !== 0 && cine.stop(), { signal, capture: true, passive: true })
    const draws = () => toolOf(tools.activeTool.getState()).colour !== undefined
    element.addEventListener('pointerdown', ({ button }) => button === 0 && draws() && cine.stop(), { signal, capture: true })
    document.addEventListener('visibilitychange', () => document.hidden && cine.stop(), { signal })
    return () => {
      end.abort()
      cine.stop()
    }
  }, [cine, tools, element, enabled])
}
