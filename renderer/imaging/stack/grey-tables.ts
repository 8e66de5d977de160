/**
 * Shows each image with its own curve of greys and from its own end, black or white, also among images of another kind.
 * The toolkit would go on with those of the image before. It knows straight lines but no tables of greys, and moves the
 * ends of the line with the window; a table therefore takes the place of what is between the ends.
 */
import { Enums, type Types } from '@cornerstonejs/core'
import { greyCurveOf, shadeAt, type GreyCurve } from '../headers/grey-curve.ts'
import { headerOfImage } from '../headers/image-header.ts'
import { getStackViewport } from './viewports.ts'

type GreyFunction = {
  getRange(): readonly [lower: number, upper: number]
  buildFunctionFromTable(lower: number, upper: number, size: number, colours: readonly number[]): void
}

/** This many steps are as fine as the toolkit's own curves. */
const STEPS = 1024

const replaced = (originalValue: string, replacementValue: string) => ({ shaderType: 'Fragment', originalValue, replacementValue, replaceAll: false })

const WITHIN_TABLE = {
  OpenGL: {
    ShaderReplacements: [
      replaced(
        'vec2(intensity * cscale0 + cshift0, 0.5)',
        'vec2(intensity * cscale0 + cshift0 > 0.0 ? min(intensity * cscale0 + cshift0, 1.0) : 0.0, 0.5)',
      ),
      // The same correction in the shader for volumes.
      replaced('vec2(scaledScalar, height)).rgb', 'vec2(scaledScalar > 0.0 ? min(scaledScalar, 1.0) : 0.0, height)).rgb'),
    ],
  },
}

type Mapper = { setViewSpecificProperties(properties: typeof WITHIN_TABLE): boolean }

/**
 * Keeps the shader from reading outside the table of greys. It does so where a value is far outside a narrow window,
 * and some graphics cards then answer white. Values that are no numbers take the lowest grey, too.
 */
export function keepWithinGreys(actor: { getMapper(): unknown } | undefined): void {
  const mapper = actor?.getMapper() as Mapper | undefined
  mapper?.setViewSpecificProperties(WITHIN_TABLE)
}

/** Answers red, green and blue for each step from the lower end of the window to the upper one. */
function coloursOf(curve: GreyCurve, steps: number, isInverted: boolean): readonly number[] {
  return Array.from({ length: steps }, (_, step) => {
    const shade = shadeAt(step / (steps - 1), curve)
    return Array<number>(3).fill(isInverted ? 1 - shade : shade)
  }).flat()
}

/** The functions that hold a table at this moment. */
const curved = new WeakSet<GreyFunction>()

/** The viewports that the user has inverted. */
const inverted = new WeakSet<object>()

export const isInvertedByUser = (viewport: object): boolean => inverted.has(viewport)

export function noteInvertedByUser(viewport: object, isInverted: boolean): void {
  if (isInverted) inverted.add(viewport)
  else inverted.delete(viewport)
}

function dress({ detail: { image, viewportId } }: Types.EventTypes.StackNewImageEvent): void {
  const viewport = getStackViewport(viewportId)
  if (!viewport) return
  keepWithinGreys(viewport.getDefaultActor()?.actor)
  const curve = image.color ? 'line' : greyCurveOf(headerOfImage(image.imageId))
  const wanted = curve === 'sigmoid' ? Enums.VOILUTFunctionType.SAMPLED_SIGMOID : Enums.VOILUTFunctionType.LINEAR
  const isInverted = isInvertedByUser(viewport) !== (image.invert === true)
  const now = viewport.getProperties()
  if (now.VOILUTFunction !== wanted) viewport.setProperties({ VOILUTFunction: wanted }, true)
  if (now.invert !== isInverted) viewport.setProperties({ invert: isInverted }, true)

  const greys = viewport['getTransferFunction']() as GreyFunction | undefined
  const isTable = typeof curve === 'object'
  if (!greys || (!isTable && !curved.has(greys))) return
  const steps = isTable ? STEPS : 2
  greys.buildFunctionFromTable(...greys.getRange(), steps, coloursOf(isTable ? curve : 'line', steps, isInverted))
  if (isTable) curved.add(greys)
  else curved.delete(greys)
}

/** Prepares every image that comes on screen before it is drawn. */
export function showGreyTables(): void {
  window.addEventListener(Enums.Events.STACK_NEW_IMAGE, (event) => dress(event as Types.EventTypes.StackNewImageEvent), { capture: true })
}
