import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Segments } from '../../ui/index.ts'
import styles from './style-panel.module.css'
import { ARROW_SIZES, drawingChoices } from './drawing-choices.ts'
import { chooseByHand } from './own-style.ts'

const NAMES = { s: 'arrowSize.small', m: 'arrowSize.medium', l: 'arrowSize.large' } as const

/** Sets the size of new arrows, and of all that were not given a width of their own. */
export function ArrowSizePicker() {
  const { t } = useTranslation('viewer')
  const arrowSize = useStore(drawingChoices, (choices) => choices.arrowSize)
  return (
    <div className={styles.narrow}>
      <Segments
        label={t('arrowSize.aria')}
        options={ARROW_SIZES.map((id) => ({ id, name: t(NAMES[id]), content: id.toUpperCase() }))}
        value={arrowSize}
        onChange={(id) => chooseByHand({ arrowSize: id })}
      />
    </div>
  )
}
