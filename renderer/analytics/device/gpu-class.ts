/**
 * Derives the maker and the class of the graphics processor from the text that its driver gives. The text itself is
 * never sent.
 */

export function classifyGpuVendor(renderer: string | undefined) {
  const text = renderer?.toLowerCase() ?? ''
  if (/nvidia|geforce|quadro/.test(text)) return 'nvidia'
  if (/amd|radeon|ati /.test(text)) return 'amd'
  if (text.includes('intel')) return 'intel'
  if (/apple|metal/.test(text)) return 'apple'
  return text.trim() ? 'other' : 'unknown'
}

export function classifyGpuClass(renderer: string | undefined) {
  const text = renderer?.toLowerCase() ?? ''
  if (/swiftshader|microsoft basic render|llvmpipe/.test(text)) return 'software'
  if (/nvidia|geforce|quadro|apple|metal/.test(text)) return 'discrete'
  if (text.includes('intel') && /\barc(?:\(tm\))?\s+[ab]\d{3}/.test(text)) return 'discrete'
  if (/\bradeon\b/.test(text) && /\b(?:rx|pro)\b/.test(text)) return 'discrete'
  if (text.includes('intel') || /\bradeon(?:\(tm\))?\s+graphics\b/.test(text)) return 'integrated'
  if (/\bvega\b/.test(text) && !/\b(?:rx|pro)\b|\bvega\s+(?:56|64)\b/.test(text)) return 'integrated'
  return 'unknown'
}

let probed: { readonly hasWebgl2: boolean; readonly renderer: string | undefined } | undefined

/** The answer is kept for the page, since making a graphics context is slow. */
export function probeGpu() {
  return (probed ??= readGpu())
}

function readGpu() {
  const canvas = document.createElement('canvas')
  const webgl2 = canvas.getContext('webgl2')
  const context = webgl2 ?? canvas.getContext('webgl')
  const names = context?.getExtension('WEBGL_debug_renderer_info')
  const renderer: unknown = names && context?.getParameter(names.UNMASKED_RENDERER_WEBGL)
  // The context must be given back: browsers take the oldest one away once there are too many, and that would be the
  // context of an image.
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return { hasWebgl2: webgl2 !== null, renderer: typeof renderer === 'string' ? renderer : undefined }
}

/** Tells whether this computer is up to heavy rendering. */
export const getGpuClass = () => classifyGpuClass(probeGpu().renderer)
