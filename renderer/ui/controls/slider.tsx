import { Slider as BaseSlider } from '@base-ui/react/slider'
import type { ReactNode } from 'react'
import styles from './slider.module.css'
import { tooltip } from './tooltip.tsx'

type SliderProps = {
  readonly label: string
  readonly min: number
  readonly max: number
  readonly step?: number
  readonly value: number
  /** The value in words, which stands above the right end of the track. Without it and a caption there is only the track. */
  readonly text?: ReactNode
  readonly caption?: ReactNode
  readonly hint?: string
  readonly disabled?: boolean
  /** Called with each movement of the thumb. */
  readonly onChange: (value: number) => void
  /** Called once the thumb is let go, or a key has moved it. */
  readonly onCommit?: (value: number) => void
}

export function Slider({ label, text, caption, hint, onChange, onCommit, ...range }: SliderProps) {
  return (
    <BaseSlider.Root
      {...range}
      className={styles.slider}
      thumbAlignment="edge"
      onValueChange={onChange}
      onValueCommitted={onCommit}
      {...(hint ? tooltip(hint) : {})}
    >
      {(caption ?? text) !== undefined && (
        <span className={styles.texts}>
          <span>{caption}</span>
          <output>{text}</output>
        </span>
      )}
      <BaseSlider.Control className={styles.control}>
        <BaseSlider.Track className={styles.track}>
          <BaseSlider.Indicator className={styles.indicator} />
          <BaseSlider.Thumb aria-label={label} className={styles.thumb} />
        </BaseSlider.Track>
      </BaseSlider.Control>
    </BaseSlider.Root>
  )
}
