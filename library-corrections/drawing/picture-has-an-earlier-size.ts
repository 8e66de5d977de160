import type { Correction } from '../correction.ts'

/**
 * The toolkit fits no view into its new size while another picture is due, as when a clip plays beside it. It also tells by the last picture
 * whether a view has changed its size. One that is back in its old size, but was hidden or not drawn meanwhile, would then be drawn for the
 * other one. Either way 40 mm measured 31 mm.
 */
export const pictureHasAnEarlierSize: Correction = {
  '@cornerstonejs/core/dist/esm/RenderingEngine/ContextPoolRenderingEngine.js': [
    ['        if (this._animationFrameSet) {\n            return;\n        }\n', ''],
    ['renderedWidth = canvas.width', 'renderedWidth = vp.sWidth'],
    ['renderedHeight = canvas.height', 'renderedHeight = vp.sHeight'],
  ],
}
