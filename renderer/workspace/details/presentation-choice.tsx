/*
 * Lets the user switch on a saved presentation for the cell's series and pick one when several
 * match the image. The cell's state supplies those that match, and a store shared by all cells
 * holds which series is shown with one and which file was picked. From both, one presentation is
 * chosen, which drives the tick, the list and the notes below it.
 */
import { Highlighter } from 'lucide-react'
import type { TFunction } from 'i18next'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { reportUsage } from '../../analytics/index.ts'
import { countUnreadPresentations } from '../../session/index.ts'
import { isolated, Select } from '../../ui/index.ts'
import {
  preferredPresentation, presentationChoice, presentations, selectPresentation, switchPresentationOff, switchPresentationOn, type Cell, type LoadedPresentation,
} from '../../viewer/index.ts'
import { Choice } from './choice.tsx'
import styles from './details-panel.module.css'

type PresentationChoiceProps = { readonly cell: Cell; readonly disabled: boolean }

/**
 * Blank texts count as missing, and the description is used only when there is no creator. The
 * first entry, with a blank label, no creator and the description "Knee", gets the fallback name
 * with n = 1, followed by " - " and "Knee".
 */
function nameOf({ label, creator, description }: LoadedPresentation, at: number, t: TFunction<'viewer'>): string {
  const name = label?.trim() || t('presentationState.fallback', { n: at + 1 })
  return [name, creator?.trim() || description?.trim() || ''].filter(Boolean).map(isolated).join(' - ')
}

/**
 * Lets the user see the image as somebody else has saved it, with that person's marks. Shows nothing for a study
 * without such files.
 */
export function PresentationChoice({ cell, disabled }: PresentationChoiceProps) {
  const { t } = useTranslation('viewer')
  const study = useStore(cell.listed, (listed) => listed.study)
  // Undefined means that nothing is stored for the study yet, which differs from an empty list. An
  // empty list hides the whole control. Undefined leaves it visible but withholds the hint that no
  // presentation fits this image.
  const loaded = useStore(presentations, (all) => all.get(study.key))
  const matching = useStore(cell.state, ({ saved }) => saved.matching)
  const { shownFor, filePath } = useStore(presentationChoice)
  if (study.presentationStates.length === 0 || loaded?.length === 0) return null
  const chosen = preferredPresentation(matching, filePath)
  const unread = countUnreadPresentations(study)

  // Switching off reports no usage. Switching on records both the series and the file. Since the
  // store has a single shownFor, switching on for another series takes the tick away from this
  // one.
  const show = (isOn: boolean) => {
    if (!isOn || !chosen) return switchPresentationOff()
    switchPresentationOn(cell.seriesUID, chosen.filePath)
    reportUsage({ type: 'featureUsed', feature: 'presentation_state' })
    reportUsage({ type: 'featureResult', feature: 'gsps', result: 'ok' })
  }
  return (
    <div className={styles.choice}>
      <Choice
        icon={Highlighter}
        label={t('presentationState.show')}
        hint={loaded && !chosen ? t('presentationState.noneForImage') : undefined}
        checked={chosen !== undefined && shownFor === cell.seriesUID}
        disabled={disabled || !chosen}
        onChange={show}
      />
      {chosen && matching.length > 1 && (
        <div className={styles.details}>
          <Select
            label={t('presentationState.select')}
            options={matching.map((each, at) => ({ value: each.filePath, text: nameOf(each, at, t) }))}
            value={chosen.filePath}
            disabled={disabled}
            onChange={selectPresentation}
          />
        </div>
      )}
      {chosen?.partial && <p className={styles.hint}>{t('presentationState.partial')}</p>}
      {chosen?.truncated && <p className={styles.hint}>{t('presentationState.truncated')}</p>}
      {unread > 0 && <p className={styles.hint}>{t('presentationState.unread', { count: unread })}</p>}
    </div>
  )
}
