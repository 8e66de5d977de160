import { RotateCcw } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, formatNumber, Segments } from '../../ui/index.ts'
import { selectedDrawings } from '../drawings/drawings.ts'
import { toolOf, type ToolId } from '../records/tools.ts'
import { choose, chooseForTool, drawingChoices, THICKNESSES, type Thickness } from './drawing-choices.ts'
import { DrawingColours } from './drawing-colours.tsx'
import { paintOf, restyleByHand } from './own-style.ts'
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

  const change = (paint: { readonly colour?: string; readonly thickness?: Thickness }) => {
    const wanted = { colour, thickness, ...paint }
    if (isArrow) choose({ arrowSize: ARROW_OF[wanted.thickness] })
    chooseForTool(toolkit, wanted)
    restyleByHand(own, wanted)
  }
  const reset = () => {
    chooseForTool(toolkit, {})
    const { colorHex, lineWidth } = nextPaint(toolkit, drawingChoices.getState())
    restyleByHand(own, { colour: colorHex, thickness: thicknessOf(toolkit, lineWidth) })
  }
  return (
    <div className={styles.toolPanel}>
      <h3>{name}</h3>
      <p className={styles.scope} role="status">
        {t(own.length > 0 ? 'mpr.style.appliesSelected' : 'mpr.style.appliesNew')}
      </p>
      <div className={styles.row}>
        <span>{t('mpr.style.colorSection')}</span>
        <DrawingColours label={name} value={colour} onChange={(hex) => change({ colour: hex.toUpperCase() })} />
      </div>
      <div className={styles.row}>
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
