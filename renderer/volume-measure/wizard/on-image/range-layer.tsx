import { useLayoutEffect, useRef, useState } from 'react'
import { cellView, followPictures, imageValues, type ImageValues } from '../../../imaging/index.ts'
import { keepDrawn } from '../../../ui/index.ts'
import { matrixOfImage } from '../../../viewer/index.ts'
import styles from './on-image.module.css'

type RangeLayerProps = { readonly viewportId: string; readonly low: number; readonly high: number }

/** Red with an opacity of 45 %, as one 32-bit number in the byte order of this machine. */
const [INSIDE] = new Uint32Array(new Uint8Array([220, 38, 38, 115]).buffer)

/** Colours the pixels of the image whose values lie in the range. */
export function RangeLayer({ viewportId, low, high }: RangeLayerProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [painter] = useState(createPainter)
  useLayoutEffect(() => {
    const follow = () => painter.follow(viewportId, canvas.current!)
    follow()
    return followPictures(viewportId, follow)
  }, [painter, viewportId])
  useLayoutEffect(() => painter.setRange(Math.min(low, high), Math.max(low, high), canvas.current!), [painter, low, high])
  return (
    <div aria-hidden className={styles.layer}>
      <canvas ref={canvas} data-qa="range-preview" className={styles.range} hidden />
    </div>
  )
}

/**
 * Paints the pixels once for each image and range. When the image is moved or zoomed, a transform takes the result
 * along.
 */
function createPainter() {
  let [low, high] = [0, 0]
  let shown: { readonly imageId: string; values?: ImageValues } | undefined
  let picture: ImageData | undefined

  const paint = (canvas: HTMLCanvasElement) => {
    if (!shown?.values) return
    const { columns, rows, values } = shown.values
    if (picture?.width !== columns || picture.height !== rows) {
      picture = new ImageData(columns, rows)
      canvas.width = columns
      canvas.height = rows
    }
    const pixels = new Uint32Array(picture.data.buffer)
    for (let at = 0; at < pixels.length; at++) pixels[at] = values[at]! >= low && values[at]! <= high ? INSIDE! : 0
    keepDrawn(canvas, () => canvas.getContext('2d')!.putImageData(picture!, 0, 0))
  }
  return {
    follow(viewportId: string, canvas: HTMLCanvasElement) {
      const view = cellView(viewportId)
      const imageId = view?.imageId()
      const matrix = matrixOfImage(view)
      if (matrix) canvas.style.transform = `matrix(${matrix.join()})`
      canvas.hidden = !matrix || shown?.imageId !== imageId || !shown?.values
      if (!imageId || shown?.imageId === imageId) return
      const next: NonNullable<typeof shown> = { imageId }
      shown = next
      void imageValues(imageId).then((values) => {
        if (shown !== next || !values) return
        next.values = values
        paint(canvas)
        canvas.hidden = false
      })
    },
    setRange(from: number, to: number, canvas: HTMLCanvasElement) {
      ;[low, high] = [from, to]
      paint(canvas)
    },
  }
}
