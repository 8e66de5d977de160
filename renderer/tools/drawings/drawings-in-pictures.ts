import { addPictureLayer, annotationsPicture, drawSvg } from '../../imaging/index.ts'
import { toolOf, TOOLS, type ToolId } from '../records/tools.ts'

const toolkitNames = (...sections: readonly string[]) =>
  (Object.keys(TOOLS) as ToolId[]).map(toolOf).filter(({ section }) => sections.includes(section ?? '')).map(({ toolkit }) => toolkit)

const MEASUREMENTS = toolkitNames('measure', 'shapes', 'draw')
const LABELS = toolkitNames('annotate')

/** Makes exported pictures of this viewport show its drawings. Answers the function that ends it. */
export function putDrawingsIntoPictures(viewportId: string): () => void {
  return addPictureLayer(viewportId, {
    above: 'image',
    take({ measurements, labels, scale, covers }) {
      const svg = annotationsPicture(viewportId, { tools: [...(measurements ? MEASUREMENTS : []), ...(labels ? LABELS : [])], scale, covers })
      return svg && ((context) => drawSvg(context, svg))
    },
  })
}
