/** The name of one frame in the toolkit. A file keeps its ids as long as its source stays open. */
export type ImageId = string
