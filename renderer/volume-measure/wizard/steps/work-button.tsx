import { useState, type CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, tooltip } from '../../../ui/index.ts'
import styles from './step-cards.module.css'

type WorkButtonProps = {
  readonly label: string
  readonly disabled: boolean
  readonly run: (onProgress: (share: number) => void) => Promise<void>
}

/** A button that starts long work. It shows the progress and cannot be pressed again meanwhile. */
export function WorkButton({ label, disabled, run }: WorkButtonProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice' })
  const [share, setShare] = useState<number | null>(null)
  const percent = Math.round((share ?? 0) * 100)
  return (
    <Button
      {...tooltip(label)}
      disabled={disabled || share !== null} aria-busy={share !== null} className={styles.work} style={{ '--share': percent / 100 } as CSSProperties}
      onClick={() => {
        setShare(0)
        void run(setShare).finally(() => setShare(null))
      }}
    >
      <span>{share === null ? label : t('keepLargestWorking', { percent })}</span>
    </Button>
  )
}
