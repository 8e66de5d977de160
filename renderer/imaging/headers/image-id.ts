/** The name of one frame in the toolkit. A file keeps its ids as long as its source stays open. */
export type ImageId = string

/** Which frame of its file the image is, counted from 0. */
export const frameIndexOf = (imageId: ImageId): number => Number(imageId.split('&frame=', 2)[1] ?? 1) - 1

/** Names the file of an image, which is also the id of its first frame. */
export const fileIdOf = (imageId: ImageId): ImageId => imageId.split('&', 1)[0]!
