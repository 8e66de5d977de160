/*
 * Puts a list of drawing tools behind one button, which opens a popover with a row for each.
 * Whether it is open is kept here, while the active tool belongs to the caller, who learns of a
 * choice through `onSelect`.
 */
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Popover } from '../../ui/index.ts'
import { MenuButton } from '../toolbar/menu-button.tsx'
import { MeasureToolButton } from './measure-tool-button.tsx'
import styles from './measure.module.css'
import type { VolumeDrawingTool } from './tool-style.tsx'

type MoreMeasurementsProps = {
  readonly tools: readonly VolumeDrawingTool[]
  readonly activeTool: string
  readonly onSelect: (tool: VolumeDrawingTool) => void
}

/** The tools that are needed less often. */
export function MoreMeasurements({ tools, activeTool, onSelect }: MoreMeasurementsProps) {
  const { t } = useTranslation('viewer')
  // Held here because choosing a row must close the popover from code.
  const [isOpen, setOpen] = useState(false)
  const select = (tool: VolumeDrawingTool) => {
    setOpen(false)
    onSelect(tool)
  }
  // The rows are hidden while the popover is closed, so its button looks pressed when one of them
  // is active. An `activeTool` that is not in `tools` leaves it unpressed.
  const isActive = tools.some((tool) => tool === activeTool)
  return (
    <Popover
      id="mpr-more-measurements"
      width={248}
      label={t('mpr.measure.moreTitle')}
      open={isOpen}
      onOpenChange={setOpen}
      trigger={<MenuButton label={t('mpr.measure.moreTooltip')} icon={<Ellipsis />} pressed={isActive} />}
    >
      <div className={styles.rows}>
        {tools.map((tool) => (
          <MeasureToolButton key={tool} tool={tool} isActive={tool === activeTool} onSelect={() => select(tool)} isRow />
        ))}
      </div>
    </Popover>
  )
}
