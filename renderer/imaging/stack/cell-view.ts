/**
 * What stands in one cell, in our own words: which slice, how it is looked at, and what lies where. Whatever the
 * toolkit does oddly on the way is met here and in the files beside this one, and by nobody else.
 */
import { BaseVolumeViewport, cache, Enums, triggerEvent, utilities, type Types } from '@cornerstonejs/core'
import type { Vector3 } from '#shared/images/instance-record.ts'
import { greyCurveOf } from '../headers/grey-curve.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { isPlacedInPatient, patientToPixel, pixelToPatient } from '../headers/pixel-geometry.ts'
import { pixelValueAt, type PixelValue } from '../headers/pixel-values.ts'
import type { VoiRange } from '../headers/voi.ts'
import { frame, framingOf, type Framing, type ToolkitViewport } from './camera.ts'
import { displayedGrey } from './displayed-grey.ts'
import { isInvertedByUser, noteInvertedByUser } from './grey-tables.ts'
import { getEnabledViewport, getStackViewport } from './viewports.ts'

/** How a slice is looked at. It can be kept and given to another cell, of another size, or to another series. */
export type Presentation = Framing & {
  readonly range: VoiRange | undefined
  /** By the user, whichever way the image is stored. */
  readonly inverted: boolean
}

/** In px of the page, as pointer events tell it. */
type PagePoint = { readonly clientX: number; readonly clientY: number }
/** In px from the upper left corner of the cell's image area, where drawings lie. */
type CellPoint = readonly [x: number, y: number]

/** Column and row, the centre of the first pixel being (0.5, 0.5). */
type PixelPlace = readonly [column: number, row: number]

type PixelAt = PixelValue & {
  /** Whole, from 0. */
  readonly column: number
  readonly row: number
  /** The grey on screen, 0 to 255; null where it does not follow from the window alone. */
  readonly displayed: number | null
}

/** Ask for it anew each time: a cell gets another with each load and each plane. */
export type CellView = {
  /** A plane that the series was not acquired in: its slices are computed and no images of their own. */
  readonly isRebuilt: boolean
  /** The acquired images in their order, and the one on screen. */
  imageIds(): readonly ImageId[]
  imageId(): ImageId | undefined
  /** 0-based: the slice on screen, and the one asked for last, whose image may still be on its way. */
  slice(): { readonly shown: number; readonly aimed: number; readonly total: number }
  /** Settles once it is on screen, or the nearest that can be shown, or once a later wish has overtaken it. */
  showSlice(index: number): Promise<void>
  presentation(): Presentation
  /** Of the presentation, for who asks with every image. */
  range(): VoiRange | undefined
  /** Changes what is named and leaves the rest. A rebuilt plane is neither rotated nor mirrored. */
  present(changes: Partial<Presentation>): void
  /** Nothing where the file does not say how its image lies in the patient. */
  patientPointAt(place: PagePoint): Vector3 | undefined
  /** The same, for the middle of the cell. */
  patientPointInMiddle(): Vector3 | undefined
  /** Where the point, dropped onto the image, lies in the cell, maybe out of sight. */
  placeOf(patientPoint: Vector3): CellPoint | undefined
  /** Column and row of the image on screen, the centre of its first pixel being (0.5, 0.5). */
  placeOfPixel(column: number, row: number): CellPoint | undefined
  /** The other way round, also beside the image. */
  pixelPlaceAt(place: PagePoint): PixelPlace | undefined
  /** Nothing outside the image, and nothing on a rebuilt plane. */
  pixelAt(place: PagePoint): PixelAt | undefined
  /** Draws anew and settles once the picture is on the canvas. */
  draw(): Promise<void>
}

/** Nothing while the cell shows nothing at all. */
export function cellView(viewportId: string): CellView | undefined {
  const viewport = getEnabledViewport(viewportId)
  return viewport && viewOf(viewport as ToolkitViewport)
}

/** The view of the acquired images; nothing while a rebuilt plane is shown. */
export function stackView(viewportId: string): CellView | undefined {
  const viewport = getStackViewport(viewportId)
  return viewport && viewOf(viewport)
}

