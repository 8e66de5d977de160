/** Makes a program for the graphics card of two shaders: one places the corners of what is drawn, the other colours its pixels. */
export function attachShaders(gl: WebGL2RenderingContext, cornerShader: string, pixelShader: string): WebGLProgram {
  const program = gl.createProgram()
  for (const [type, source] of [[gl.VERTEX_SHADER, cornerShader], [gl.FRAGMENT_SHADER, pixelShader]] as const) {
    const shader = gl.createShader(type)!
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  return program
}
