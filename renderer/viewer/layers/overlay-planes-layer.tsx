import { useLayoutEffect, useRef } from 'react'
import { addPictureLayer, cellView, followPictures } from '../../imaging/index.ts'
import { endAll, keepDrawn } from '../../ui/index.ts'
import { isCovered } from '../state/covered-views.ts'
import styles from './layers.module.css'
import { drawOverlays, overlayPictures, matrixOfImage } from './overlay-picture.ts'

/** Shows the overlay planes of the image's file, in which scanners store texts and lines. */
export function OverlayPlanesLayer({ viewportId }: { readonly viewportId: string }) {
  const surface = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const draw = createPainter(viewportId, surface.current!)
    return endAll([
      followPictures(viewportId, draw),
      addPictureLayer(viewportId, {
        above: 'texts',
        take({ isAnonymous }) {
          const view = cellView(viewportId)
          const [pictures, matrix] = [overlayPictures(view), matrixOfImage(view)]
          // An overlay may contain the patient's name, which nobody can find out here.
          return isAnonymous || pictures.planes.length === 0 || !matrix ? undefined : (context) => drawOverlays(context, pictures, matrix)
        },
      }),
    ])
  }, [viewportId])
  return <canvas ref={surface} aria-hidden className={`dicom-file-overlay-canvas ${styles.layer}`} hidden />
}

/** Paints the canvas. It is painted again only if the image is another one or has moved in the cell. */
function createPainter(viewportId: string, canvas: HTMLCanvasElement): () => void {
  let pictures = overlayPictures(undefined)
  let shown = pictures
  let shownAt = ''
  const paint = () => {
    const view = isCovered(viewportId) ? undefined : cellView(viewportId)
    pictures = overlayPictures(view, pictures)
    const matrix = pictures.planes.length > 0 ? matrixOfImage(view) : undefined
    canvas.hidden = !matrix
    if (!matrix) return
    const { clientWidth, clientHeight } = canvas.parentElement!
    const at = [matrix, clientWidth, clientHeight, devicePixelRatio].join()
    if (pictures === shown && at === shownAt) return
    shown = pictures
    shownAt = at
    canvas.width = clientWidth * devicePixelRatio
    canvas.height = clientHeight * devicePixelRatio
    const context = canvas.getContext('2d')!
    context.scale(devicePixelRatio, devicePixelRatio)
    drawOverlays(context, pictures, matrix)
  }
  keepDrawn(canvas, () => {
    // The pictures of the planes are then empty, too.
    pictures = overlayPictures(undefined)
    paint()
  })
  return paint
}
