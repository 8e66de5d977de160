/** Draws surfaces with a WebGL context of its own. */
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { attachShaders } from '../../../workers/attach-shaders.ts'
import type { Surface } from '../../../workers/lesions/body/surface.ts'
import type { Projection } from './projection.ts'

/**
 * `opacity` below 1 makes `drawShape` draw the surface in two passes.
 */
type Shape = { readonly surface: Surface; readonly color: Vector3; readonly opacity: number }

export type Scene = {
  readonly shapes: readonly Shape[]
  /** The corners of the slice on screen, in their order around it. */
  readonly plane: readonly Vector3[] | undefined
  readonly middle: Vector3
  /** The distance from the middle to the edge of the picture, in mm. */
  readonly reach: number
}

/**
 * Divides by `reach`, so that a point that far from the middle lands on the edge of the picture.
 * Depth is negated because a larger `seen.z` is nearer to the viewer, while WebGL keeps the
 * smaller depth. The division by 4 leaves room for points up to four times `reach` in front of or
 * behind the middle, which would otherwise be cut off.
 */
const POINTS = `#version 300 es
in vec3 point;
in vec3 normal;
uniform mat3 projection;
uniform vec3 middle;
uniform float reach;
out vec3 facing;
// A transparent surface is drawn twice, and on a Mac its depth might otherwise differ from one time to the other.
invariant gl_Position;
void main() {
  vec3 seen = projection * (point - middle) / reach;
  facing = projection * normal;
  gl_Position = vec4(seen.xy, -seen.z / 4.0, 1);
}`

/**
 * The light is fixed to the view, not to the lesion, so the shading changes as the lesion turns.
 * With `isLit` off, the plain colour is used, as the plane has no normals.
 */
const LIGHT = `#version 300 es
precision highp float;
in vec3 facing;
uniform vec4 color;
uniform bool isLit;
out vec4 result;
void main() {
  vec3 normal = normalize(facing);
  vec3 light = normalize(vec3(-0.35, 0.5, 1));
  float shine = pow(max(0.0, dot(normal, normalize(light + vec3(0, 0, 1)))), 20.0);
  vec3 lit = color.rgb * (0.25 + 0.85 * max(0.0, dot(normal, light))) + 0.35 * shine;
  result = vec4(isLit ? lit : color.rgb, color.a);
}`

const BACKGROUND = [0.043, 0.071, 0.125, 1] as const
const PLANE = [0.7, 0.75, 0.85, 0.22] as const

/**
 * Locations bound by name take effect only when the program is linked, so they are set before.
 * They must match the indices that `meshOf` and `drawPlane` pass to `fill`.
 */
function programOf(gl: WebGL2RenderingContext): WebGLProgram {
  const program = attachShaders(gl, POINTS, LIGHT)
  gl.bindAttribLocation(program, 0, 'point')
  gl.bindAttribLocation(program, 1, 'normal')
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error('The graphics card refuses the drawing program')
  return program
}

/**
 * `count` is the number of indices, three for each triangle.
 */
type Mesh = { readonly array: WebGLVertexArrayObject; readonly count: number }

export type Painter = ReturnType<typeof createPainter>

