/*
 * Lists the saved lesions and passes them on to the scene, which draws them. The records come from
 * the `savedLesions` store, while `isMarking` and the hidden ids come from the scene, so a lesion
 * can be listed before it is built in the volume. The rows hold no state: the eye and the button
 * act on the scene by the lesion's id.
 */
import { Crosshair } from 'lucide-react'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { Button, formatNumber, inCm3, Spinner, tooltip, withEveryTooltip } from '../../ui/index.ts'
import type { VolumeViewProps } from '../../volume-window/index.ts'
import { goToLesion, setLesionVisible, showLesions } from '../scene/scene-lesions.ts'
import { volumeScene } from '../scene/volume-scene.ts'
import { EyeToggle } from './eye-toggle.tsx'
import { savedLesions } from './saved-lesions.ts'
import styles from './planning-panel.module.css'

export function LesionList({ session }: Pick<VolumeViewProps, 'session'>) {
  const { t } = useTranslation('viewer')
  // A failed read also leaves an empty list, so `hasFailed` is asked before `isLoading` and the
  // length. Otherwise the user would be told that there are no lesions.
  const { lesions, isLoading, hasFailed } = useStore(savedLesions)
  const isMarking = useStore(volumeScene, ({ scene }) => scene?.isMarking === true)
  // Records are compared by identity, which works because `readSeriesLesions` keeps the old array
  // if nothing has changed. Opening the panel again therefore does not build the same lesions
  // twice. A continued scene starts with no lesions; the panel is taken away until that volume is
  // shown, and this effect runs again when the list returns.
  useEffect(() => {
    const shown = volumeScene.getState().scene?.lesions ?? []
    if (lesions.length !== shown.length || lesions.some((lesion, index) => shown[index] !== lesion)) showLesions(lesions, session.instances)
  }, [lesions, session])
  return (
    <section aria-labelledby="lesions-title" className={styles.section}>
      <h3>
        <span id="lesions-title">{t('mpr3d.planning.lesions')}</span>
        <span aria-label={t('mpr3d.planning.lesionsCount', { count: lesions.length })} className={styles.count}>
          {lesions.length}
        </span>
      </h3>
      <p className={styles.help}>{t('mpr3d.planning.lesionsHelp')}</p>
      {hasFailed ? (
        <p role="alert" className={styles.alert}>{t('mpr3d.tools.lesionsError')}</p>
      ) : isLoading ? (
        <Spinner label={t('mpr3d.tools.lesionsBuilding')} />
      ) : lesions.length === 0 ? (
        <p className={styles.help}>{t('mpr3d.tools.lesionsEmpty')}</p>
      ) : (
        <ul className={styles.lesions}>
          {lesions.map((lesion) => (
            <LesionRow key={lesion.id} lesion={lesion} />
          ))}
        </ul>
      )}
      {isMarking && (
        <p className={`${styles.help} ${styles.building}`}>
          <Spinner />
          {t('mpr3d.tools.lesionsBuilding')}
        </p>
      )}
      <p className={styles.help}>{t('mpr3d.planning.rememberNote')}</p>
    </section>
  )
}

/** The second decimal is left out if it is 0. */
const volumeText = (cm3: number) => inCm3(formatNumber(cm3, { decimals: Math.round(cm3 * 100) % 10 === 0 ? 1 : 2, isCount: true }))

function LesionRow({ lesion: { id, name, color, volumeCm3, method } }: { readonly lesion: VolumeResultRecord }) {
  const { t } = useTranslation('viewer')
  // The scene stores the ids that are hidden, not those that are shown, so a newly saved lesion is
  // visible without being entered anywhere. Without a scene the eye is drawn open.
  const isVisible = useStore(volumeScene, ({ scene }) => scene?.hiddenLesions.includes(id) !== true)
  const toggle = (isOn: boolean) => {
    // Only showing a lesion is counted as use, not hiding it.
    if (isOn) reportUsage({ type: 'featureUsed', feature: 'mr3d_lesions' })
    setLesionVisible(id, isOn)
  }
  return (
    <li className={styles.row}>
      <EyeToggle isOn={isVisible} label={name} onToggle={toggle} />
      <span>
        <span className={styles.row}>
          <span className={styles.dot} style={{ background: color }} />
          <span className={styles.name} {...tooltip(name)}>{name}</span>
        </span>
        <span className={styles.help}>{`${volumeText(volumeCm3)} · ${t(`volumeMeasure.result.method.${method}`)}`}</span>
      </span>
      <Button
        variant="quiet" icon={<Crosshair />} aria-label={`${t('mpr3d.planning.go')}: ${name}`} onClick={() => goToLesion(id)}
        {...tooltip(t('mpr3d.planning.go'))} {...withEveryTooltip}
      >
        {t('mpr3d.planning.go')}
      </Button>
    </li>
  )
}