const CAMERA = ['rotation', 'mirrored', 'zoom', 'centre'] as const satisfies readonly (keyof Framing)[]

function viewOf(viewport: ToolkitViewport): CellView {
  const stack = viewport instanceof BaseVolumeViewport ? undefined : viewport
  const imageId = () => stack?.getCurrentImageId()
  const isPlaced = () => !stack || isPlacedInPatient(imageId() ?? '')
  const worldAt = ({ clientX, clientY }: PagePoint) => {
    const { left, top } = viewport.canvas.getBoundingClientRect()
    return viewport.canvasToWorld([clientX - left, clientY - top]) as Vector3
  }
  const placeOf = (point: Vector3): CellPoint | undefined => {
    const place = viewport.worldToCanvas(point as Types.Point3)
    return place.every(Number.isFinite) ? (place as CellPoint) : undefined
  }
  /** Images stored with white as their lowest value are shown inverted by nature. */
  const isStoredInverted = () => cache.getImage(imageId() ?? viewport.getImageIds()[0] ?? '')?.invert === true

  const view: CellView = {
    isRebuilt: !stack,
    imageIds: () => stack?.getImageIds() ?? [],
    imageId,
    slice() {
      const shown = viewport.getSliceIndex()
      return { shown, aimed: stack?.getTargetImageIdIndex() ?? shown, total: viewport.getNumberOfSlices() }
    },
    async showSlice(index) {
      await (stack ? stack.setImageIdIndex(index) : utilities.jumpToSlice(viewport.element, { imageIndex: index }))
    },
    range: () => viewport.getProperties()?.voiRange,
    presentation() {
      return { ...framingOf(viewport), range: view.range(), inverted: isInvertedByUser(viewport) }
    },
    present(changes) {
      const { range, inverted } = changes
      if (range) {
        viewport.setProperties({ voiRange: { ...range } })
        // It takes no notice of a range that is on screen already, and would go on with another one for each image.
        Object.assign(viewport, { voiUpdatedWithSetProperties: true })
      }
      if (inverted !== undefined) {
        noteInvertedByUser(viewport, inverted)
        viewport.setProperties({ invert: inverted !== isStoredInverted() })
        // The toolkit keeps it to itself; whoever follows the window follows this with it.
        triggerEvent(viewport.element, Enums.Events.VOI_MODIFIED, { viewportId: viewport.id, range: view.range() })
      }
      if (CAMERA.some((name) => name in changes)) frame(viewport, { ...framingOf(viewport), ...changes })
      viewport.render()
    },
    patientPointInMiddle() {
      const { clientWidth, clientHeight } = viewport.element
      return isPlaced() ? (viewport.canvasToWorld([clientWidth / 2, clientHeight / 2]) as Vector3) : undefined
    },
    patientPointAt: (place) => (isPlaced() ? worldAt(place) : undefined),
    placeOf: (point) => (isPlaced() ? placeOf(point) : undefined),
    placeOfPixel(column, row) {
      const point = pixelToPatient(imageId() ?? '', [column, row])
      return point && placeOf(point)
    },
    pixelPlaceAt: (place) => patientToPixel(imageId() ?? '', worldAt(place)),
    pixelAt(place) {
      const shown = imageId()
      const pixel = view.pixelPlaceAt(place)
      if (!shown || !pixel) return undefined
      const [column, row] = pixel.map(Math.floor) as [number, number]
      const read = pixelValueAt(shown, column, row)
      if (!read) return undefined
      const { voiRange, invert = false, VOILUTFunction = Enums.VOILUTFunctionType.LINEAR } = viewport.getProperties() ?? {}
      const isLinear = VOILUTFunction === Enums.VOILUTFunctionType.LINEAR && greyCurveOf(headerOfImage(shown)) === 'line'
      return { ...read, column, row, displayed: displayedGrey(read.value, { range: voiRange, invert, isLinear }) }
    },
    draw: () =>
      new Promise((resolve) => {
        viewport.element.addEventListener(Enums.Events.IMAGE_RENDERED, () => resolve(), { once: true })
        viewport.render()
      }),
  }
  return view
}
