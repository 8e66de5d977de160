/** How cells that are side by side follow each other. */
import { createStore } from 'zustand/vanilla'
import type { PatientPoint } from './place.ts'

export type LinkedViews = {
  /** Whether scrolling in one cell scrolls the others. */
  readonly linkedScroll: boolean
  /** Whether the other cells show a line where the slice of the active cell cuts them. */
  readonly referenceLines: boolean
  /** Whether a point that the user picks in the active cell is marked in all cells. */
  readonly cursor: boolean
  /** The point that was picked last. */
  readonly point: PatientPoint | null
  /** The cursor switches both of these. They come back when it is switched off. */
  readonly beforeCursor?: { readonly linkedScroll: boolean; readonly referenceLines: boolean }
}

export type LinkName = 'linkedScroll' | 'referenceLines' | 'cursor'

export const NOTHING_LINKED: LinkedViews = { linkedScroll: false, referenceLines: false, cursor: false, point: null }

export const linkedViews = createStore(() => NOTHING_LINKED)

/**
 * Switches one of the three on or off. Reference lines and cursor exclude each other, because one would hide the other. The
 * cursor switches linked scrolling on, so that all cells show the slice with the point.
 */
export function withLink(views: LinkedViews, name: LinkName, isOn: boolean): LinkedViews {
  const { linkedScroll, referenceLines, beforeCursor } = views
  if (name === 'linkedScroll') return { ...views, linkedScroll: isOn }
  if (name === 'referenceLines') return { linkedScroll, referenceLines: isOn, cursor: views.cursor && !isOn, point: isOn ? null : views.point }
  if (isOn) return { linkedScroll: true, referenceLines: false, cursor: true, point: null, beforeCursor: { linkedScroll, referenceLines } }
  return {
    linkedScroll: linkedScroll && beforeCursor?.linkedScroll !== false,
    referenceLines: beforeCursor?.referenceLines ?? false,
    cursor: false,
    point: null,
  }
}

/** With reference lines the other cells stay, so that the user sees the line move across them. */
export const isScrollResting = ({ linkedScroll, referenceLines, cursor }: Omit<LinkedViews, 'point'>): boolean => linkedScroll && referenceLines && !cursor

/** When a cell has scrolled, the others go to the slice beside it, to the slice with the picked point, or stay. */
export function followedBy(views: LinkedViews, isActive: boolean): 'slice' | 'point' | undefined {
  const { linkedScroll, cursor, point } = views
  if (linkedScroll) return isScrollResting(views) ? undefined : 'slice'
  return cursor && point && isActive ? 'point' : undefined
}
