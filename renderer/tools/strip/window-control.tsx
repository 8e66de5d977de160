import { ChevronDown, Contrast, RotateCcw, SquareDashed } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { isMr } from '#shared/images/modality.ts'
import { reportUsage } from '../../analytics/index.ts'
import { Menu, MenuItem, tooltip } from '../../ui/index.ts'
import type { SectionProps } from './section-props.ts'
import { ToolButton, useToolKey } from './strip-button.tsx'
import styles from './tool-strip.module.css'

/** The button of the window tool, with a menu of other ways to set the window. */
export function WindowControl({ cell, onSelect }: SectionProps) {
  const { t } = useTranslation('viewer')
  const { activeTool } = cell
  const regionKey = useToolKey('windowLevelRegion')
  const entry = useRef<HTMLDivElement>(null)
  const name = t('toolStrip.tools.windowLevelMenu')
  const resetMrWindow = () => {
    cell.applyStoredWindow()
    reportUsage({ type: 'featureUsed', feature: 'mr_window_reset' })
  }
  return (
    <div ref={entry} className={styles.window}>
      <ToolButton
        tool="windowLevel"
        cell={cell}
        isActive={activeTool === 'windowLevel' || activeTool === 'windowLevelRegion'}
        onSelect={onSelect}
      />
      <Menu
        label={name}
        side="right"
        beside={entry}
        trigger={
          <button type="button" className={styles.more} aria-label={name} {...tooltip(name)}>
            <ChevronDown />
          </button>
        }
      >
        <MenuItem icon={<Contrast />} checked={activeTool === 'windowLevel'} onSelect={() => onSelect('windowLevel')}>
          {t('toolStrip.tools.windowLevelChoice')}
        </MenuItem>
        <MenuItem
          icon={<SquareDashed />}
          shortcut={regionKey}
          checked={activeTool === 'windowLevelRegion'}
          onSelect={() => onSelect('windowLevelRegion')}
        >
          {t('toolStrip.tools.windowFromRegion')}
        </MenuItem>
        {isMr(cell.modality) && (
          <MenuItem
            icon={<RotateCcw />}
            disabled={!cell.hasStoredWindow}
            hint={cell.hasStoredWindow ? undefined : t('toolStrip.tools.noStoredWindow')}
            onSelect={resetMrWindow}
          >
            {t('toolStrip.tools.resetMrWindow')}
          </MenuItem>
        )}
      </Menu>
    </div>
  )
}
