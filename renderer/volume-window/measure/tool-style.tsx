import { ChevronDown } from 'lucide-react'
import type { RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import { toolOf, ToolStylePanel, useToolColour } from '../../tools/index.ts'
import { Button, Popover } from '../../ui/index.ts'
import { MoreButton } from '../toolbar/split-button.tsx'
import styles from './measure.module.css'

/** The tools that can draw in a volume. */
export type VolumeDrawingTool = 'length' | 'angle' | 'rect' | 'ellipse' | 'arrow'

type ToolStyleProps = {
  readonly tool: VolumeDrawingTool
  /** The name that the tool's own button has. */
  readonly name: string
  /** What the panel stands under. Without it, that is the button which opens it. */
  readonly beside?: RefObject<HTMLElement | null>
  /** Shows the button as a row of a menu, with the tool's name. Otherwise it is the narrow one beside that of the tool. */
  readonly isRow?: boolean
}

/** A button that opens the tool's colours and sizes. */
export function ToolStyle({ tool, name, beside, isRow = false }: ToolStyleProps) {
  const { t } = useTranslation('viewer')
  const colour = useToolColour(tool)
  const label = t('mpr.style.openToolStyle', { tool: name })
  const { icon: Icon, toolkit } = toolOf(tool)
  return (
    <Popover
      id={`mpr-tool-style-${toolkit}`}
      label={t('mpr.style.toolStyleTitle', { tool: name })}
      width={220}
      beside={beside}
      trigger={
        isRow ? (
          <Button variant="quiet" icon={Icon && <Icon />} aria-label={label} className={styles.row}>
            <span>{name}</span>
            <i className={styles.colour} style={{ background: colour }} />
            <ChevronDown />
          </Button>
        ) : (
          <MoreButton label={label} mark={colour} />
        )
      }
    >
      <ToolStylePanel tool={tool} name={name} />
    </Popover>
  )
}
