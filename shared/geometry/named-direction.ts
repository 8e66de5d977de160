import { patientSide, TOWARDS, type Side } from './body-planes.ts'
import { along, unit, type Vector3 } from './vectors.ts'

/** DICOM has letters of its own for the head and the feet. */
const SIDES: Readonly<Record<string, Side | undefined>> = { L: 'L', R: 'R', A: 'A', P: 'P', H: 'S', F: 'I' }

/** The first letter names the side that the direction leads to most. */
const SHARE_OF_NEXT = 0.8

/**
 * The direction that a file names by letters, such as "A", or "FR" for one that leads to the feet and a little to the right. Answers
 * undefined for letters that name none.
 */
export function namedDirection(letters: string): Vector3 | undefined {
  const named = letters.trim().toUpperCase()
  const sides = Array.from(named).flatMap((letter) => SIDES[letter] ?? [])
  const direction = unit(along([0, 0, 0], ...sides.map((side, index) => [SHARE_OF_NEXT ** index, TOWARDS[side]] as const)))
  const isKnown = sides.length > 0 && sides.length === named.length
  // Opposite sides do not lead to where they say.
  return isKnown && patientSide(direction) === sides.join('') ? direction : undefined
}
