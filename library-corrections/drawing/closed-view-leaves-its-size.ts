import type { Correction } from '../correction.ts'

/**
 * All views are drawn on one canvas, as large as the largest of them. Once that one is closed, the toolkit notes the size of the next, but
 * leaves the canvas as it is. The others then showed a part of their picture, enlarged, while lines and measurements stood as before.
 */
export const closedViewLeavesItsSize: Correction = {
  '@cornerstonejs/core/dist/esm/RenderingEngine/ContextPoolRenderingEngine.js': [['        if (!maxSizeChanged) {\n            return;\n        }\n', '']],
}
