/** Damaged headers state pixels as large as a country, for which graphics draw nothing. */
const MOST_MM = 1e5

/** Whether a pixel can have such a side. */
export const isPixelSize = (mm: number): boolean => mm > 0 && mm < MOST_MM
