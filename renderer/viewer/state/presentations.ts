/**
 * Saved ways of looking at images: those of the open source, and which one the user wants to see. They are named after
 * the images themselves, so that they also find them in one phase of a series.
 */
import { createStore } from 'zustand/vanilla'
import type { ImageSelection, PresentationState } from '#shared/dicom/object-records.ts'

export type LoadedPresentation = PresentationState & { readonly filePath: string }

/** `frame` counts from 1. */
type ImageIdentity = { readonly seriesInstanceUID: string; readonly sopInstanceUID: string; readonly frame: number }

/** By study. A study is missing until its files have been read. */
export const presentations = createStore<ReadonlyMap<string, readonly LoadedPresentation[]>>(() => new Map())

type PresentationChoice = {
  /** The series row that one was switched on for; null while none is. */
  readonly shownFor: string | null
  /** Chosen last. Of an image that it says nothing of, the first one that does is meant. */
  readonly filePath: string | null
}

const NOTHING_CHOSEN: PresentationChoice = { shownFor: null, filePath: null }

export const presentationChoice = createStore(() => NOTHING_CHOSEN)

export const forgetPresentationChoice = (): void => presentationChoice.setState(NOTHING_CHOSEN)
export const selectPresentation = (filePath: string): void => presentationChoice.setState({ filePath })
export const turnPresentationOn = (seriesUID: string): void => presentationChoice.setState({ shownFor: seriesUID })
export function turnPresentationOff(): void {
  if (presentationChoice.getState().shownFor !== null) presentationChoice.setState({ shownFor: null })
}

export function isMeant({ sopInstanceUIDs, frames }: ImageSelection, { sopInstanceUID, frame }: Omit<ImageIdentity, 'seriesInstanceUID'>): boolean {
  return sopInstanceUIDs.length === 0 || (sopInstanceUIDs.includes(sopInstanceUID) && frames?.[sopInstanceUID]?.includes(frame) !== false)
}

export function matchingPresentations(all: readonly LoadedPresentation[], image: ImageIdentity): readonly LoadedPresentation[] {
  return all.filter(({ references }) => references.some((each) => each.seriesInstanceUID === image.seriesInstanceUID && isMeant(each, image)))
}

/** Of those that are about the image on screen, the one to switch on or to show. */
export function preferredPresentation(matching: readonly LoadedPresentation[], filePath: string | null): LoadedPresentation | undefined {
  return matching.find((each) => each.filePath === filePath) ?? matching[0]
}
