/** The graphics processor's maker and class, from the text that the graphics driver gives. The text itself stays here. */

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

/** Once per page: a context is dear. */
export function probeGpu() {
  return (probed ??= readGpu())
}

function readGpu() {
  const canvas = document.createElement('canvas')
  const webgl2 = canvas.getContext('webgl2')
  const context = webgl2 ?? canvas.getContext('webgl')
  const names = context?.getExtension('WEBGL_debug_renderer_info')
  const renderer: unknown = names && context?.getParameter(names.UNMASKED_RENDERER_WEBGL)
  // Browsers take the oldest context away once there are too many, which would be that of an image.
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return { hasWebgl2: webgl2 !== null, renderer: typeof renderer === 'string' ? renderer : undefined }
}

/** Whether heavy rendering is for this computer. */
export const getGpuClass = () => classifyGpuClass(probeGpu().renderer)
