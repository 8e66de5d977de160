import type { TFunction } from 'i18next'
import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import type { PictureSides, Side } from '#shared/geometry/body-planes.ts'
import styles from './patient-sides.module.css'

const EDGES = ['left', 'right', 'top', 'bottom'] as const satisfies readonly (keyof PictureSides)[]

/** Says the same as the letters, in words. */
function inWords(sides: PictureSides, t: TFunction<'viewer'>): string {
  const wordsFor = (letters: string) => Array.from(letters, (letter) => t(`overlays.sides.${letter as Side}`)).join(' / ')
  return EDGES.map((edge) => t(`overlays.sides.${edge}`, { side: wordsFor(sides[edge]) })).join(', ')
}

type PatientSidesProps = Omit<ComponentProps<'span'>, 'children'> & { readonly sides: PictureSides | null | undefined }

/**
 * Letters at the edges of a picture that say which side of the patient lies there. Where something else is at an edge, `--side-left`,
 * `--side-right`, `--side-top` and `--side-bottom` move the letters away from it, and `--side-across` moves the upper and the lower one
 * from the middle. Screen readers read one sentence in place of them.
 */
export function PatientSides({ sides, className = '', ...rest }: PatientSidesProps) {
  const { t } = useTranslation('viewer')
  return sides && EDGES.map((edge, index) => (
    <span
      key={edge}
      data-edge={edge}
      className={`${styles.side} ${className}`}
      {...(index === 0 ? { role: 'img', 'aria-label': inWords(sides, t) } : { 'aria-hidden': true })}
      {...rest}
    >
      {sides[edge]}
    </span>
  ))
}
