import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { activeLesion, type Method, type WizardStep } from '../../lesions/index.ts'
import { tooltip } from '../../ui/index.ts'
import { useActiveLesion, useLesions, useMeasuredCell, usePen } from '../measured/use-measured-cell.ts'
import { useIsSaved } from '../saving/use-results.ts'
import styles from './panel.module.css'

const AUTO_STEPS = { 1: 'seed.title', 2: 'range.title', 3: 'box.stepTitle', 4: 'grow.button', 5: 'correct.title' } as const satisfies Record<WizardStep, string>
const AUTO_BUSY = { picking: 'seed.waiting', drawingBox: 'box.drawRequired', growing: 'grow.title' } as const

/**
 * What the user does next, in one line. It and the title are all that stays of the panel while that is folded. It asks for
 * something there only once the button for that has been pressed, since nothing would come of it before.
 */
export function NextStep({ method }: { readonly method: Method }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.planeGuard' })
  const isRebuilt = useStore(useMeasuredCell().reformat.state, ({ plane }) => plane !== null)
  const steps = { abc: useAbcStep(), slice: useSliceStep(), auto: useAutoStep() }
  const next = isRebuilt ? t('backToOriginal') : steps[method]
  return <p className={styles.next} data-qa="next-step" {...tooltip(next)}>{next}</p>
}

function useAbcStep(): string {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { lines, marks } = useActiveLesion().drawing
  const pen = usePen()
  const isSaved = useIsSaved()
  if (pen === 'a' || pen === 'b') return t(`abc.${pen}.draw`)
  if (!lines.a) return t('abc.a.title')
  if (!lines.b) return t('abc.b.title')
  if (!marks.first || !marks.last) return t('abc.c.title')
  return t(isSaved ? 'result.nameSaved' : 'result.save')
}

function useSliceStep(): string {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const pen = usePen()
  const isSaved = useIsSaved()
  if (pen === 'outline') return t('slice.waiting')
  return t(isSaved ? 'result.nameSaved' : 'slice.pickTool')
}

function useAutoStep(): string {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const wizard = useLesions((list) => activeLesion(list).wizard)
  const pen = usePen()
  const isSaved = useIsSaved()
  const { step = 1, busy } = wizard ?? {}
  if (busy) return t(`auto.${AUTO_BUSY[busy]}`)
  if (step === 3 && wizard?.box) return t('auto.range.continue')
  return step === 5 && isSaved && !pen ? t('result.nameSaved') : t(`auto.${AUTO_STEPS[step]}`)
}
