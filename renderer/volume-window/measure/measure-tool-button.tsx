import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { toolOf } from '../../tools/index.ts'
import { Button, IconButton } from '../../ui/index.ts'
import { SplitButton } from '../toolbar/split-button.tsx'
import styles from './measure.module.css'
import { ToolStyle, type VolumeDrawingTool } from './tool-style.tsx'

type MeasureToolButtonProps = {
  readonly tool: VolumeDrawingTool
  /** The tool's name where it has another one than in the main window. */
  readonly label?: string
  readonly isActive: boolean
  readonly onSelect: () => void
  /** A word that stands under the icon. */
  readonly caption?: string
  /** Shows the button as a row of a menu, with the tool's name beside its icon. */
  readonly isRow?: boolean
  /** Set it to false where the tool's colours and sizes are offered elsewhere. */
  readonly hasStyle?: boolean
}

/** A button for a drawing tool, with a narrow one beside it that opens the tool's colours and sizes. */
export function MeasureToolButton({ tool, label, isActive, onSelect, caption, isRow = false, hasStyle = true }: MeasureToolButtonProps) {
  const { t } = useTranslation('viewer')
  const name = label ?? t(`toolStrip.rows.${tool}`)
  const group = useRef<HTMLDivElement>(null)
  const { icon: Icon } = toolOf(tool)
  const icon = Icon && <Icon />
  return (
    <SplitButton ref={group}>
      {isRow ? (
        <Button variant="quiet" icon={icon} aria-pressed={isActive || undefined} className={styles.row} onClick={onSelect}>
          {name}
        </Button>
      ) : (
        <IconButton label={name} icon={icon} caption={caption} pressed={isActive || undefined} onClick={onSelect} />
      )}
      {hasStyle && <ToolStyle tool={tool} name={name} beside={group} />}
    </SplitButton>
  )
}
