import type { TFunction } from 'i18next'

const LONGEST_SECONDS = 10 * 60

/**
 * Rounds the time that is left, since nobody believes an estimate that changes each second. Answers undefined for the
 * last moments.
 */
export function timeLeftText(seconds: number, t: TFunction): string | undefined {
  if (seconds > LONGEST_SECONDS) return t('scan.cdFillRemainingOver')
  const step = seconds < 120 ? 5 : 30
  const rounded = Math.round(seconds / step) * step
  const parts = { minutes: Math.floor(rounded / 60), seconds: rounded % 60 }
  if (parts.minutes === 0) return parts.seconds > 0 ? t('scan.cdFillRemainingSeconds', parts) : undefined
  return parts.seconds > 0 ? t('scan.cdFillRemaining', parts) : t('scan.cdFillRemainingMinutes', parts)
}