export function createPainter(canvas: HTMLCanvasElement, onLost: () => void) {
  const context = canvas.getContext('webgl2', { alpha: false })
  if (!context) throw new Error('There is no graphics context')
  const gl = context
  const program = programOf(gl)
  const locationOf = (name: string) => gl.getUniformLocation(program, name)
  const uniforms = { projection: locationOf('projection'), middle: locationOf('middle'), reach: locationOf('reach'), color: locationOf('color'), isLit: locationOf('isLit') }
  // Keyed by the surface object itself: a surface is uploaded once, so changed points only show if
  // they come in a new object.
  const meshes = new Map<Surface, Mesh>()
  const lost = (event: Event) => {
    event.preventDefault()
    onLost()
  }
  canvas.addEventListener('webglcontextlost', lost)

  // The vertex array must be bound before, since it records the attribute set here. Without a
  // given buffer, each call makes a new one.
  const fill = (index: number, points: Float32Array<ArrayBuffer>, buffer = gl.createBuffer()) => {
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer)
    gl.bufferData(gl.ARRAY_BUFFER, points, gl.STATIC_DRAW)
    gl.enableVertexAttribArray(index)
    gl.vertexAttribPointer(index, 3, gl.FLOAT, false, 0, 0)
  }
  const meshOf = ({ points, normals, triangles }: Surface): Mesh => {
    const array = gl.createVertexArray()
    gl.bindVertexArray(array)
    fill(0, points)
    fill(1, normals)
    // The vertex array also remembers the index buffer, so `drawShape` only has to bind the array.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, gl.createBuffer())
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, triangles, gl.STATIC_DRAW)
    return { array, count: triangles.length }
  }
  const drawShape = ({ surface, color, opacity }: Shape) => {
    const mesh = meshes.get(surface) ?? meshOf(surface)
    meshes.set(surface, mesh)
    gl.bindVertexArray(mesh.array)
    gl.uniform4f(uniforms.color, ...color, opacity)
    const draw = () => gl.drawElements(gl.TRIANGLES, mesh.count, gl.UNSIGNED_INT, 0)
    if (opacity < 1) {
      // The first pass only fills the depth buffer. So of a transparent surface only the front is drawn, not its back
      // behind it.
      gl.colorMask(false, false, false, false)
      draw()
      // The mask would otherwise stay off for everything that follows, including the next clear.
      gl.colorMask(true, true, true, true)
    }
    draw()
  }
  // The plane keeps one buffer, which is filled again at each drawing because its corners may
  // change.
  const plane = { array: gl.createVertexArray(), points: gl.createBuffer() }
  // A fan joins the corners in the given order, so they must go around the outline.
  const drawPlane = (corners: readonly Vector3[]) => {
    gl.bindVertexArray(plane.array)
    fill(0, Float32Array.from(corners.flat()), plane.points)
    gl.uniform4f(uniforms.color, ...PLANE)
    gl.uniform1i(uniforms.isLit, 0)
    gl.drawArrays(gl.TRIANGLE_FAN, 0, corners.length)
  }

  return {
    draw({ shapes, plane: corners, middle, reach }: Scene, projection: Projection): void {
      gl.viewport(0, 0, canvas.width, canvas.height)
      gl.clearColor(...BACKGROUND)
      gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT)
      gl.enable(gl.DEPTH_TEST)
      // The second pass of a transparent surface meets its own depth again. With the default,
      // `LESS`, it would fail everywhere and the surface would be invisible.
      gl.depthFunc(gl.LEQUAL)
      gl.enable(gl.BLEND)
      gl.blendFunc(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA)
      gl.useProgram(program)
      // The three axes become the columns of the matrix, so the shader computes the same sum as
      // `seenAt`.
      gl.uniformMatrix3fv(uniforms.projection, false, projection.flat())
      gl.uniform3f(uniforms.middle, ...middle)
      gl.uniform1f(uniforms.reach, reach)
      // Needed at each drawing, since `drawPlane` leaves it off.
      gl.uniform1i(uniforms.isLit, 1)
      // Opaque shapes come first so that transparent ones blend over them. The copy leaves the
      // array of the scene in its order, which matches the views.
      for (const shape of shapes.toSorted((a, b) => b.opacity - a.opacity)) drawShape(shape)
      if (corners) drawPlane(corners)
    },
    end(): void {
      // Goes before the release, which would otherwise be reported through `onLost` as a failure.
      canvas.removeEventListener('webglcontextlost', lost)
      // Without this, the memory of the WebGL context would stay in use until the next garbage collection.
      gl.getExtension('WEBGL_lose_context')?.loseContext()
    },
  }
}
