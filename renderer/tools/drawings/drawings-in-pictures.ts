import { addPictureLayer, annotationsOfViewport, annotationsPicture, drawSvg, isOnPicture } from '../../imaging/index.ts'
import { toolOf, TOOLS, type ToolId } from '../records/tools.ts'

const toolkitNames = (...sections: readonly string[]) =>
  (Object.keys(TOOLS) as ToolId[]).map(toolOf).filter(({ section }) => sections.includes(section ?? '')).map(({ toolkit }) => toolkit)

const MEASUREMENTS = toolkitNames('measure', 'shapes', 'draw')
const LABELS = toolkitNames('annotate')
const SCALE = ['ScaleOverlay']

/** Makes exported pictures of this viewport show its drawings. Answers the function that ends it. */
export function putDrawingsIntoPictures(viewportId: string): () => void {
  return addPictureLayer(viewportId, {
    above: 'image',
    take({ measurements, labels, scale, covers, textPx }) {
      const tools = new Set([...(measurements ? MEASUREMENTS : []), ...(labels ? LABELS : []), ...(scale ? SCALE : [])])
      const svg = annotationsPicture(viewportId, { tools, features: measurements, covers, textPx })
      return svg && ((context) => drawSvg(context, svg))
    },
  })
}

/** Whether arrows or words lie on the picture that the viewport shows. Pictures without labels leave them out. */
export const hasLabels = (viewportId: string): boolean =>
  annotationsOfViewport(viewportId).some((drawing) => LABELS.includes(drawing.metadata?.toolName ?? '') && isOnPicture(drawing, viewportId))
