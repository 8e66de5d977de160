/** Asks the user before he loses what he has made: once for all of it, and only if there is something. */
import type { ReactNode } from 'react'
import { createStore } from 'zustand/vanilla'
import { holdsAny, type HeldWork } from '#shared/windows/held-work.ts'
import { asksAboutDrawings } from './drawings-question.ts'
import { heldWork } from './held-work.ts'
import { workToAskAbout, type Left } from './what-goes.ts'

/** Lesions that the user can still save while he is asked. */
export type LesionsToSave = {
  /** How many would be lost now. */
  readonly count: () => number
  /** Undefined if none is being saved at the moment. Those that are must not be asked about until this has settled. */
  readonly saving: () => Promise<unknown> | undefined
  readonly save: () => Promise<unknown>
  readonly discard: () => void
  /** What the user should know of saving, and why some could not be saved. */
  readonly notes: ReactNode
}

type Leaving = { readonly left: Left; readonly lesions?: LesionsToSave | undefined }

export type PendingLeave = Leaving & {
  readonly proceed: () => void
  readonly stay: () => void
  readonly isSaving: boolean
}

export const pendingLeave = createStore((): { readonly leave: PendingLeave | null } => ({ leave: null }))

const pendingNow = () => pendingLeave.getState().leave

export const toAskAbout = ({ left, lesions }: Leaving): HeldWork =>
  workToAskAbout(left, { held: heldWork.getState(), lesions: lesions?.count() ?? 0, asksAboutDrawings: asksAboutDrawings() })

const losesAny = (leaving: Leaving) => holdsAny(toAskAbout(leaving))

/** Calls `proceed` once nothing is lost, or the user has agreed. That may be at once. If he stays, `stay` is called. */
export function askToLeave(leaving: Leaving, proceed: () => void, stay: () => void = () => {}): void {
  // A newer request cancels the one before it.
  cancelLeave()
  const leave = { ...leaving, stay, isSaving: false, proceed: leaving.left === 'window' ? () => giveUp(proceed) : proceed }
  if (!losesAny(leave)) return leave.proceed()
  const saving = leave.lesions?.saving()
  if (saving) void whileSaving(leave, saving, () => !losesAny(leave))
  else pendingLeave.setState({ leave })
}

/** The window may be asked again before it closes, since the host also asks it for an update. */
function giveUp(proceed: () => void): void {
  heldWork.setState({ isGivenUp: true })
  proceed()
}

/** Shows that lesions are being saved, and then proceeds or asks, unless the user has cancelled meanwhile. */
async function whileSaving(leave: PendingLeave, saved: Promise<unknown>, mayProceed: () => boolean): Promise<void> {
  const saving = { ...leave, isSaving: true }
  pendingLeave.setState({ leave: saving })
  await saved
  if (pendingNow() !== saving) return
  if (mayProceed()) proceedWith(leave)
  else pendingLeave.setState({ leave })
}

function proceedWith({ proceed }: PendingLeave): void {
  pendingLeave.setState({ leave: null })
  proceed()
}

export function cancelLeave(): void {
  const leave = pendingNow()
  pendingLeave.setState({ leave: null })
  leave?.stay()
}

/** Discards lesions that are not saved, and proceeds. */
export function discardAndLeave(): void {
  const leave = pendingNow()
  if (!leave) return
  // While the question is open, it would notice that nothing is left to lose.
  pendingLeave.setState({ leave: null })
  leave.lesions?.discard()
  leave.proceed()
}

/** Saves the lesions and proceeds once all are saved. The user has read that the rest cannot be saved. */
export async function saveAndLeave(): Promise<void> {
  const leave = pendingNow()
  if (!leave?.lesions || leave.isSaving) return
  const { save, count } = leave.lesions
  await whileSaving(leave, save(), () => count() === 0)
}

// If nothing is left to lose, such as when the export ends, the user stays: he may be reading how it has ended.
heldWork.subscribe(() => {
  const leave = pendingNow()
  if (leave && !leave.isSaving && !losesAny(leave)) cancelLeave()
})
