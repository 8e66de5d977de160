/** Of measuring lesions in a cell. */
/** Further apart than this, outlines say little about what lies between them. */
export const GAP_WARN_MM = 4.5

/** How strongly outlines are filled until the user chooses, from 0 to 1; those of the other lesions less so. */
export const USUAL_FILL = 0.2
export const INACTIVE_LESION_FILL_FACTOR = 0.4
/** In the 3-D view of a lesion: parts smaller than this share of the largest, and those after so many, are shown as one. */
export const SMALL_BIT_SHARE = 0.01
export const MOST_PARTS_SHOWN = 7

/** Each side of the box that a lesion may grow in, in pixels of the image. */
export const MIN_BOX_PX = 4
/** Of one lesion that grows by itself. */
export const GROW_VOXEL_CAP = 30_000_000
/** Of the box that it grows in; each takes about 6 bytes meanwhile. */
export const MOST_GROW_VOXELS = 180_000_000
