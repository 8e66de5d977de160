import { beginDrawing } from '../../tools/index.ts'
import { endAll, pushEscape } from '../../ui/index.ts'
import type { Work } from './work.ts'

type WorkInHand = {
  now(): Work | undefined
  begin(work: Work): void
  /** Ends the work. What it has already added to the lesion stays. */
  drop(): void
  /** Takes back the latest part of the work. */
  takeBack(): void
}

/**
 * Holds what the user is drawing at the moment. Escape takes back all of it, and undo the latest part. `redraw` is called when some of it
 * is gone.
 */
export function createWorkInHand(redraw: () => void): WorkInHand {
  let work: Work | undefined
  let endKeys = () => {}

  const drop = () => {
    endKeys()
    work = undefined
    redraw()
  }
  const cancel = () => {
    while (work?.undo());
    drop()
  }
  const takeBack = () => {
    if (work?.undo()) redraw()
    else drop()
  }
  return {
    now: () => work,
    begin(next) {
      work = next
      endKeys = endAll([pushEscape(cancel), beginDrawing(takeBack)])
    },
    drop,
    takeBack,
  }
}
