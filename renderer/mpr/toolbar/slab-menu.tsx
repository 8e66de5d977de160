/*
 * Shows the slab settings in a popover whose button looks pressed while the slab is on. The values
 * live in the `slab` record of the `mprControls` store, and each control hands `setMprSlab` only
 * the one field that it changes. There is no draft and no confirming step: every change is passed
 * on at once.
 */
import { Layers } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Popover, Segments, Slider } from '../../ui/index.ts'
import { MenuButton } from '../../volume-window/index.ts'
import { mprControls, setMprSlab } from '../engine/controls.ts'
import { MPR_SLAB_MAX_MM, MPR_SLAB_MIN_MM, SLAB_MODES } from '../planes/mpr-tools.ts'
import styles from './slab-menu.module.css'

/** Chooses how many slices are shown as one, and how they are blended. */
export function SlabMenu() {
  const { t } = useTranslation('viewer')
  // Zustand compares the selected record by identity. A changed slab must therefore arrive as a
  // new record to be seen here, while changes to other controls that keep the record do not redraw
  // the menu. Thickness and mode are read even when the slab is off, but their controls are drawn
  // only when it is on.
  const { enabled, thicknessMm, mode } = useStore(mprControls, (controls) => controls.slab)
  return (
    <Popover
      id="mpr-slab-menu"
      width={268}
      label={t('mpr.slab.menuTitle')}
      trigger={<MenuButton label={t('mpr.slab.tooltip')} icon={<Layers />} pressed={enabled} />}
    >
      <div className={styles.menu}>
        <label className={styles.switch}>
          <input type="checkbox" checked={enabled} onChange={(event) => setMprSlab({ enabled: event.target.checked })} />
          {t('mpr.slab.enable')}
        </label>
        <p className={styles.hint}>{t(enabled ? 'mpr.slab.hint' : 'mpr.slab.offHint')}</p>
        {enabled && (
          <>
            <Slider
              label={t('mpr.slab.thicknessAria')}
              caption={t('mpr.slab.thicknessLabel', { mm: thicknessMm })}
              min={MPR_SLAB_MIN_MM}
              max={MPR_SLAB_MAX_MM}
              value={thicknessMm}
              onChange={(mm) => setMprSlab({ thicknessMm: mm })}
            />
            <div className={styles.modes}>
              <Segments
                label={t('mpr.slab.modeGroup')}
                options={SLAB_MODES.map((id) => ({ id, name: t(`mpr.slab.mode.${id}`) }))}
                value={mode}
                onChange={(id) => setMprSlab({ mode: id })}
              />
            </div>
          </>
        )}
      </div>
    </Popover>
  )
}
