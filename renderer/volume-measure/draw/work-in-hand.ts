import { pushEscape } from '../../ui/index.ts'
import type { Work } from './work.ts'

type WorkInHand = {
  now(): Work | undefined
  begin(work: Work): void
  /** Ends the work. What it has already added to the lesion stays. */
  drop(): void
  /** Takes back the latest part of the work. */
  takeBack(): void
  /** The same, if the key is that for undo. */
  undo(event: KeyboardEvent): void
}

/** Holds what the user is drawing at the moment. Escape takes back all of it. `redraw` is called when some of it is gone. */
export function createWorkInHand(redraw: () => void): WorkInHand {
  let work: Work | undefined
  let endEscape = () => {}

  const drop = () => {
    endEscape()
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
      endEscape = pushEscape(cancel)
    },
    drop,
    takeBack,
    undo(event) {
      if (!work || !(event.ctrlKey || event.metaKey) || event.shiftKey || event.key.toLowerCase() !== 'z') return
      // The usual undo would take back an older drawing while the user is still at this one.
      event.preventDefault()
      event.stopImmediatePropagation()
      takeBack()
    },
  }
}
