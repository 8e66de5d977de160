/**
 * How much the slices of a series may differ and still belong together. Files state positions with one to six decimals, so
 * that what is equal in the patient is seldom equal in numbers.
 */

/**
 * Images less than this apart, in mm, show the same position. Where a writer rounds the three numbers of a position to
 * 0.01 mm, the same position may come out 0.0173 mm apart. The thinnest slices lie 0.1 mm apart.
 */
export const SAME_POSITION_MM = 0.018

/** A position that was rounded to one decimal, as coarsely as any, lies up to 0.05 mm off; two of them, up to 0.1 mm. */
export const ROUNDING_MM = 0.1

/** A spacing exceeds a limit only by more than this, in mm: 1.5 mm may be computed as 1.5000000000000142 mm. */
export const SPACING_MARGIN_MM = 0.001

/**
 * How far the gap between two slices may differ from the usual one, as a share of it. Further off, a volume of these slices
 * would look distorted.
 */
export const UNEVEN_GAP = 0.1

/**
 * The normals of slices that lie behind each other have at least this cosine between them, which is an angle of 2.6 degrees.
 * Scanners state the same directions for all slices of a stack, while slices that were angled on purpose, as along a spine,
 * differ by more.
 */
export const SAME_DIRECTION_COSINE = 0.999
