/**
 * Saved presentations say how images were looked at: with which window, orientation and marks. This holds those of the open
 * source and the user's choice. They name single images, so that they can also be found in one phase of a series.
 */
import { createStore } from 'zustand/vanilla'
import type { DisplayedArea, ImageSelection, PresentationState } from '#shared/dicom/object-records.ts'
import { remember } from '#shared/remember.ts'

export type LoadedPresentation = PresentationState & { readonly filePath: string }

/** Frames count from 1. */
type ImageIdentity = { readonly sopInstanceUID: string; readonly frame: number }

type ShownImage = ImageIdentity & {
  readonly seriesInstanceUID: string
  readonly columns: number
  readonly rows: number
  /** Whether the file stores white as the lowest value. */
  readonly isInverted: boolean
}

/** The saved presentations by study UID. A study is absent until all its files have been read. */
export const presentations = createStore<ReadonlyMap<string, readonly LoadedPresentation[]>>(() => new Map())

type PresentationChoice = {
  /** The UID of the series for which a presentation is switched on. Null while none is. */
  readonly shownFor: string | null
  /** The file that the user has chosen or switched on last. If it says nothing about an image, the first file that does is used. */
  readonly filePath: string | null
}

const NOTHING_CHOSEN: PresentationChoice = { shownFor: null, filePath: null }

export const presentationChoice = createStore(() => NOTHING_CHOSEN)

export const forgetPresentationChoice = (): void => presentationChoice.setState(NOTHING_CHOSEN)
export const selectPresentation = (filePath: string): void => presentationChoice.setState({ filePath })
export const switchPresentationOn = (seriesUID: string, filePath: string): void => presentationChoice.setState({ shownFor: seriesUID, filePath })
export function switchPresentationOff(): void {
  if (presentationChoice.getState().shownFor !== null) presentationChoice.setState({ shownFor: null })
}

/** Whether the selection contains the image. One that names no images contains all. */
export function isMeant({ sopInstanceUIDs, frames }: ImageSelection, { sopInstanceUID, frame }: ImageIdentity): boolean {
  return sopInstanceUIDs.length === 0 || (sopInstanceUIDs.includes(sopInstanceUID) && frames?.[sopInstanceUID]?.includes(frame) !== false)
}

/** Whether the file asks for something that is not supported: only a part of the image, or inverted greys. */
function asksForMore({ displayedAreas, isInverted }: PresentationState, image: ShownImage): boolean {
  const isPart = ({ from: [left, top], to: [right, bottom] }: DisplayedArea) => left > 1 || top > 1 || right < image.columns || bottom < image.rows
  return (isInverted ?? image.isInverted) !== image.isInverted || displayedAreas.some((area) => isMeant(area, image) && isPart(area))
}

/** This is remembered so that the object stays the same, and a cell sees that nothing has changed. */
const shownInPart = remember((presentation: LoadedPresentation): LoadedPresentation => ({ ...presentation, partial: true }))

/** The presentations of this image. `partial` says whether the program shows only a part of what they ask for on it. */
export function matchingPresentations(all: readonly LoadedPresentation[], image: ShownImage): readonly LoadedPresentation[] {
  return all
    .filter(({ references }) => references.some((each) => each.seriesInstanceUID === image.seriesInstanceUID && isMeant(each, image)))
    .map((each) => (asksForMore(each, image) ? shownInPart(each) : each))
}

/** The presentation that is shown when the user switches them on: the one that he has chosen, or else the first. */
export function preferredPresentation(matching: readonly LoadedPresentation[], filePath: string | null): LoadedPresentation | undefined {
  return matching.find((each) => each.filePath === filePath) ?? matching[0]
}
