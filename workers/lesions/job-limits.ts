/** Limits for the work on lesions, so that it ends in time and finds enough memory. */

/** The most cells of a region that is computed between two others. Larger regions get coarser cells. */
export const MOST_CELLS_BETWEEN = 1_000_000
/** The most voxels along each side of a lesion's body. */
export const BODY_SIDE = 256
/** The most voxels of a lesion that can be split into parts. Each takes 10 bytes during the work. */
export const MOST_PART_VOXELS = 64_000_000
/**
 * The most values of the field from which a surface is computed. If slices far apart would need more, there are fewer
 * steps between them.
 */
export const MOST_SURFACE_CELLS = 12_000_000
