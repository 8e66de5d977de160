/** Letters that are written from right to left, and marks that turn the direction of what follows them. */
const TURNING = /[\u0590-\u08ff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u
/** An isolated part, or a mark that begins or ends one without its counterpart, or one that writes even figures backwards. */
const PART_OR_STRAY = /([\u2066-\u2068][^\u202d\u202e\u2066-\u2069]*\u2069)|[\u202d\u202e\u2066-\u2069]/g

/**
 * Keeps a text from a file or from the user apart from what stands beside it. Otherwise a Hebrew or Arabic name would move
 * the figures that follow it to its other side, and a mark left open in it would mirror them. For what people read, never
 * for names of files or other data.
 */
export const isolated = (text: string): string => (TURNING.test(text) ? `\u2068${text.replace(PART_OR_STRAY, '$1')}\u2069` : text)
