/**
 * Whether the user wants the gantry tilt of a series corrected: one choice for all windows, kept for the next start,
 * together with corrections that proved impossible and are not offered again.
 */
import { createStore } from 'zustand/vanilla'
import { isPlainRecord } from '#shared/plain-record.ts'
import type { TiltCorrectionStatus } from '../../imaging/index.ts'
import { writeStored } from '../../ui/index.ts'

type TiltFailureReason = NonNullable<TiltCorrectionStatus['reason']>

type GantryTiltChoice = { readonly correct: boolean; readonly failureReason?: TiltFailureReason }

const CHOICE_KEY = 'orvelle.gantryTiltChoice'

/** These lie in the series itself. Memory that is short today may be there tomorrow, and without a tilt nothing failed. */
const LASTING: ReadonlySet<unknown> = new Set<TiltFailureReason>([
  'angle_too_large', 'over_budget', 'inconsistent_orientation', 'bad_geometry', 'too_few_slices',
])

type Choices = ReadonlyMap<string, GantryTiltChoice>

function choiceOf(value: unknown): GantryTiltChoice | undefined {
  if (!isPlainRecord(value)) return undefined
  if (LASTING.has(value.failureReason)) return { correct: false, failureReason: value.failureReason as TiltFailureReason }
  return value.correct === true ? { correct: true } : undefined
}

/** Nothing when nothing readable is stored. */
function storedChoices(): Choices | undefined {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(CHOICE_KEY) ?? 'null')
    if (!isPlainRecord(stored)) return undefined
    return new Map(Object.entries(stored).flatMap(([uid, value]) => {
      const choice = uid ? choiceOf(value) : undefined
      return choice ? [[uid, choice]] : []
    }))
  } catch {
    return undefined
  }
}

export const tiltChoices = createStore<Choices>(() => storedChoices() ?? new Map())

/** The other windows hear of it, this one does not. */
globalThis.addEventListener?.('storage', ({ key }: StorageEvent) => {
  const stored = key === null || key === CHOICE_KEY ? storedChoices() : undefined
  if (stored) tiltChoices.setState(stored, true)
})

function choose(seriesInstanceUID: string, choice: GantryTiltChoice | undefined): void {
  const choices = new Map(tiltChoices.getState())
  if (choice) choices.set(seriesInstanceUID, choice)
  else choices.delete(seriesInstanceUID)
  tiltChoices.setState(choices, true)
  writeStored(CHOICE_KEY, JSON.stringify(Object.fromEntries(choices)))
}

export const wantsGantryTiltCorrection = (seriesInstanceUID: string): boolean =>
  tiltChoices.getState().get(seriesInstanceUID)?.correct === true

export const gantryTiltFailureReason = (seriesInstanceUID: string): TiltFailureReason | undefined =>
  tiltChoices.getState().get(seriesInstanceUID)?.failureReason

/** Asking for what is known to be impossible changes nothing. */
export function setGantryTiltCorrection(seriesInstanceUID: string, correct: boolean): void {
  if (gantryTiltFailureReason(seriesInstanceUID) || wantsGantryTiltCorrection(seriesInstanceUID) === correct) return
  choose(seriesInstanceUID, correct ? { correct } : undefined)
}

/** To be told of every volume that was loaded, so that a correction that can never be made is not asked for again. */
export function rememberGantryTiltFailure(seriesInstanceUID: string, { reason }: TiltCorrectionStatus): void {
  if (LASTING.has(reason)) choose(seriesInstanceUID, { correct: false, failureReason: reason })
}

/** Whether a view of this volume has to load it anew for what the user now wants. */
export function isOtherwiseWanted(seriesInstanceUID: string, shown: TiltCorrectionStatus): boolean {
  return wantsGantryTiltCorrection(seriesInstanceUID) ? !shown.requested : shown.applied
}
