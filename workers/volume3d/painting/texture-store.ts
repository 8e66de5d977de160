/** Each texture has the name of the shaders' sampler, and its index is the unit on which it always stays. */
export const TEXTURES = ['voxels', 'blocks', 'coarse', 'removed', 'lesions', 'colouring', 'lesionColours', 'gathered'] as const
type TextureName = (typeof TEXTURES)[number]

export type Dimensions = readonly [columns: number, rows: number, slices: number]

export function createTextureStore(gl: WebGL2RenderingContext) {
  const textures = new Map<TextureName, WebGLTexture>()
  const bind = (name: TextureName, target: number) => {
    gl.activeTexture(gl.TEXTURE0 + TEXTURES.indexOf(name))
    gl.bindTexture(target, textures.get(name)!)
  }
  const create = (name: TextureName, target: number, filter: number): WebGLTexture => {
    gl.deleteTexture(textures.get(name) ?? null)
    const texture = gl.createTexture()
    textures.set(name, texture)
    bind(name, target)
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R]) gl.texParameteri(target, side, gl.CLAMP_TO_EDGE)
    for (const way of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(target, way, filter)
    return texture
  }
  return {
    create,
    createSolid(name: TextureName, format: number, [columns, rows, slices]: Dimensions) {
      create(name, gl.TEXTURE_3D, gl.LINEAR)
      gl.texStorage3D(gl.TEXTURE_3D, 1, format, columns, rows, slices)
    },
    writeLayer(name: TextureName, index: number, [columns, rows]: Dimensions, format: number, type: number, data: ArrayBufferView) {
      bind(name, gl.TEXTURE_3D)
      gl.texSubImage3D(gl.TEXTURE_3D, 0, 0, 0, index, columns, rows, 1, format, type, data)
    },
    /** A single row of colours. */
    writeColours(name: TextureName, rgba: Uint8Array) {
      bind(name, gl.TEXTURE_2D)
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, rgba.length / 4, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, rgba)
    },
  }
}
