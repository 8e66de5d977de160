/** Draws a volume with a graphics context of its own. */
import { along, cross, dot, scaled, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { sharesAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { distances, type Blocks } from './blocks.ts'
import type { LesionMarks } from './lesion-bodies.ts'
import { lookTable, seenFrom, TABLE_LENGTH } from './look-table.ts'
import type { Look, Plane, Scene } from './messages.ts'
import { LOOK_THROUGH, SCREEN, SHOW } from './shaders.ts'

type Size = readonly [number, number, number]

/** What a picture is made with. */
export type Stroke = {
  readonly width: number
  readonly height: number
  /** How many have gone before it; all of them together make the picture. */
  readonly turn: number
  /** In mm, along each line of sight. */
  readonly pace: number
}

const UNITS = ['voxels', 'blocks', 'coarse', 'removed', 'lesions', 'look', 'lesionColours', 'gathered'] as const
type Unit = (typeof UNITS)[number]

function programOf(gl: WebGL2RenderingContext, fragment: string): WebGLProgram {
  const program = gl.createProgram()
  for (const [type, source] of [[gl.VERTEX_SHADER, SCREEN], [gl.FRAGMENT_SHADER, fragment]] as const) {
    const shader = gl.createShader(type)!
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
    throw new Error(`The graphics card refuses the drawing program: ${gl.getAttachedShaders(program)?.map((shader) => gl.getShaderInfoLog(shader)).join()}`)
  }
  return program
}

/** Spread evenly over the whole from the first on. */
function radicalInverse(index: number, base: number): number {
  let [result, part] = [0, 1 / base]
  for (let left = index; left > 0; left = Math.floor(left / base), part /= base) result += (left % base) * part
  return result
}

export type Painter = ReturnType<typeof createPainter>

export function createPainter(canvas: OffscreenCanvas, grid: VolumeGrid) {
  const context = canvas.getContext('webgl2', { alpha: false, antialias: false, depth: false, powerPreference: 'high-performance' })
  if (!context) throw new Error('There is no graphics context')
  const gl = context
  const isFine = gl.getExtension('EXT_color_buffer_float') !== null || gl.getExtension('EXT_color_buffer_half_float') !== null
  const size: Size = [grid.columns, grid.rows, grid.slices]
  const [lookThrough, show] = [programOf(gl, LOOK_THROUGH), programOf(gl, SHOW)]
  const places = new Map<string, WebGLUniformLocation | null>()
  const place = (name: string) => {
    if (!places.has(name)) places.set(name, gl.getUniformLocation(lookThrough, name))
    return places.get(name)!
  }
  for (const program of [lookThrough, show]) {
    gl.useProgram(program)
    for (const [unit, name] of UNITS.entries()) gl.uniform1i(gl.getUniformLocation(program, name), unit)
  }

  const textures = new Map<Unit, WebGLTexture>()
  const bind = (unit: Unit, target: number) => {
    gl.activeTexture(gl.TEXTURE0 + UNITS.indexOf(unit))
    gl.bindTexture(target, textures.get(unit)!)
  }
  const create = (unit: Unit, target: number, filter: number) => {
    gl.deleteTexture(textures.get(unit) ?? null)
    textures.set(unit, gl.createTexture())
    bind(unit, target)
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R]) gl.texParameteri(target, side, gl.CLAMP_TO_EDGE)
    for (const way of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(target, way, filter)
  }
  const createSolid = (unit: Unit, format: number, [columns, rows, slices]: Size) => {
    create(unit, gl.TEXTURE_3D, gl.LINEAR)
    gl.texStorage3D(gl.TEXTURE_3D, 1, format, columns, rows, slices)
  }
  const writeLayer = (unit: Unit, index: number, [columns, rows]: readonly number[], format: number, type: number, data: ArrayBufferView) => {
    bind(unit, gl.TEXTURE_3D)
    gl.texSubImage3D(gl.TEXTURE_3D, 0, 0, 0, index, columns!, rows!, 1, format, type, data)
  }
  gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1)
  createSolid('voxels', gl.R16F, size)
  createSolid('removed', gl.R8, [1, 1, 1])
  createSolid('lesions', gl.RG8, [1, 1, 1])
  create('look', gl.TEXTURE_2D, gl.LINEAR)
  create('lesionColours', gl.TEXTURE_2D, gl.NEAREST)
  create('gathered', gl.TEXTURE_2D, gl.LINEAR)
  const gathered = gl.createFramebuffer()
  gl.bindVertexArray(gl.createVertexArray())
  const fault = gl.getError()
  if (fault !== gl.NO_ERROR && !gl.isContextLost()) throw new Error(`The graphics card has no room for the volume (${fault})`)

  let gatheredSize = ''
  const makeRoom = (width: number, height: number) => {
    if (gatheredSize === `${width}x${height}`) return
    gatheredSize = `${width}x${height}`
    create('gathered', gl.TEXTURE_2D, gl.LINEAR)
    gl.texStorage2D(gl.TEXTURE_2D, 1, isFine ? gl.RGBA16F : gl.RGBA8, width, height)
    gl.bindFramebuffer(gl.FRAMEBUFFER, gathered)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, textures.get('gathered')!, 0)
    canvas.width = width
    canvas.height = height
  }

  const shareOf = (way: Vector3): Vector3 => grid.direction.map((side, axis) => dot(way, side) / grid.spacing[axis]! / size[axis]!) as unknown as Vector3
  const sidesOf = (way: Vector3): Vector3 => grid.direction.map((side) => dot(way, side)) as unknown as Vector3
  /** So that its product with a place in the volume is the height above the plane, in mm. */
  const planeOf = ({ origin, normal }: Plane): readonly number[] => {
    const part = sidesOf(normal).map((each, axis) => each * grid.spacing[axis]! * size[axis]!) as unknown as Vector3
    const at = sharesAt(grid, origin)
    return [...part, -dot(part, at)]
  }

  let blocks: Blocks | undefined
  let shownLook: string | undefined
  let seen: number | undefined
  const writeLook = (look: Look) => {
    // Each scene comes with a copy of it.
    const text = JSON.stringify(look)
    if (text === shownLook || !blocks) return
    shownLook = text
    const { from, to, rgba } = lookTable(look)
    bind('look', gl.TEXTURE_2D)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, TABLE_LENGTH, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, rgba)
    gl.uniform2f(place('lookRange'), from, 1 / Math.max(1e-6, to - from))
    if (seenFrom(look) === seen) return
    seen = seenFrom(look)
    const away = distances(blocks, seen)
    const both = new Float32Array(away.length * 2)
    for (let at = 0; at < away.length; at++) {
      both[at * 2] = blocks.highest[at]!
      both[at * 2 + 1] = away[at]!
    }
    create('blocks', gl.TEXTURE_3D, gl.NEAREST)
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RG32F, ...blocks.size, 0, gl.RG, gl.FLOAT, both)
  }

  /** How the scene is seen, for each stroke of its picture. */
  function look(scene: Scene, { width, height, turn, pace }: Stroke): void {
    const { eye, cutPlane, slices } = scene
    const right = cross(eye.up, eye.normal)
    const halfHeight = eye.height / 2
    const halfWidth = (halfHeight * scene.width) / scene.height
    const vector = (name: string, value: readonly number[]) => gl.uniform3f(place(name), value[0]!, value[1]!, value[2]!)
    vector('size', size)
    vector('spacing', grid.spacing)
    vector('middle', sharesAt(grid, eye.centre))
    vector('right', shareOf(scaled(right, halfWidth)))
    vector('up', shareOf(scaled(eye.up, halfHeight)))
    vector('ahead', shareOf(scaled(eye.normal, -1)))
    vector('toEye', sidesOf(eye.normal))
    const above = along([0, 0, 0], [0.8, eye.normal], [0.5, eye.up], [-0.33, right])
    vector('toLight', sidesOf(unit(above)))
    vector('boxFrom', scene.box[0])
    vector('boxTo', scene.box[1])
    gl.uniform2f(place('shift'), ((radicalInverse(turn, 2) - 0.5) * 2) / width, ((radicalInverse(turn, 3) - 0.5) * 2) / height)
    gl.uniform1f(place('grain'), radicalInverse(turn + 1, 5))
    gl.uniform1f(place('pace'), pace)
    gl.uniform4fv(place('cutPlane'), cutPlane ? planeOf(cutPlane) : [0, 0, 0, 0])
    vector('cutNormal', cutPlane ? sidesOf(cutPlane.normal) : [0, 0, 1])
    gl.uniform1i(place('sliceCount'), slices.length)
    if (slices.length > 0) gl.uniform4fv(place('slices'), slices.flatMap(planeOf))
    gl.uniform2f(place('greys'), ...scene.greys)
    const { ambient, diffuse, specular, specularPower } = scene.look.light ?? { ambient: 0, diffuse: 0, specular: 0, specularPower: 1 }
    gl.uniform4f(place('light'), ambient, diffuse, specular, specularPower)
    gl.uniform4fv(place('steepness'), scene.look.steepness?.flat() ?? [0, 1, 1, 1])
    const areLesionsSeen = marks !== undefined && scene.lesionColours.some((colour) => colour !== null)
    gl.uniform1i(place('areLesionsSeen'), Number(areLesionsSeen))
    if (marks && areLesionsSeen) {
      writeLesionColours(scene.lesionColours)
      vector('lesionsFrom', marks.from.map((at, axis) => at / size[axis]!))
      vector('lesionsSize', marks.size.map((count, axis) => count / size[axis]!))
    }
    gl.uniform1i(place('isMip'), Number(scene.isMip))
    gl.uniform1i(place('isVolumeShown'), Number(scene.isVolumeShown))
    gl.uniform1i(place('isCutFaceGrey'), Number(scene.isCutFaceGrey))
  }

  let marks: LesionMarks | undefined
  const writeLesionColours = (colours: Scene['lesionColours']) => {
    const rgba = Uint8Array.from(colours.flatMap((colour) => (colour ? [...colour, 255] : [0, 0, 0, 0])))
    bind('lesionColours', gl.TEXTURE_2D)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, colours.length, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, rgba)
  }

  const pixel = new Float32Array(4)
  const bytes = new Uint8Array(4)
  return {
    isFine,
    isLost: () => gl.isContextLost(),
    writeSlice: (index: number, halfFloats: Uint16Array) => writeLayer('voxels', index, size, gl.RED, gl.HALF_FLOAT, halfFloats),
    writeBlocks(next: Blocks) {
      blocks = next
      shownLook = undefined
      seen = undefined
    },
    writeCoarse(layers: readonly Float32Array[], coarseSize: Size) {
      createSolid('coarse', gl.R16F, coarseSize)
      for (const [index, layer] of layers.entries()) writeLayer('coarse', index, coarseSize, gl.RED, gl.FLOAT, layer)
    },
    writeLesions(next: LesionMarks | undefined) {
      marks = next
      createSolid('lesions', gl.RG8, next?.size ?? [1, 1, 1])
      if (!next) return
      const layer = next.size[0] * next.size[1] * 2
      for (let index = 0; index < next.size[2]; index++) {
        writeLayer('lesions', index, next.size, gl.RG, gl.UNSIGNED_BYTE, next.coverageAndNumber.subarray(index * layer, (index + 1) * layer))
      }
    },
    /** Without any, nothing is removed. */
    writeRemoved(removed?: Uint8Array) {
      createSolid('removed', gl.R8, removed ? size : [1, 1, 1])
      if (!removed) return
      const plane = size[0] * size[1]
      for (let index = 0; index < size[2]; index++) {
        const layer = removed.subarray(index * plane, (index + 1) * plane).map((each) => each * 255)
        writeLayer('removed', index, size, gl.RED, gl.UNSIGNED_BYTE, layer)
      }
    },
    /** Draws some of the rows, and has done so when it returns. */
    stroke(scene: Scene, stroke: Stroke, firstRow: number, rows: number) {
      gl.useProgram(lookThrough)
      makeRoom(scene.width, scene.height)
      writeLook(scene.look)
      look(scene, stroke)
      gl.bindFramebuffer(gl.FRAMEBUFFER, gathered)
      gl.viewport(0, 0, stroke.width, stroke.height)
      gl.enable(gl.SCISSOR_TEST)
      gl.scissor(0, firstRow, stroke.width, rows)
      gl.enable(gl.BLEND)
      gl.blendColor(0, 0, 0, 1 / (stroke.turn + 1))
      gl.blendFunc(gl.CONSTANT_ALPHA, gl.ONE_MINUS_CONSTANT_ALPHA)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
      if (isFine) gl.readPixels(0, firstRow, 1, 1, gl.RGBA, gl.FLOAT, pixel)
      else gl.readPixels(0, firstRow, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, bytes)
    },
    /** What has been gathered so far. */
    picture(scene: Scene, { width, height }: Stroke): ImageBitmap {
      gl.useProgram(show)
      gl.bindFramebuffer(gl.FRAMEBUFFER, null)
      gl.disable(gl.SCISSOR_TEST)
      gl.disable(gl.BLEND)
      gl.viewport(0, 0, scene.width, scene.height)
      gl.uniform2f(gl.getUniformLocation(show, 'part'), width / scene.width, height / scene.height)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
      return canvas.transferToImageBitmap()
    },
  }
}
