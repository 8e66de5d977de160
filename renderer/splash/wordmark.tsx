import { useTranslation } from 'react-i18next'
import './wordmark.css'

/**
 * The program's name beside its sign, which shows slices within the ring of a scanner. Both take the size of the text
 * around them.
 */
export function Wordmark() {
  const { t } = useTranslation()
  return (
    <span className="wordmark">
      <svg viewBox="0 0 32 32" role="img" aria-label={t('appName')}>
        <circle cx="16" cy="16" r="13.5" />
        <path d="M11 10h10M8.5 16h15M11 22h10" />
      </svg>
      {/* Read out as one word, by the name of the sign. */}
      <span aria-hidden>
        Orv<em>elle</em>
      </span>
    </span>
  )
}
