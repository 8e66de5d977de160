/** Whoever was asked for a rating without having wished it is left in peace for a while. */
import { readStored } from '../../ui/index.ts'

const QUIET_MS = 30 * 24 * 60 * 60 * 1000

/** Reads a stored count or time. Answers 0 if there is none. */
export const readNumber = (key: string): number => Math.max(0, Number.parseInt(readStored(key) ?? '', 10) || 0)

/** Times are in milliseconds since 1970; 0 means never. */
export const isQuietTime = (lastShownAt: number, now: number): boolean => lastShownAt !== 0 && now - lastShownAt < QUIET_MS
