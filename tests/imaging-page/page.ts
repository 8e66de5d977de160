/** A page that shows a stack of images with the tools of a cell, and nothing else of the program. */
import * as imaging from '../../renderer/imaging/index.ts'
import * as tools from '../../renderer/tools/index.ts'
import { showParts } from './parts.tsx'

imaging.prepareReading()

async function show(paths: readonly string[], width: number, height: number) {
  await imaging.ensureImagingInitialized()
  const element = document.createElement('div')
  element.style.cssText = `width: ${width}px; height: ${height}px`
  document.body.append(element)
  imaging.enableStackViewport(element, 'cell')
  const imageIds = paths.flatMap((filePath) => imaging.imageIdsOfInstance({ filePath, hasPixelData: true, seriesInstanceUID: 'series' }))
  await imaging.setStackImages('cell', imageIds, 0)
  imaging.cellView('cell')!.present({ range: { lower: 0, upper: 100 }, ...imaging.WHOLE_IMAGE })
  await imaging.cellView('cell')!.draw()
  return element
}

const greyAt = ([x, y]: readonly [number, number]) => {
  const canvas = document.querySelector('canvas')!
  return canvas.getContext('2d')!.getImageData(x, y, 1, 1).data[0]!
}

/** Draws a length on the image on screen, between two points of the patient. */
function drawLength(...points: (readonly [number, number, number])[]): void {
  imaging.attachViewportTools('cell')
  imaging.bindTools('cell', new Map())
  const line = {
    annotationUID: 'line',
    metadata: { toolName: 'Length', referencedImageId: imaging.cellView('cell')!.imageId()!, viewPlaneNormal: [0, 0, -1], viewUp: [0, -1, 0] },
    data: { handles: { points, activeHandleIndex: null, textBox: { hasMoved: false } }, cachedStats: {} },
  } as never
  imaging.markFinished([line])
  imaging.exchangeAnnotations([], [line])
}

const page = { ...imaging, tools, show, greyAt, showParts, drawLength }
export type ImagingPage = typeof page

const readFile = async (path: string) => {
  const response = await fetch(`/file?${encodeURIComponent(path)}`)
  return new Uint8Array(await response.arrayBuffer())
}
Object.assign(globalThis, { imaging: page, vexa: { readFile } })
