/*
 * Draws the tools section: the choice of pen, brush or edge snap, the settings of the chosen one,
 * undo, clearing a slice and the opacity of the outlines. Two sources must be read together: the
 * hand holds the mode, the brush size and whether to add or take, and the pen tells whether
 * outlines are being drawn at all. Choices go out through takePen and changeHand and come back
 * through the hooks, so no state is kept here. The compact layout drops the picture, the brush's
 * short texts and the buttons beside its slider.
 */
import { Eraser, Magnet, Minus, Paintbrush, Pencil, Plus, Undo2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { undoDrawing, useHistory } from '../../tools/index.ts'
import { Button, IconButton, Segments, Slider, tooltip, withEveryTooltip } from '../../ui/index.ts'
import { HowTo } from '../how-to/how-to.tsx'
import {
  BRUSH_SIZE_MAX_MM, BRUSH_SIZE_MIN_MM, BRUSH_SIZE_STEP_MM, type Hand, type OutlineMode,
} from '../../lesions/index.ts'
import { changeHand, takePen } from '../draw/pen.ts'
import { editLesion, withRegion } from '../measured/edit-lesion.ts'
import { Halves } from '../cards/halves.tsx'
import { useActiveLesion, useCellElement, useLesions, useMeasuredCell, usePen, useSlice, useStack } from '../measured/use-measured-cell.ts'
import { OutlineOpacitySlider } from '../cards/outline-opacity-slider.tsx'
import styles from './slice.module.css'

/**
 * The order is that of the segments. The id goes into the hand and the text keys, while `tool` is
 * the name used in usage reports. The brush is reported as brush_add even when it is set to take
 * away.
 */
const MODES = [
  { id: 'pen', text: 'modePen', Icon: Pencil, tool: 'pen' },
  { id: 'brush', text: 'modeBrush', Icon: Paintbrush, tool: 'brush_add' },
  { id: 'edgeSnap', text: 'modeEdgeSnap', Icon: Magnet, tool: 'livewire' },
] as const

/**
 * isReady disables the modes and their settings, but not undo, clearing or the opacity, which do
 * not receive it.
 */
type ToolsSectionProps = { readonly isReady: boolean; readonly isCompact: boolean }

/** The tools for drawing outlines. Choosing one makes it the tool of the left mouse button. */
export function SliceToolsSection({ isReady, isCompact }: ToolsSectionProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice' })
  const cell = useMeasuredCell()
  const element = useCellElement()
  // The hand keeps its mode while another pen or none is taken, so the full layout can go on
  // showing the tip and settings of that mode.
  const hand = useLesions((lesions) => lesions.hand)
  // While this is false no segment is marked as chosen, although the hand still has a mode.
  const isArmed = usePen() === 'outline'
  // Runs for a choice of mode only. Switching between add and take goes straight to takePen in
  // Settings and is not reported. The find cannot fail, since the segments are made from the same
  // list.
  const choose = (mode: OutlineMode) => {
    takePen(cell, { draws: 'outline', mode })
    reportUsage({ type: 'volumeMeasured', step: 'tool_used', method: 'slice', tool: MODES.find(({ id }) => id === mode)!.tool })
  }
  // The tip and the settings are built once for both layouts. The full one always shows them,
  // beside the picture, and the compact one only while the pen draws outlines.
  const tip = <p className={styles.tip}>{t(`toolTip.${hand.mode}`)}</p>
  const settings = <Settings hand={hand} isArmed={isArmed} isReady={isReady} isCompact={isCompact} />
  return (
    <section className={styles.tools}>
      <h3>{t('toolsLabel')}</h3>
      <div className={styles.modes} data-compact={isCompact || undefined}>
        <Segments
          label={t('draw.modesLabel')}
          value={isArmed ? hand.mode : undefined}
          disabled={!isReady}
          onChange={choose}
          options={MODES.map(({ id, text, Icon }) => ({ id, name: t(`draw.${text}`), content: <><Icon aria-hidden />{t(`draw.${text}`)}</> }))}
        />
      </div>
      {!isArmed && <p role="status" className={styles.tip}>{t('pickTool')}</p>}
      {isCompact ? isArmed && <>{tip}{settings}</> : (
        <div className={styles.mode}>
          <HowTo step={`slice-${hand.mode}`} button="picture" cellElement={element} />
          <div>{tip}{settings}</div>
        </div>
      )}
      {isArmed && <p role="status" className={styles.waiting}>{t('waiting')}</p>}
      <Corrections />
      <OutlineOpacitySlider />
    </section>
  )
}

/**
 * Takes back drawing in two ways. Undo is called without a cell or lesion, whereas clearing names
 * both and removes the region of one image from the active lesion.
 */
function Corrections() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice' })
  const cell = useMeasuredCell()
  const { id, drawing } = useActiveLesion()
  const { slice } = useSlice()
  // Slices are counted from 1 and images from 0, so slice 5 reads images[4].
  const uid = useStack().images[slice - 1]?.uid ?? ''
  const { canUndo } = useHistory()
  return (
    <Halves>
      <Button icon={<Undo2 />} disabled={!canUndo} onClick={() => void undoDrawing()} {...tooltip(t('undo'))} {...withEveryTooltip}>{t('undo')}</Button>
      <Button
        icon={<Eraser />} disabled={!drawing.regions.has(uid)}
        onClick={() => editLesion(cell, id, (now) => withRegion(now, uid, undefined))} {...tooltip(t('clearSlice'))} {...withEveryTooltip}
      >
        {t('clearSlice')}
      </Button>
    </Halves>
  )
}

