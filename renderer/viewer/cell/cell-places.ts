/** Says what a cell has on screen, and leads it elsewhere. Whoever shows something to the user goes through here. */
import type { StoreApi } from 'zustand/vanilla'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { liesAlike } from '#shared/geometry/planes.ts'
import { mayShareSpace } from '#shared/studies/space.ts'
import {
  cellView, isImageLoaded, noteDrawnSlice, type CellView, type DrawnSlice, type ImageId, type ImagePicture,
} from '../../imaging/index.ts'
import { pause } from '../../ui/index.ts'
import type { Cine } from '../cine/cine.ts'
import { holdsPlace, imageBeside, imageThrough } from '../loading/frame-planes.ts'
import type { SeriesLoader } from '../loading/series-loader.ts'
import { imageOnScreen, NOTHING_SHOWN, type CellState, type LiveImage } from '../state/cell-state.ts'
import { isSamePicture, type Beside, type PatientPoint, type Picture, type Place } from '../state/place.ts'
import type { CellLook } from './cell-look.ts'
import type { CellReformat } from './cell-reformat.ts'

export type CellPlaces = {
  /** The picture on screen. Undefined while another one is on its way, since it is about to go. */
  picture(): Picture | undefined
  /**
   * Settles once the picture that was asked for last is there, with its final window. Undefined if it does not come. Whoever takes a
   * picture of the cell has to wait for this.
   */
  settled(signal?: AbortSignal): Promise<Picture | undefined>
  /**
   * Calls `take` for what the user sees at this moment, also while the next slice is on its way, and answers what that answers.
   * `onCanvas` is the picture if the viewport has gone on to another one. Undefined while images or another plane are awaited.
   */
  takeSeen<Taken>(take: (image: LiveImage, onCanvas?: ImagePicture) => Taken): Taken | undefined
  /** Call when the viewport has drawn. */
  noteDrawn(): void
  /** Leads the cell to a place. Settles once that is on screen, or with false if it cannot be shown or the user has gone elsewhere. */
  goTo(place: Place): Promise<boolean>
  /** Whether the place lies within the slice on screen. */
  holds(place: Beside): boolean
  /** Where a point of the patient lies in the cell, after it is dropped onto the image. Undefined if it cannot be compared with the image. */
  placeOf(point: PatientPoint): readonly [x: number, y: number] | undefined
  /** Scrolls to a slice of what is on screen. Slices count from 1. */
  showSlice(slice: number): void
  /** The slice that was asked for last. Its image may still be loading. The next step goes on from there. */
  aimedSlice(): number
}

/** Nothing on its way for this long means that nothing will come. Lost graphics take a while until they are rebuilt. */
const PATIENCE_MS = 5000
const POLL_MS = 50

type PlacedCell = {
  readonly viewportId: string
  readonly state: StoreApi<CellState>
  readonly loader: SeriesLoader
  readonly look: CellLook
  readonly reformat: CellReformat
  readonly cine: Pick<Cine, 'stop'>
}

/** Where a rebuilt plane must pass through to show the place. */
function pointFor(view: CellView, place: { readonly point: PatientPoint } | { readonly beside: Beside }): Vector3 | undefined {
  const space = 'point' in place ? place.point : place.beside
  if (!mayShareSpace(space, view.space())) return undefined
  if ('point' in place) return place.point.position
  const own = view.plane()
  return own && liesAlike(own.normal, place.beside.normal) ? place.beside.ipp : undefined
}

