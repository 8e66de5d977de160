/**
 * What a cell shows: which slice, with which window, zoom and rotation, and what lies where. This file and its
 * neighbours are the only ones that deal with the toolkit's oddities here.
 */
import { BaseVolumeViewport, cache, Enums, triggerEvent, utilities, type Types } from '@cornerstonejs/core'
import { boxAt, centreOf, isInside, overlap, type Box } from '#shared/geometry/box.ts'
import type { InstancePlane } from '#shared/geometry/planes.ts'
import { cross, minus, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Space } from '#shared/studies/space.ts'
import { greyCurveOf } from '../headers/grey-curve.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { isPlacedInPatient, patientToPixel, pixelToPatient } from '../headers/pixel-geometry.ts'
import { pixelValueAt, type PixelValue } from '../headers/pixel-values.ts'
import { placedPlaneOf, spaceOfImage } from '../headers/placed-plane.ts'
import type { VoiRange } from '../headers/voi.ts'
import { imageLike, placesInPatient, pointOnPlanes } from '../measure/target.ts'
import { indexOfSlice, shownSlice, sliceThrough } from '../measure/plane-slices.ts'
import { placeNear } from '../texts/free-places.ts'
import { centreAt, frame, framingOf, type Framing, type ToolkitViewport } from './camera.ts'
import { displayedGrey } from './displayed-grey.ts'
import { isInvertedByUser, noteInvertedByUser } from './grey-tables.ts'
import { getEnabledViewport, getStackViewport } from './viewports.ts'

/** How a slice is presented. This can be kept, and given to another cell, of another size, or to another series. */
export type Presentation = Framing & {
  readonly range: VoiRange | undefined
  /** Whether the user has inverted the image, regardless of how the file stores it. */
  readonly inverted: boolean
}

/** A point in px of the page, as pointer events state it. */
type PagePoint = { readonly clientX: number; readonly clientY: number }
/** A point in px from the upper left corner of the cell's image area, where drawings lie. */
type CellPoint = readonly [x: number, y: number]

/** Column and row. The centre of the first pixel is (0.5, 0.5). */
type PixelPlace = readonly [column: number, row: number]

type PixelAt = PixelValue & {
  /** Column and row are whole numbers, from 0. */
  readonly column: number
  readonly row: number
  /** The grey on screen, from 0 to 255. Null where it does not follow from the window alone. */
  readonly displayed: number | null
}

/** One cell as the user sees it. Ask for it anew each time, since a cell gets another with each load and each plane. */
export type CellView = {
  /**
   * Whether the cell shows a plane in which the series was not acquired. Its slices are computed and are no images of
   * their own.
   */
  readonly isRebuilt: boolean
  /** The acquired images in their order, and the one on screen. */
  imageIds(): readonly ImageId[]
  imageId(): ImageId | undefined
  /** The acquired image that was last asked for, which may still be loading. */
  aimedImageId(): ImageId | undefined
  /** The slice on screen, and the one that was last asked for, whose image may still be loading. They count from 1. */
  slice(): { readonly shown: number; readonly aimed: number; readonly total: number }
  /** Settles once the slice is on screen, or the nearest one that can be shown, or once another slice has been asked for. */
  showSlice(slice: number): Promise<void>
  /** The plane of the patient that is on screen. Absent where the file does not say how its image lies in the patient. */
  plane(): InstancePlane | undefined
  /** The slice of a rebuilt plane that passes nearest to a point of the patient. Absent where the point lies outside of them. */
  sliceThrough(patientPoint: Vector3): number | undefined
  presentation(): Presentation
  /** The same range as in the presentation, but quick enough to be read with every image. */
  range(): VoiRange | undefined
  /** Changes only what is named. A rebuilt plane is neither rotated nor mirrored. */
  present(changes: Partial<Presentation>): void
  /** Moves the image so that what lies at this place comes near the middle of the cell, beside these panels, unless it is well in sight already. */
  bringIntoSight(place: CellPoint, panels: readonly Box[]): void
  /**
   * Where in the patient that was scanned which is shown under this point of the page. Absent where the file does not say
   * how its image lies in the patient.
   */
  patientPointAt(place: PagePoint): Vector3 | undefined
  /** The point of the patient in the middle of the cell. It is absent where `patientPointAt` answers none. */
  patientPointInMiddle(): Vector3 | undefined
  /** The space in which points of the patient are measured. A rebuilt plane has that of the images from which it was made. */
  space(): Space
  /** Where a point of the patient lies in the cell, after it is dropped onto the image. It may be out of sight. */
  placeOf(patientPoint: Vector3): CellPoint | undefined
  /** Where a position on the image lies in the cell. The centre of the first pixel is (0.5, 0.5). */
  placeOfPixel(column: number, row: number): CellPoint | undefined
  /** The position on the image that lies under a point of the page. It may be beside the image. */
  pixelPlaceAt(place: PagePoint): PixelPlace | undefined
  /** Absent beside the image, and on a rebuilt plane. */
  pixelAt(place: PagePoint): PixelAt | undefined
  /** Draws the image again and settles once it is on the canvas. */
  draw(): Promise<void>
}

