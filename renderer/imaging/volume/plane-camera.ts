/** Where a plane of a volume is looked at from: all that the toolkit's camera says, in mm of the patient. */
import type { Types } from '@cornerstonejs/core'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Vector3 } from '#shared/images/instance-record.ts'

/** What the toolkit keeps to itself. */
type ClippedViewport = { updateClippingPlanesForActors(camera: Types.ICamera): Promise<void> }

/** Any distance does: the projection is parallel. */
const EYE_MM = 1000

export function placePlaneCamera(viewport: Types.IVolumeViewport, { centre, normal, up, height }: ViewCamera): void {
  const position = centre.map((part, axis) => part + normal[axis]! * EYE_MM) as Types.Point3
  viewport.setCamera({
    focalPoint: [...centre], position, viewPlaneNormal: [...normal], viewUp: [...up], parallelScale: height / 2,
  })
  // The toolkit forgets it where a plane only turns about its own upright.
  void (viewport as unknown as ClippedViewport).updateClippingPlanesForActors(viewport.getCamera())
}

export function planeCameraOf(viewport: Types.IVolumeViewport): ViewCamera {
  const { focalPoint, viewPlaneNormal, viewUp, parallelScale = 1 } = viewport.getCamera()
  return { centre: focalPoint as Vector3, normal: viewPlaneNormal as Vector3, up: viewUp as Vector3, height: parallelScale * 2 }
}
