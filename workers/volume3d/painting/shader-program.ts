import { attachShaders } from '../../attach-shaders.ts'
import { FULL_SCREEN } from './shaders.ts'
import { TEXTURES } from './texture-store.ts'

export type ShaderProgram = {
  activate(): void
  /** Where a uniform's value is written to. */
  uniform(name: string): WebGLUniformLocation | null
}

/** A program for the graphics card that computes each pixel of the picture with the given shader. */
export function createShaderProgram(gl: WebGL2RenderingContext, pixelShader: string): ShaderProgram {
  const program = attachShaders(gl, FULL_SCREEN, pixelShader)
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
    throw new Error(`The graphics card refuses the drawing program: ${gl.getAttachedShaders(program)?.map((shader) => gl.getShaderInfoLog(shader)).join()}`)
  }
  const locations = new Map<string, WebGLUniformLocation | null>()
  const uniform = (name: string) => {
    if (!locations.has(name)) locations.set(name, gl.getUniformLocation(program, name))
    return locations.get(name)!
  }
  const activate = () => gl.useProgram(program)
  activate()
  for (const [unit, name] of TEXTURES.entries()) gl.uniform1i(uniform(name), unit)
  return { activate, uniform }
}