export function createCellPlaces({ viewportId, state, loader, look, reformat, cine }: PlacedCell): CellPlaces {
  const isRebuilt = () => reformat.state.getState().plane !== null
  const isBuilding = () => reformat.state.getState().loading
  const readyView = () => (loader.state.getState().phase === 'ready' ? cellView(viewportId) : undefined)
  let lastOrder = 0
  /** Begins an order and answers its number. A clip that plays would carry the cell away from where the order leads. */
  const begin = () => {
    cine.stop()
    return ++lastOrder
  }

  let drawn: { readonly image: LiveImage; readonly slice: DrawnSlice } = { image: NOTHING_SHOWN, slice: (take) => take() }

  /** Undefined while the viewport is about to show something else than slices of what it has. */
  function steadyView(): CellView | undefined {
    const view = readyView()
    return isBuilding() || view?.isRebuilt !== isRebuilt() ? undefined : view
  }

  function picture(): Picture | undefined {
    const view = steadyView()
    const { shown, aimed } = view?.slice() ?? {}
    if (!view || shown !== aimed) return undefined
    const [imageId, plane] = [view.imageId(), reformat.state.getState().plane]
    return imageId ? { imageId } : plane ? { plane, slice: shown! } : undefined
  }

  async function settled(signal?: AbortSignal): Promise<Picture | undefined> {
    let end = performance.now() + PATIENCE_MS
    const isOver = () => signal?.aborted === true || performance.now() > end
    for (; !isOver(); await pause(POLL_MS)) {
      if (picture()) {
        await look.settled()
        const shown = picture()
        if (shown) return shown
      }
      if (loader.state.getState().phase === 'error') return undefined
      if (isBuilding() || loader.state.getState().phase === 'loading') end = performance.now() + PATIENCE_MS
    }
    return undefined
  }

  /** Goes to the first image that `find` answers and that can be read. It is asked again without those that cannot. */
  async function goToNearest(find: (lost: ReadonlySet<ImageId>) => ImageId | undefined, isWanted: () => boolean): Promise<boolean> {
    const lost = new Set(loader.state.getState().broken)
    for (let wanted = find(lost); wanted && isWanted(); wanted = find(lost.add(wanted))) {
      if (await loader.showImage(wanted)) return true
      // Before a load, the cell may still show another image first, which is not where it was led.
      if (!readyView()) return isSamePicture(await settled(), { imageId: wanted })
      // An image that was read and is not on screen has been overtaken. Behind a plane, it waits to be shown.
      if (isRebuilt() || isImageLoaded(wanted)) return false
    }
    return false
  }

  async function goTo(place: Place): Promise<boolean> {
    const order = begin()
    const isWanted = () => order === lastOrder
    if ('imageId' in place) {
      const isShown = loader.showImage(place.imageId)
      // A plane that is still being made must be given up too, or it would soon cover the image.
      if (isRebuilt() || isBuilding()) reformat.leave()
      return (await isShown) || (isWanted() && isSamePicture(await settled(), place))
    }
    if ('plane' in place) reformat.show(place.plane)
    if (isBuilding()) await settled()
    if (!isWanted()) return false
    const view = readyView()
    if ('plane' in place) {
      if (view?.isRebuilt && reformat.state.getState().plane === place.plane) await view.showSlice(place.slice)
      return isSamePicture(picture(), place)
    }
    const { frames } = loader.state.getState()
    const shown = view?.imageId()
    const find = (lost: ReadonlySet<ImageId>) => ('point' in place ? imageThrough(frames, place.point, lost, shown) : imageBeside(frames, place.beside, lost, shown))
    // The acquired images are led there also while a plane covers them, so that they show the place when they come back.
    const isShown = await goToNearest(find, isWanted)
    if (!view?.isRebuilt || !isWanted()) return isShown
    const point = pointFor(view, place)
    const slice = point && view.sliceThrough(point)
    if (slice) await view.showSlice(slice)
    return slice !== undefined
  }

  return {
    picture,
    settled,
    takeSeen(take) {
      const { image, slice } = drawn
      return steadyView() && slice((onCanvas) => take(onCanvas ? image : imageOnScreen(state.getState()), onCanvas))
    },
    noteDrawn() {
      drawn = { image: imageOnScreen(state.getState()), slice: noteDrawnSlice(viewportId) }
    },
    goTo,
    holds(place) {
      const view = readyView()
      if (!view?.isRebuilt) return holdsPlace(loader.state.getState().frames, view?.imageId(), place)
      const point = pointFor(view, { beside: place })
      return point !== undefined && view.sliceThrough(point) === view.slice().shown
    },
    placeOf(point) {
      const view = readyView()
      return view && mayShareSpace(point, view.space()) ? view.placeOf(point.position) : undefined
    },
    showSlice(slice) {
      begin()
      loader.stay()
      const view = readyView()
      if (view?.isRebuilt === isRebuilt()) void view.showSlice(slice)
    },
    aimedSlice: () => readyView()?.slice().aimed ?? 1,
  }
}
