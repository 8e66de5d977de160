import { useState, type PointerEvent } from 'react'

/** The things as they are now, in the order in which they are shown. New ones follow behind them. */
export function inShownOrder<Thing>(shown: readonly Thing[], now: readonly Thing[], keyOf: (thing: Thing) => string): readonly Thing[] {
  const places = new Map(shown.map((thing, place) => [keyOf(thing), place]))
  const placeOf = (thing: Thing) => places.get(keyOf(thing)) ?? shown.length
  return now.toSorted((left, right) => placeOf(left) - placeOf(right))
}

/**
 * A list that holds still while the pointer is over it, since the user may be about to press what he sees there. `hold` puts its
 * new state into the order that is shown. Once the pointer has left, the list gets its proper order.
 */
export function useHeldOrder<List>(now: List, hold: (shown: List, now: List) => List) {
  const [isHeld, setHeld] = useState(false)
  const [{ known, shown }, setList] = useState({ known: now, shown: now })
  if (known !== now || (shown !== now && !isHeld)) setList({ known: now, shown: isHeld ? hold(shown, now) : now })
  const holdStill = ({ currentTarget }: PointerEvent<HTMLElement>) => {
    setHeld(true)
    // React misses that the pointer leaves when what lay beneath it has just been replaced, as by the picture of a series.
    currentTarget.onpointerleave = () => setHeld(false)
  }
  // A finger that taps never moves.
  return { shown, onPointer: { onPointerMove: holdStill, onPointerDown: holdStill } }
}
