/** Limits and defaults for measuring lesions. */
/** Outlines that lie further apart than this say little about the slices between them. */
export const GAP_WARN_MM = 4.5

/**
 * How opaque outlines are filled until the user changes it, from 0 to 1. For lesions other than the active one, the
 * value is multiplied by the factor.
 */
export const USUAL_FILL = 0.2
export const INACTIVE_LESION_FILL_FACTOR = 0.4
/**
 * The 3-D view lists parts of a lesion one by one. Those smaller than this share of the largest, and those beyond this
 * number, are one entry.
 */
export const SMALL_BIT_SHARE = 0.01
export const MOST_PARTS_SHOWN = 7

/** The smallest side of the box in which a lesion may grow, in pixels of the image. */
export const MIN_BOX_PX = 4
/** The most voxels that a lesion may grow to. */
export const GROW_VOXEL_CAP = 30_000_000
/** The most voxels that the box may have. Each needs about 6 bytes while the lesion grows. */
export const MOST_GROW_VOXELS = 180_000_000
