/*
 * Gathers the style of each given tool and the choice of labels in one popover. The caller decides
 * which tools get a row, and each row is a `ToolStyle` named by the tool's translated name. The
 * labels have one setting for all tools.
 */
import { Palette } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { setMeasurementLabelsVisible, useMeasurementLabelsVisible } from '../../tools/index.ts'
import { Popover, Segments } from '../../ui/index.ts'
import { MenuButton, ToolStyle, type VolumeDrawingTool } from '../../volume-window/index.ts'
import styles from './style-menu.module.css'

/** How measurements look, in one menu instead of a button beside each tool. */
export function StyleMenu({ tools }: { readonly tools: readonly VolumeDrawingTool[] }) {
  const { t } = useTranslation('viewer')
  // `Segments` works with ids, so the boolean becomes `on` or `off` for display and is turned back
  // by comparing the chosen id with `on`.
  const areLabelsShown = useMeasurementLabelsVisible()
  return (
    <Popover label={t('mpr.style.menuTitle')} width={248} trigger={<MenuButton label={t('mpr.style.menuTitle')} icon={<Palette />} />}>
      <div className={styles.menu}>
        <div role="group" aria-label={t('mpr.style.colorMenuTitle')} className={styles.colours}>
          <h3 aria-hidden>{t('mpr.style.colorMenuTitle')}</h3>
          {tools.map((tool) => <ToolStyle key={tool} tool={tool} name={t(`toolStrip.rows.${tool}`)} isRow />)}
        </div>
        <Segments
          label={t('mpr3d.short.labels')}
          options={[{ id: 'on', name: t('mpr.labels.on') }, { id: 'off', name: t('mpr.labels.off') }]}
          value={areLabelsShown ? 'on' : 'off'}
          onChange={(id) => setMeasurementLabelsVisible(id === 'on')}
        />
      </div>
    </Popover>
  )
}
