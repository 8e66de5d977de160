import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toolOf, ToolStylePanel, useToolColour } from '../../tools/index.ts'
import { Button, IconButton, Popover } from '../../ui/index.ts'
import { MoreButton, SplitButton } from '../toolbar/split-button.tsx'
import styles from './measure-tool-button.module.css'

/** The tools that can draw in a volume. */
export type VolumeDrawingTool = 'length' | 'angle' | 'rect' | 'ellipse' | 'arrow'

type MeasureToolButtonProps = {
  readonly tool: VolumeDrawingTool
  /** Says what the tool does where this differs from the main window. */
  readonly label?: string
  readonly isActive: boolean
  readonly onSelect: () => void
  /** A word that stands under the icon. */
  readonly caption?: string
  /** Shows the button as a row of a menu, with the tool's name beside its icon. */
  readonly isRow?: boolean
}

/** A button for a drawing tool, with a narrow one beside it that opens the tool's colours and sizes. */
export function MeasureToolButton({ tool, label, isActive, onSelect, caption, isRow = false }: MeasureToolButtonProps) {
  const { t } = useTranslation('viewer')
  const [isOpen, setOpen] = useState(false)
  const colour = useToolColour(tool)
  const name = t(`toolStrip.rows.${tool}`)
  const { icon: Icon } = toolOf(tool)
  const icon = Icon && <Icon />
  return (
    <SplitButton>
      {isRow ? (
        <Button variant="quiet" icon={icon} aria-pressed={isActive} className={styles.row} onClick={onSelect}>
          {name}
        </Button>
      ) : (
        <IconButton label={label ?? t(`toolStrip.tools.${tool}`)} icon={icon} caption={caption} pressed={isActive} onClick={onSelect} />
      )}
      <Popover
        label={t('mpr.style.toolStyleTitle', { tool: name })}
        open={isOpen}
        onOpenChange={setOpen}
        trigger={<MoreButton label={t('mpr.style.openToolStyle', { tool: name })} mark={colour} />}
      >
        <ToolStylePanel tool={tool} name={name} />
      </Popover>
    </SplitButton>
  )
}
