import { useLayoutEffect, useRef } from 'react'
import { cellView, followPictures, overlaysOfImage, type CellView, type OverlayPlane } from '../../imaging/index.ts'
import styles from './layers.module.css'
import { overlayPicture } from './overlay-picture.ts'

/** What the file itself draws over its image. */
export function OverlayPlanesLayer({ viewportId }: { readonly viewportId: string }) {
  const surface = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const draw = createPainter(surface.current!)
    draw(cellView(viewportId))
    return followPictures(viewportId, () => draw(cellView(viewportId)))
  }, [viewportId])
  return <canvas ref={surface} aria-hidden className={`dicom-file-overlay-canvas ${styles.layer}`} />
}

/** From pixels of the image to px of the cell, as a canvas takes it. */
function imageToCell(view: CellView): readonly [number, number, number, number, number, number] | undefined {
  const [origin, right, below] = [view.placeOfPixel(0, 0), view.placeOfPixel(1, 0), view.placeOfPixel(0, 1)]
  if (!origin || !right || !below) return undefined
  const [x, y] = origin
  return [right[0] - x, right[1] - y, below[0] - x, below[1] - y, x, y]
}

type Painted = { readonly planes: readonly OverlayPlane[]; readonly pictures: readonly HTMLCanvasElement[] }

/** The points of an image are painted once. Afterwards their picture is only moved, and only when the image has moved. */
function createPainter(canvas: HTMLCanvasElement): (view: CellView | undefined) => void {
  const context = canvas.getContext('2d')!
  let painted: Painted = { planes: [], pictures: [] }
  let shownAt = ''
  return (view) => {
    const planes = overlaysOfImage(view?.imageId() ?? '')
    const place = view && planes.length > 0 ? imageToCell(view) : undefined
    const { clientWidth, clientHeight } = canvas.parentElement!
    const isSame = planes === painted.planes || planes.length + painted.planes.length === 0
    const at = [place, clientWidth, clientHeight, devicePixelRatio].join()
    if (isSame && (at === shownAt || !place)) return
    if (!isSame) painted = { planes, pictures: planes.map(overlayPicture) }
    shownAt = at
    canvas.hidden = !place
    canvas.width = place ? clientWidth * devicePixelRatio : 0
    canvas.height = place ? clientHeight * devicePixelRatio : 0
    if (!place) return
    context.scale(devicePixelRatio, devicePixelRatio)
    context.transform(...place)
    // Seen from afar a thin line must not fall between two pixels; close by each point is a square.
    context.imageSmoothingEnabled = Math.hypot(place[0], place[1]) < 1
    context.imageSmoothingQuality = 'high'
    for (const [index, { x, y }] of planes.entries()) context.drawImage(painted.pictures[index]!, x, y)
  }
}