/** A cell that shows acquired images. */
export type StackView = CellView & {
  /** Settles once the image is on screen, or the nearest one that can be shown, or once another image has been asked for. */
  showImage(imageId: ImageId): Promise<void>
}

/** The view of a cell, by the id of its viewport. Answers undefined while the cell shows nothing. */
export function cellView(viewportId: string): CellView | undefined {
  const viewport = getEnabledViewport(viewportId)
  return viewport && viewOf(viewport as ToolkitViewport)
}

/** The view of the acquired images. Answers undefined while the cell shows a rebuilt plane. */
export function stackView(viewportId: string): StackView | undefined {
  const viewport = getStackViewport(viewportId)
  return viewport && viewOf(viewport)
}

/** The viewport that `present` is changing. The toolkit tells of a change before the call returns. */
let presented: ToolkitViewport | undefined

export const isPresenting = (viewportId: string): boolean => presented?.id === viewportId

/** What is well in sight has so much room around it, in px. */
const IN_SIGHT = { width: 80, height: 80 }

const CAMERA = ['rotation', 'mirrored', 'zoom', 'centre'] as const satisfies readonly (keyof Framing)[]

function viewOf(viewport: ToolkitViewport): StackView {
  const stack = viewport instanceof BaseVolumeViewport ? undefined : viewport
  const imageId = () => stack?.getCurrentImageId()
  const isPlaced = () => !stack || isPlacedInPatient(imageId() ?? '')
  const volumeId = () => (viewport instanceof BaseVolumeViewport ? viewport.getVolumeId() : undefined) ?? ''
  const patientPointOf = (cellPoint: CellPoint): Vector3 => {
    const point = viewport.canvasToWorld(cellPoint as Types.Point2) as Vector3
    return stack ? point : placesInPatient(volumeId(), [point])[0]!
  }
  const patientPointUnder = ({ clientX, clientY }: PagePoint) => {
    const { left, top } = viewport.canvas.getBoundingClientRect()
    return patientPointOf([clientX - left, clientY - top])
  }
  const placeOf = (point: Vector3): CellPoint | undefined => {
    const place = viewport.worldToCanvas((stack ? point : pointOnPlanes(volumeId(), point)) as Types.Point3)
    return place.every(Number.isFinite) ? (place as CellPoint) : undefined
  }
  /** Whether the file stores white as the lowest value. Such images are inverted without the user's doing. */
  const isStoredInverted = () => cache.getImage(imageId() ?? viewport.getImageIds()[0] ?? '')?.invert === true

  const view: StackView = {
    isRebuilt: !stack,
    imageIds: () => stack?.getImageIds() ?? [],
    imageId,
    aimedImageId: () => stack?.getImageIds()[stack.getTargetImageIdIndex()],
    slice() {
      const shown = shownSlice(viewport)
      return { shown, aimed: stack ? stack.getTargetImageIdIndex() + 1 : shown, total: viewport.getNumberOfSlices() }
    },
    async showSlice(slice) {
      const index = indexOfSlice(viewport, slice)
      await (stack ? stack.setImageIdIndex(index) : utilities.jumpToSlice(viewport.element, { imageIndex: index }))
    },
    async showImage(wanted) {
      await stack?.setImageIdIndex(stack.getImageIds().indexOf(wanted))
    },
    plane() {
      if (stack) return placedPlaneOf(imageId() ?? '')
      // The planes of a leaning series are askew in the patient, so this cannot be read off the camera.
      const [corner, right, below] = [[0, 0], [100, 0], [0, 100]].map((place) => patientPointOf(place as unknown as CellPoint)) as [Vector3, Vector3, Vector3]
      return { ipp: corner, normal: unit(cross(minus(right, corner), minus(below, corner))) }
    },
    sliceThrough: (point) => (viewport instanceof BaseVolumeViewport ? sliceThrough(viewport, pointOnPlanes(volumeId(), point)) : undefined),
    range: () => viewport.getProperties()?.voiRange,
    presentation() {
      return { ...framingOf(viewport), range: view.range(), inverted: isInvertedByUser(viewport) }
    },
    present(changes) {
      const { range, inverted } = changes
      presented = viewport
      if (range) {
        viewport.setProperties({ voiRange: { ...range } })
        // The toolkit ignores a range that is already on screen, and would go on with another range for each image.
        if (!(viewport instanceof BaseVolumeViewport)) viewport['voiUpdatedWithSetProperties'] = true
      }
      if (inverted !== undefined) {
        noteInvertedByUser(viewport, inverted)
        viewport.setProperties({ invert: inverted !== isStoredInverted() })
        // The toolkit tells nobody about an inversion, so whoever follows the window is told here.
        triggerEvent(viewport.element, Enums.Events.VOI_MODIFIED, { viewportId: viewport.id, range: view.range() })
      }
      presented = undefined
      if (CAMERA.some((name) => name in changes)) frame(viewport, { ...framingOf(viewport), ...changes })
      viewport.render()
    },
    bringIntoSight(place, panels) {
      const { clientWidth: width, clientHeight: height } = viewport.element
      const cell = { x: 0, y: 0, width, height }
      const now = boxAt(place, IN_SIGHT)
      if (isInside(now, cell) && !panels.some((panel) => overlap(panel, now))) return
      const middle = boxAt(centreOf(cell), IN_SIGHT)
      const then = placeNear(middle, cell, panels) ?? middle
      const inMiddle: Types.Point2 = [place[0] + middle.x - then.x, place[1] + middle.y - then.y]
      view.present({ centre: centreAt(viewport, viewport.canvasToWorld(inMiddle) as Vector3) })
    },
    patientPointInMiddle() {
      const { clientWidth, clientHeight } = viewport.element
      return isPlaced() ? patientPointOf([clientWidth / 2, clientHeight / 2]) : undefined
    },
    space: () => spaceOfImage(imageId() ?? imageLike(volumeId()) ?? ''),
    patientPointAt: (place) => (isPlaced() ? patientPointUnder(place) : undefined),
    placeOf: (point) => (isPlaced() ? placeOf(point) : undefined),
    placeOfPixel(column, row) {
      const point = pixelToPatient(imageId() ?? '', [column, row])
      return point && placeOf(point)
    },
    pixelPlaceAt: (place) => patientToPixel(imageId() ?? '', patientPointUnder(place)),
    pixelAt(place) {
      const shown = imageId()
      const pixel = view.pixelPlaceAt(place)
      if (!shown || !pixel) return undefined
      const [column, row] = pixel.map(Math.floor) as [number, number]
      const read = pixelValueAt(shown, column, row)
      if (!read) return undefined
      const { voiRange, invert = false, VOILUTFunction = Enums.VOILUTFunctionType.LINEAR } = viewport.getProperties() ?? {}
      const isLinear = VOILUTFunction === Enums.VOILUTFunctionType.LINEAR && greyCurveOf(headerOfImage(shown)) === 'line'
      return { ...read, column, row, displayed: displayedGrey(read.value ?? NaN, { range: voiRange, invert, isLinear }) }
    },
    draw: () =>
      new Promise((resolve) => {
        viewport.element.addEventListener(Enums.Events.IMAGE_RENDERED, () => resolve(), { once: true })
        viewport.render()
      }),
  }
  return view
}