type SettingsProps = { readonly hand: Hand; readonly isArmed: boolean; readonly isReady: boolean; readonly isCompact: boolean }

/** The settings of pen and brush. The edge snap has none. */
function Settings({ hand, isArmed, isReady, isCompact }: SettingsProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice' })
  const cell = useMeasuredCell()
  const { mode, brushMm } = hand
  // This return must stay below the hooks, which React needs in the same order on each render.
  // After it the mode is pen or brush, which is what allows hand[mode] to be read.
  if (mode === 'edgeSnap') return null
  // Both tools share the ids add and take, as these are the values stored in the hand. When
  // compact, the brush shows bare icons while the pen keeps its short texts; the full name is
  // given either way.
  const changes = mode === 'pen' ? [
    { id: 'add', name: t('pen.add'), content: <><Plus aria-hidden />{t('pen.addShort')}</>, ...(isCompact && { hint: '' }) },
    { id: 'take', name: t('pen.erase'), content: <><Minus aria-hidden />{t('pen.eraseShort')}</>, ...(isCompact && { hint: '' }) },
  ] as const : [
    { id: 'add', name: t('brush.add'), content: <><Plus aria-hidden />{!isCompact && t('brush.addShort')}</> },
    { id: 'take', name: t('brush.subtract'), content: <><Minus aria-hidden />{!isCompact && t('brush.subtractShort')}</> },
  ] as const
  // Changes the size without taking the pen, so resizing does not arm the brush. Choosing add or
  // take does, and sets the value for the present mode only.
  const resize = (mm: number) => changeHand(cell, { brushMm: mm })
  return (
    <div className={styles.settings}>
      <Segments
        label={t(mode === 'pen' ? 'draw.modePen' : 'brush.title')}
        options={changes}
        value={isArmed ? hand[mode] : undefined}
        disabled={!isReady}
        onChange={(change) => takePen(cell, { draws: 'outline', [mode]: change })}
      />
      {mode === 'brush' && (
        <div className={styles.size}>
          {!isCompact && (
            <IconButton label={t('brush.sizeDown')} icon={<Minus />} disabled={!isReady} onClick={() => resize(brushMm - BRUSH_SIZE_STEP_MM)} />
          )}
          <Slider
            label={t('brush.size')} min={BRUSH_SIZE_MIN_MM} max={BRUSH_SIZE_MAX_MM} step={BRUSH_SIZE_STEP_MM}
            value={brushMm} disabled={!isReady} onChange={resize}
          />
          {!isCompact && (
            <IconButton label={t('brush.sizeUp')} icon={<Plus />} disabled={!isReady} onClick={() => resize(brushMm + BRUSH_SIZE_STEP_MM)} />
          )}
          <output>{t('brush.sizeValue', { mm: brushMm })}</output>
        </div>
      )}
    </div>
  )
}
