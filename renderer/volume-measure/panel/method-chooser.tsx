import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, tooltip } from '../../ui/index.ts'
import { MethodPicture } from '../cards/method-picture.tsx'
import { canAddLesion, MAX_LESIONS_PER_CELL } from '../../lesions/index.ts'
import { useActiveLesion, useLesions, useMeasuredCell, useSpacing } from '../measured/use-measured-cell.ts'
import { chooseMethod, methodState } from './choose-method.ts'
import styles from './panel.module.css'

/** The choice between the three methods. */
export function MethodChooser() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const cell = useMeasuredCell()
  const spacing = useSpacing()
  const lesion = useActiveLesion()
  const ids = useId()
  const isFull = !useLesions(canAddLesion)
  // Filling in slices between outlines needs even distances.
  const isEven = spacing?.ok && !spacing.uneven && !spacing.missingSlices
  return (
    <section className={styles.methods}>
      <h3>{t('methods.title')}</h3>
      {(['abc', 'slice', 'auto'] as const).map((method) => {
        const state = methodState(lesion, method)
        const isUneven = spacing?.ok && method !== 'abc' && !isEven
        const why = isUneven ? t('methods.disabledUneven') : state === 'startNew' && isFull ? t('lesions.full', { max: MAX_LESIONS_PER_CELL }) : undefined
        return (
          <div key={method} className={styles.method} data-off={isUneven || undefined}>
            <MethodPicture id={method} />
            <div>
              <h4 id={`${ids}-${method}`}>{t(`methods.${method}.name`)}</h4>
              {method === 'slice' && isEven && <span className={styles.recommended}>{t('methods.recommended')}</span>}
            </div>
            <Button
              variant={method === 'slice' && isEven ? 'primary' : 'plain'} disabled={!spacing?.ok || why !== undefined}
              aria-describedby={`${ids}-${method}`}
              onClick={() => chooseMethod(cell, method)}
              {...(why && tooltip(why))}
            >
              {t(state === 'continue' ? 'methods.continue' : 'methods.start')}
            </Button>
            <p>{isUneven ? why : t(`methods.${method}.how`)}</p>
          </div>
        )
      })}
    </section>
  )
}
