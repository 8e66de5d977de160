import type { ComponentProps, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, KEYS, pressLabel, tooltip } from '../../ui/index.ts'
import { toolOf, type ToolId, type ToolWithButton } from '../records/tools.ts'
import type { SectionProps } from './section-props.ts'
import styles from './tool-strip.module.css'

type StripButtonProps = Omit<ComponentProps<'button'>, 'children' | 'className'> & {
  readonly icon: ReactNode
  /** Short words beside the icon. The wide strip shows only the icon. */
  readonly text: string
  /** Says in full what the button does, in its tooltip and for screen readers. */
  readonly title: string
  readonly shortcut?: string
  /** Whether the button is pressed. Leave it out for a button that only does something once. */
  readonly pressed?: boolean
  readonly isDestructive?: boolean
}

export function StripButton({ icon, text, title, shortcut, pressed, isDestructive, ...rest }: StripButtonProps) {
  return (
    <Button
      variant="quiet"
      icon={icon}
      className={`${styles.entry} ${isDestructive ? styles.destructive : ''}`}
      aria-label={shortcut ? `${title} (${shortcut})` : title}
      aria-pressed={pressed}
      {...tooltip(title, shortcut)}
      {...rest}
    >
      <span className={styles.text}>{text}</span>
      {shortcut && <kbd className={styles.shortcut}>{shortcut}</kbd>}
    </Button>
  )
}

/** The name of the first key that chooses the tool, as the user reads it. */
export function useToolKey(tool: ToolId): string | undefined {
  const { t } = useTranslation('viewer')
  const { key } = toolOf(tool)
  return key && pressLabel(KEYS.cell[key].presses[0], t)
}

type ToolButtonProps = SectionProps & {
  readonly tool: ToolWithButton
  readonly isActive?: boolean
}

export function ToolButton({ tool, cell, isActive = tool === cell.activeTool, onSelect }: ToolButtonProps) {
  const { t } = useTranslation('viewer')
  const shortcut = useToolKey(tool)
  const { icon: Icon } = toolOf(tool)
  return (
    <StripButton
      icon={Icon && <Icon />}
      text={t(`toolStrip.rows.${tool}`)}
      title={t(`toolStrip.tools.${tool}`)}
      shortcut={shortcut}
      pressed={isActive}
      onClick={() => onSelect(tool)}
    />
  )
}
