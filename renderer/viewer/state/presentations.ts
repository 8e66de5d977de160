/**
 * Saved ways of looking at images: those of the open source, and which one the user wants to see. They are named after
 * the images themselves, so that they also find them in one phase of a series.
 */
import { createStore } from 'zustand/vanilla'
import type { DisplayedArea, ImageSelection, PresentationState } from '#shared/dicom/object-records.ts'
import { remember } from '#shared/remember.ts'

export type LoadedPresentation = PresentationState & { readonly filePath: string }

/** `frame` counts from 1. */
type ImageIdentity = { readonly sopInstanceUID: string; readonly frame: number }

type ShownImage = ImageIdentity & {
  readonly seriesInstanceUID: string
  readonly columns: number
  readonly rows: number
  /** Whether white stands for its lowest values. */
  readonly isInverted: boolean
}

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
export const switchPresentationOn = (seriesUID: string): void => presentationChoice.setState({ shownFor: seriesUID })
export function switchPresentationOff(): void {
  if (presentationChoice.getState().shownFor !== null) presentationChoice.setState({ shownFor: null })
}

export function isMeant({ sopInstanceUIDs, frames }: ImageSelection, { sopInstanceUID, frame }: ImageIdentity): boolean {
  return sopInstanceUIDs.length === 0 || (sopInstanceUIDs.includes(sopInstanceUID) && frames?.[sopInstanceUID]?.includes(frame) !== false)
}

/** Whether the file asks for a part of the image alone, or for its greys the other way round. Neither is shown. */
function asksForMore({ displayedAreas, isInverted }: PresentationState, image: ShownImage): boolean {
  const isPart = ({ from: [left, top], to: [right, bottom] }: DisplayedArea) => left > 1 || top > 1 || right < image.columns || bottom < image.rows
  return (isInverted ?? image.isInverted) !== image.isInverted || displayedAreas.some((area) => isMeant(area, image) && isPart(area))
}

/** The same one each time, so that a cell sees that nothing has changed. */
const shownInPart = remember((presentation: LoadedPresentation): LoadedPresentation => ({ ...presentation, partial: true }))

/** Those that are about the image. Whether they are shown in part is true for this image. */
export function matchingPresentations(all: readonly LoadedPresentation[], image: ShownImage): readonly LoadedPresentation[] {
  return all
    .filter(({ references }) => references.some((each) => each.seriesInstanceUID === image.seriesInstanceUID && isMeant(each, image)))
    .map((each) => (asksForMore(each, image) ? shownInPart(each) : each))
}

/** Of those that are about the image on screen, the one to switch on or to show. */
export function preferredPresentation(matching: readonly LoadedPresentation[], filePath: string | null): LoadedPresentation | undefined {
  return matching.find((each) => each.filePath === filePath) ?? matching[0]
}
