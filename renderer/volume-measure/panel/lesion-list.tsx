import { Plus, Save, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, IconButton, radio, radioGroup, tooltip } from '../../ui/index.ts'
import { DeleteQuestion } from '../cards/delete-question.tsx'
import { beginNewLesion } from '../cards/new-lesion.ts'
import { activateLesion, canAddLesion, MAX_LESIONS_PER_CELL, type Lesion } from '../../lesions/index.ts'
import { WhyLeft } from '../leaving/why-left.tsx'
import { useMeasured, useMeasuredCell, useUnshowable } from '../measured/use-measured-cell.ts'
import { formatCm3 } from '../results/result-text.ts'
import { nameOf } from '../saving/build-record.ts'
import { deleteLesion } from '../saving/delete-lesion.ts'
import { saveLesions } from '../saving/save-lesions.ts'
import { slicesToCheck, unsavedLesions, volumeOf } from '../saving/unsaved.ts'
import { useStudyResults } from '../saving/use-results.ts'
import styles from './panel.module.css'

/** Lists the lesions of the cell. The user chooses the one to work on. */
export function LesionList() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.lesions' })
  const { t: tResult } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.result' })
  const cell = useMeasuredCell()
  const measured = useMeasured()
  const { results } = useStudyResults(measured.series.studyInstanceUID)
  const [asked, setAsked] = useState<string>()
  const { lesions, activeId } = measured
  const isFull = !canAddLesion(measured)
  const unsaved = lesions.length > 1 ? unsavedLesions(measured, results) : []
  /** The lesions that "save all" could not save. The reason is shown for each until it is changed. */
  const [left, setLeft] = useState<readonly Lesion[]>([])
  const unshowable = useUnshowable()
  const toCheck = (lesion: Lesion) => slicesToCheck(lesion, measured.stack, unshowable)
  const saveAll = async () => {
    setLeft([])
    await saveLesions(cell, unsaved.filter((lesion) => toCheck(lesion) === 0).map(({ id }) => id))
    setLeft(unsaved)
  }
  const activate = (id: string) => {
    setAsked(undefined)
    cell.lesions.setState((state) => activateLesion(state, id))
  }
  const remove = (id: string) => {
    setAsked(undefined)
    deleteLesion(cell, id)
  }
  return (
    <section className={styles.lesions}>
      <header>
        <h3>{t('title')}</h3>
        <Button
          variant="quiet" icon={<Plus />} disabled={isFull} onClick={() => beginNewLesion(cell, null)}
          {...tooltip(isFull ? t('full', { max: MAX_LESIONS_PER_CELL }) : t('addTitle'))}
        >
          {t('add')}
        </Button>
      </header>
      <div {...radioGroup(t('title'))}>
        {lesions.map((lesion) => (
          <div key={lesion.id} className={styles.lesion} data-active={lesion.id === activeId || undefined} data-asked={lesion.id === asked || undefined}>
            <LesionRow
              lesion={lesion} name={nameOf(lesion)} isActive={lesion.id === activeId} staysSaved={lesion.id === asked && lesion.saved !== null && !unsaved.includes(lesion)}
              volumeCm3={volumeOf(lesion, measured.stack)} onActivate={activate}
            />
            {lesions.length > 1 && asked !== lesion.id && <IconButton label={t('delete')} icon={<Trash2 />} onClick={() => setAsked(lesion.id)} />}
            {asked === lesion.id && <DeleteQuestion onDelete={() => remove(lesion.id)} onKeep={() => setAsked(undefined)} />}
          </div>
        ))}
      </div>
      {unsaved.length > 0 && (
        <Button icon={<Save />} onClick={() => void saveAll()} {...tooltip(t('saveAllTitle'))}>
          {t('saveAll', { count: unsaved.length })}
        </Button>
      )}
      {unsaved.filter((lesion) => left.includes(lesion)).map((lesion) => {
        const count = toCheck(lesion)
        return <WhyLeft key={lesion.id} cell={cell} lesion={lesion} reason={count > 0 ? tResult('acceptInterpolatedNote', { count }) : undefined} />
      })}
    </section>
  )
}

type LesionRowProps = {
  readonly lesion: Lesion
  readonly name: string
  readonly isActive: boolean
  /** The user is asked whether to delete the lesion, and all of it is saved. */
  readonly staysSaved: boolean
  readonly volumeCm3: number | undefined
  readonly onActivate: (id: string) => void
}

function LesionRow({ lesion: { id, color, kind }, name, isActive, staysSaved, volumeCm3, onActivate }: LesionRowProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const method = t(kind ? `result.method.${kind}` : 'lesions.noMethod')
  return (
    <button
      {...radio(isActive)} className={styles.row} onClick={() => onActivate(id)}
      {...tooltip(t(isActive ? 'lesions.activeTitle' : 'lesions.activateTitle'))}
    >
      <i style={{ background: color }} />
      <span>
        <strong {...tooltip(name)}>{name}</strong>
        <small>{staysSaved ? t('lesions.staysSaved') : method}</small>
      </span>
      <output>{volumeCm3 ? formatCm3(volumeCm3) : '—'}</output>
    </button>
  )
}
