import { along, cross, scaled, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { sharesAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Scene } from '../messages.ts'
import type { LesionMarks } from '../voxels/lesion-bodies.ts'
import type { ShaderProgram } from './shader-program.ts'
import { alongSides, dimensionsOf, planeInShares, wayInShares } from './volume-space.ts'

/** A picture is the average of several passes, each of which sees the volume a little differently. */
export type Pass = {
  readonly width: number
  readonly height: number
  /** The number of passes before this one. */
  readonly index: number
  /** The distance between two samples on a line of sight. */
  readonly stepMm: number
}

/** Numbers between 0 and 1 that are spread evenly, however many of them are taken (the van der Corput sequence). */
function spreadNumber(index: number, base: number): number {
  let [result, part] = [0, 1 / base]
  for (let left = index; left > 0; left = Math.floor(left / base), part /= base) result += (left % base) * part
  return result
}

const NO_LIGHT = { ambient: 0, diffuse: 0, specular: 0, specularPower: 1 }

/** What the shader is told before each pass. */
type PassInput = {
  readonly scene: Scene
  readonly pass: Pass
  readonly grid: VolumeGrid
  /** The values at both ends of the table of colours. */
  readonly colouringRange: readonly [from: number, to: number]
  /** The voxels that belong to lesions. It is undefined while no lesion is shown. */
  readonly marks: LesionMarks | undefined
}

export function writeSceneUniforms(gl: WebGL2RenderingContext, { uniform }: ShaderProgram, { scene, pass, grid, colouringRange, marks }: PassInput): void {
  const { eye, cutPlane, slices, colouring } = scene
  const vector = (name: string, [x, y, z]: Vector3) => gl.uniform3f(uniform(name), x, y, z)
  const flag = (name: string, isSet: boolean) => gl.uniform1i(uniform(name), Number(isSet))

  const size = dimensionsOf(grid)
  vector('size', size)
  vector('spacing', grid.spacing)

  const right = cross(eye.up, eye.normal)
  const halfHeight = eye.height / 2
  vector('middle', sharesAt(grid, eye.centre))
  vector('right', wayInShares(grid, scaled(right, (halfHeight * scene.width) / scene.height)))
  vector('up', wayInShares(grid, scaled(eye.up, halfHeight)))
  vector('ahead', wayInShares(grid, scaled(eye.normal, -1)))
  vector('toEye', alongSides(grid, eye.normal))
  const light = along([0, 0, 0], [0.8, eye.normal], [0.5, eye.up], [-0.33, right])
  vector('toLight', alongSides(grid, unit(light)))

  gl.uniform2f(uniform('shift'), ((spreadNumber(pass.index, 2) - 0.5) * 2) / pass.width, ((spreadNumber(pass.index, 3) - 0.5) * 2) / pass.height)
  gl.uniform1f(uniform('firstStep'), spreadNumber(pass.index + 1, 5))
  gl.uniform1f(uniform('stepMm'), pass.stepMm)

  vector('boxFrom', scene.box[0])
  vector('boxTo', scene.box[1])
  gl.uniform4fv(uniform('cutPlane'), cutPlane ? planeInShares(grid, cutPlane) : [0, 0, 0, 0])
  vector('cutNormal', cutPlane ? alongSides(grid, cutPlane.normal) : [0, 0, 1])
  gl.uniform1i(uniform('sliceCount'), slices.length)
  if (slices.length > 0) gl.uniform4fv(uniform('slices'), slices.flatMap((plane) => planeInShares(grid, plane)))

  const [from, to] = colouringRange
  gl.uniform2f(uniform('colouringRange'), from, 1 / Math.max(1e-6, to - from))
  gl.uniform2f(uniform('greys'), ...scene.greys)
  const { ambient, diffuse, specular, specularPower } = colouring.light ?? NO_LIGHT
  gl.uniform4f(uniform('light'), ambient, diffuse, specular, specularPower)
  gl.uniform4fv(uniform('steepness'), colouring.steepness?.flat() ?? [0, 1, 1, 1])

  flag('areLesionsSeen', marks !== undefined)
  if (marks) {
    const share = (voxels: Vector3) => voxels.map((count, axis) => count / size[axis]!) as unknown as Vector3
    vector('lesionsFrom', share(marks.from))
    vector('lesionsSize', share(marks.size))
  }
  flag('isMip', scene.isMip)
  flag('isVolumeShown', scene.isVolumeShown)
  flag('isCutFaceGrey', scene.isCutFaceGrey)
}
