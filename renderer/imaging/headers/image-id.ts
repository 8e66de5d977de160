/** Names one frame to the imaging toolkit. A file keeps its ids as long as its source stays open. */
export type ImageId = string
