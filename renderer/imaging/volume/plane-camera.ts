/** Converts between the toolkit's camera and ours for a plane of a volume, in mm of the patient. */
import type { Types } from '@cornerstonejs/core'
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'

/** The distance of the camera from the plane. Any value does, since the projection is parallel. */
const EYE_MM = 1000

export function placePlaneCamera(viewport: Types.IVolumeViewport, { centre, normal, up, height }: ViewCamera): void {
  const position = along(centre, [EYE_MM, normal]) as Types.Point3
  viewport.setCamera({
    focalPoint: [...centre], position, viewPlaneNormal: [...normal], viewUp: [...up], parallelScale: height / 2,
  })
  // The toolkit does not do this itself where the camera only turns about the upright axis of its own plane.
  void viewport['updateClippingPlanesForActors'](viewport.getCamera())
}

export function planeCameraOf(viewport: Types.IVolumeViewport): ViewCamera {
  const { focalPoint, viewPlaneNormal, viewUp, parallelScale = 1 } = viewport.getCamera()
  return { centre: focalPoint as Vector3, normal: viewPlaneNormal as Vector3, up: viewUp as Vector3, height: parallelScale * 2 }
}
