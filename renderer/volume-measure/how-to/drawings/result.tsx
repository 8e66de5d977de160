/*
 * Plays saving as a scene of five seconds: a result card appears, the pointer presses its button,
 * and a row with the same volume rises into the list while the card fades. The parts know nothing
 * of each other and are only matched by the times in their tracks, so shifting one step means
 * shifting those that follow.
 */
import { useTranslation } from 'react-i18next'
import { formatNumber, inCm3 } from '../../../ui/index.ts'
import { Drawing } from './drawing.tsx'
import styles from './drawings.module.css'
import { Moving, passes } from './moving.tsx'
import { Pointer } from './pointer.tsx'

/** The result is saved: its card moves into the list of saved lesions. */
export function ResultSchematic() {
  const { t } = useTranslation('viewer')
  // One formatted sample value serves both the card and the saved row, so that they visibly show
  // the same result.
  const volume = inCm3(formatNumber(2.4, { decimals: 1 }))
  // The pointer reaches the button at 0.45, the press flashes at 0.48, and the row starts at 0.55
  // and rests at 0.68, before the card begins to fade at 0.72. The card ends at opacity 0.15, so a
  // faint card belongs to the last picture.
  return (
    <Drawing
      seconds={5}
      on="page"
      picture={
        <g className={styles.page}>
          <text className={styles.heading} x={18} y={30}>{t('volumeMeasure.saved.title')}</text>
          <rect className={styles.row} x={14} y={68} width={172} height={24} rx={5} />
        </g>
      }
    >
      <Moving moves={{ opacity: [[0.55, 0], [0.66, 1]], at: [[0.55, [0, 26]], [0.68, [0, 0]]] }}>
        <g className={styles.page}>
          <rect className={styles.saved} x={14} y={40} width={172} height={24} rx={5} />
          <text x={24} y={56}>{t('volumeMeasure.result.defaultName', { n: 1 })} · {volume}</text>
        </g>
      </Moving>
      <Moving moves={{ opacity: [[0.09, 0], [0.22, 1], [0.72, 1], [0.97, 0.15]], at: [[0.09, [0, 20]], [0.22, [0, 0]], [0.72, [0, 0]], [0.97, [0, 6]]] }}>
        <g className={styles.page}>
          <rect className={styles.card} x={14} y={106} width={172} height={80} rx={8} />
          <text className={styles.volume} x={100} y={134}>{volume}</text>
          <rect className={styles.button} x={28} y={146} width={144} height={28} rx={6} />
          <Moving moves={{ opacity: [[0.46, 0], [0.48, 0.35], [0.54, 0]] }}>
            <rect x={28} y={146} width={144} height={28} rx={6} />
          </Moving>
          <text className={styles.onButton} x={100} y={164}>{t('volumeMeasure.result.save')}</text>
        </g>
      </Moving>
      <Pointer moves={{ opacity: passes(0.25, 0.6), at: [[0.25, [176, 112]], [0.45, [142, 162]]] }} />
    </Drawing>
  )
}
