/**
 * Stores for which series the user wants the gantry tilt corrected. The choice holds in all windows and after the next start.
 * Corrections that proved impossible are stored too, so that they are not offered again.
 */
import { createStore } from 'zustand/vanilla'
import { isPlainRecord } from '#shared/plain-record.ts'
import type { TiltCorrectionStatus } from '../../imaging/index.ts'
import { writeStored } from '../../ui/index.ts'

type TiltFailureReason = NonNullable<TiltCorrectionStatus['reason']>

type GantryTiltChoice = { readonly correct: boolean; readonly failureReason?: TiltFailureReason }

const CHOICE_KEY = 'orvelle.gantryTiltChoice'

/** Reasons that lie in the series itself and will not pass. A lack of memory, for instance, may be over tomorrow. */
const LASTING: ReadonlySet<unknown> = new Set<TiltFailureReason>([
  'angle_too_large', 'over_budget', 'inconsistent_orientation', 'bad_geometry', 'too_few_slices',
])

type Choices = ReadonlyMap<string, GantryTiltChoice>

function choiceOf(value: unknown): GantryTiltChoice | undefined {
  if (!isPlainRecord(value)) return undefined
  if (LASTING.has(value.failureReason)) return { correct: false, failureReason: value.failureReason as TiltFailureReason }
  return value.correct === true ? { correct: true } : undefined
}

/** Answers undefined if nothing is stored, or nothing that can be read. */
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

/** The browser sends this event to all windows but the one that has stored something. */
globalThis.addEventListener?.('storage', ({ key }: StorageEvent) => {
  const stored = key === null || key === CHOICE_KEY ? storedChoices() : undefined
  if (stored) tiltChoices.setState(stored, true)
})

function store(choices: Choices): void {
  tiltChoices.setState(choices, true)
  writeStored(CHOICE_KEY, JSON.stringify(Object.fromEntries(choices)))
}

function choose(seriesInstanceUID: string, choice: GantryTiltChoice | undefined): void {
  const choices = new Map(tiltChoices.getState())
  if (choice) choices.set(seriesInstanceUID, choice)
  else choices.delete(seriesInstanceUID)
  store(choices)
}

/** Call when the user clears what is known of patients: each choice names a series. */
export const forgetTiltChoices = (): void => store(new Map())

export const wantsGantryTiltCorrection = (seriesInstanceUID: string): boolean =>
  tiltChoices.getState().get(seriesInstanceUID)?.correct === true

export const gantryTiltFailureReason = (seriesInstanceUID: string): TiltFailureReason | undefined =>
  tiltChoices.getState().get(seriesInstanceUID)?.failureReason

/** Switches the correction of a tilted gantry on or off for a series. Where it is known to be impossible, nothing happens. */
export function setGantryTiltCorrection(seriesInstanceUID: string, correct: boolean): void {
  if (gantryTiltFailureReason(seriesInstanceUID) || wantsGantryTiltCorrection(seriesInstanceUID) === correct) return
  choose(seriesInstanceUID, correct ? { correct } : undefined)
}

/** Call for each volume that was loaded. If its tilt can never be corrected, this is stored. */
export function storeGantryTiltFailure(seriesInstanceUID: string, { reason }: TiltCorrectionStatus): void {
  if (LASTING.has(reason)) choose(seriesInstanceUID, { correct: false, failureReason: reason })
}

/** Whether the volume on screen must be made anew, because the user has changed his mind about the correction. */
export function isOtherwiseWanted(seriesInstanceUID: string, shown: TiltCorrectionStatus): boolean {
  return wantsGantryTiltCorrection(seriesInstanceUID) ? !shown.requested : shown.applied
}
