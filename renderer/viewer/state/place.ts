/**
 * The places to which a cell can be led. None of them is a slice number: the same number means another place on each plane and in
 * each series, and another image while a scan still finds more.
 */
import type { InstancePlane } from '#shared/geometry/planes.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Space } from '#shared/studies/space.ts'
import type { ImageId, Plane } from '../../imaging/index.ts'

export type PatientPoint = Space & { readonly position: Vector3 }

export type PlacedPlane = Space & InstancePlane

/** What a cell has on screen: an acquired image, or a slice of a plane that is rebuilt from them. Slices count from 1. */
export type Picture = { readonly imageId: ImageId } | { readonly plane: Plane; readonly slice: number }

/**
 * What is to be seen beside the picture of another cell. Only images that lie much like the plane count. `moment` tells which of several
 * images of that place is meant, as a share of the whole film. Without it, a film stays at its moment.
 */
export type Beside = PlacedPlane & { readonly moment?: number }

/**
 * An image is shown as it was acquired, even if a rebuilt plane is on screen. A point is shown on the plane that is on screen, and so is
 * what lies beside a picture of another cell.
 */
export type Place = Picture | { readonly point: PatientPoint } | { readonly beside: Beside }

export const isSamePicture = (a: Picture | undefined, b: Picture | undefined): boolean =>
  a !== undefined && b !== undefined && ('imageId' in a ? 'imageId' in b && a.imageId === b.imageId : 'plane' in b && a.plane === b.plane && a.slice === b.slice)
