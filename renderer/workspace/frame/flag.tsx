import type { ReactNode } from 'react'
import type { Locale } from '#shared/windows/locale.ts'
import styles from './left-rail.module.css'

/** Each is 30 units wide and 20 high. */
const FLAGS: Readonly<Record<Locale, ReactNode>> = {
  en: (
    <g transform="translate(-5) scale(.6667)">
      <path fill="#012169" d="M0 0H60V30H0z" />
      <path stroke="#fff" strokeWidth="6" d="M0 0L60 30M60 0L0 30" />
      <path stroke="#c8102e" strokeWidth="2" d="M30.4 14.1L66.4 32.1M29.6 15.9L-6.4 -2.1M30.4 15.9L-5.6 33.9M29.6 14.1L65.6 -3.9" />
      <path stroke="#fff" strokeWidth="10" d="M30 0V30M0 15H60" />
      <path stroke="#c8102e" strokeWidth="6" d="M30 0V30M0 15H60" />
    </g>
  ),
  tr: (
    <>
      <path fill="#e30a17" d="M0 0H30V20H0z" />
      <circle fill="#fff" cx="10" cy="10" r="5" />
      <circle fill="#e30a17" cx="11.25" cy="10" r="4" />
      <path fill="#fff" d="M13.92 10L18.44 8.53L15.64 12.38V7.62L18.44 11.47z" />
    </>
  ),
}

/** Stands for a language. */
export function Flag({ of }: { readonly of: Locale }) {
  return (
    <svg viewBox="0 0 30 20" aria-hidden className={styles.flag}>
      {FLAGS[of]}
    </svg>
  )
}
