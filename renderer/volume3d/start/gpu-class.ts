/** What draws on this machine, judged by the name that it gives itself. */
import type { GpuClass } from '../../analytics/index.ts'

/** The first that fits. */
const CLASSES: readonly (readonly [RegExp, GpuClass])[] = [
  [/swiftshader|microsoft basic render|llvmpipe/, 'software'],
  [/nvidia|geforce|quadro|apple|metal/, 'discrete'],
  [/intel.*\barc\b.*\b[ab]\d/, 'discrete'],
  [/radeon.*\b(rx|pro)\b/, 'discrete'],
  [/intel/, 'integrated'],
  [/radeon\s*(\(tm\)|™)?\s*graphics\b/, 'integrated'],
  [/vega(?!.*\b(rx|pro|56|64)\b)/, 'integrated'],
]

export const gpuClassOf = (renderer: string): GpuClass => CLASSES.find(([name]) => name.test(renderer.toLowerCase()))?.[1] ?? 'unknown'

export function getGpuClass(): GpuClass {
  const context = new OffscreenCanvas(1, 1).getContext('webgl2')
  const names = context?.getExtension('WEBGL_debug_renderer_info')
  const name = context && names ? String(context.getParameter(names.UNMASKED_RENDERER_WEBGL)) : ''
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return gpuClassOf(name)
}
