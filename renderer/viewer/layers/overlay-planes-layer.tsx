import { useLayoutEffect, useRef } from 'react'
import { addPictureLayer, cellView, followPictures } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import styles from './layers.module.css'
import { drawOverlays, overlayPictures, placeOfImage } from './overlay-picture.ts'

/** What the file itself draws over its image. */
export function OverlayPlanesLayer({ viewportId }: { readonly viewportId: string }) {
  const surface = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const draw = createPainter(viewportId, surface.current!)
    draw()
    return endAll([
      followPictures(viewportId, draw),
      addPictureLayer(viewportId, {
        above: 'texts',
        take({ isAnonymous }) {
          const view = cellView(viewportId)
          const [pictures, place] = [overlayPictures(view), placeOfImage(view)]
          // Nobody can tell what is written there.
          return isAnonymous || pictures.planes.length === 0 || !place ? undefined : (context) => drawOverlays(context, pictures, place)
        },
      }),
    ])
  }, [viewportId])
  return <canvas ref={surface} aria-hidden className={`dicom-file-overlay-canvas ${styles.layer}`} hidden />
}

/** The points of an image are painted once. Afterwards their picture is only moved, and only when the image has moved. */
function createPainter(viewportId: string, canvas: HTMLCanvasElement): () => void {
  let pictures = overlayPictures(undefined)
  let shown = pictures
  let shownAt = ''
  return () => {
    const view = cellView(viewportId)
    pictures = overlayPictures(view, pictures)
    const place = pictures.planes.length > 0 ? placeOfImage(view) : undefined
    canvas.hidden = !place
    if (!place) return
    const { clientWidth, clientHeight } = canvas.parentElement!
    const at = [place, clientWidth, clientHeight, devicePixelRatio].join()
    if (pictures === shown && at === shownAt) return
    shown = pictures
    shownAt = at
    canvas.width = clientWidth * devicePixelRatio
    canvas.height = clientHeight * devicePixelRatio
    const context = canvas.getContext('2d')!
    context.scale(devicePixelRatio, devicePixelRatio)
    drawOverlays(context, pictures, place)
  }
}
