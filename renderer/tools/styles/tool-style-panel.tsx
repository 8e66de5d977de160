import { RotateCcw } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, formatNumber, Segments } from '../../ui/index.ts'
import { selectedDrawings } from '../drawings/drawings.ts'
import { toolOf, type ToolId } from '../records/tools.ts'
import { choose, chooseForTool, DEFAULT_CHOICES, drawingChoices, THICKNESSES } from './drawing-choices.ts'
import { DrawingColours } from './drawing-colours.tsx'
import { paintOf, restyleByHand, type Paint } from './own-style.ts'
import styles from './style-panel.module.css'
import { ARROW_OF, lineWidthOf, nextPaint, thicknessOf } from './tool-style.ts'

const ARROW_NAMES = { thin: 'arrowSize.small', medium: 'arrowSize.medium', thick: 'arrowSize.large' } as const

/** The colour in which the tool draws next. */
export const useToolColour = (tool: ToolId): string => useStore(drawingChoices, (choices) => nextPaint(toolOf(tool).toolkit, choices).colorHex)

type ToolStylePanelProps = {
  readonly tool: ToolId
  /** The tool's name in the user's language. */
  readonly name: string
}

/** Sets colour and width for all that one tool draws from now on. If one of its drawings is selected, that changes too. */
export function ToolStylePanel({ tool, name }: ToolStylePanelProps) {
  const { t } = useTranslation('viewer')
  const choices = useStore(drawingChoices)
  const selected = useStore(selectedDrawings)
  const { toolkit } = toolOf(tool)
  const own = selected.length === 1 ? selected.filter(({ metadata }) => metadata?.toolName === toolkit) : []
  const next = nextPaint(toolkit, choices)
  const { colour, thickness } = own[0] ? paintOf(own[0], choices) : { colour: next.colorHex, thickness: thicknessOf(toolkit, next.lineWidth) }
  const isArrow = tool === 'arrow'
  const sizeSection = t(isArrow ? 'mpr.style.arrowSizeSection' : 'mpr.style.thicknessSection')

  const drawSoFromNowOn = (paint: Pick<Paint, 'colour' | 'thickness'>) => {
    if (isArrow) choose({ arrowSize: ARROW_OF[paint.thickness] })
    chooseForTool(toolkit, paint)
  }
  const change = (paint: Partial<Pick<Paint, 'colour' | 'thickness'>>) => {
    drawSoFromNowOn({ colour, thickness, ...paint })
    restyleByHand(own, { colour, thickness, ...paint })
  }
  const reset = () => {
    chooseForTool(toolkit, {})
    const { measure, markup, arrowSize } = DEFAULT_CHOICES
    const { colorHex, lineWidth } = nextPaint(toolkit, { ...drawingChoices.getState(), measure, markup, arrowSize })
    restyleByHand(own, { colour: colorHex, thickness: thicknessOf(toolkit, lineWidth) })
  }
  /** A press on what is marked already changes nothing but the tool, which takes over the style of the selected drawing. */
  const keep = ({ target }: MouseEvent) => {
    if ((target as Element).closest('[aria-pressed="true"], [aria-checked="true"]')) drawSoFromNowOn({ colour, thickness })
  }
  return (
    <div className={styles.toolPanel} onClickCapture={keep}>
      <h3>{name}</h3>
      <p className={styles.scope} role="status">
        {t(own.length > 0 ? 'mpr.style.appliesSelected' : 'mpr.style.appliesNew')}
      </p>
      <div className={styles.row}>
        <span>{t('mpr.style.colorSection')}</span>
        <DrawingColours label={name} value={colour} onChange={(hex) => change({ colour: hex.toUpperCase() })} />
      </div>
      <div className={`${styles.row} ${styles.sizes}`}>
        <span>{sizeSection}</span>
        <Segments
          label={sizeSection}
          options={THICKNESSES.map((id) => ({
            id,
            name: t(isArrow ? ARROW_NAMES[id] : `mpr.style.thickness.${id}`),
            content: `${t(isArrow ? ARROW_NAMES[id] : `mpr.style.thickness.${id}`)} ${formatNumber(Number(lineWidthOf(toolkit, id)))} px`,
          }))}
          value={thickness}
          onChange={(id) => change({ thickness: id })}
        />
      </div>
      <Button variant="quiet" icon={<RotateCcw />} onClick={reset}>
        {t('mpr.style.resetTool')}
      </Button>
    </div>
  )
}
