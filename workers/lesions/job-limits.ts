/** How much work on lesions is done at once. */

/** Of a region between two others; a larger one is made of coarser cells. */
export const MOST_CELLS_BETWEEN = 1_000_000
/** Along each side of a body. */
export const BODY_SIDE = 256
/** Of a lesion that is looked at for its parts; each takes 10 bytes meanwhile. */
export const MOST_PART_VOXELS = 64_000_000
/** Of the field that a surface is drawn through. Where the slices would need more, it has fewer steps between them. */
export const MOST_SURFACE_CELLS = 12_000_000
