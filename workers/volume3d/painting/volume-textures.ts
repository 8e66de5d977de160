/** What the shaders read: the volume, what belongs to it, and the table of its colours. */
import type { Colouring, Scene } from '../messages.ts'
import { distances, type Blocks } from '../voxels/blocks.ts'
import type { LesionMarks } from '../voxels/lesion-bodies.ts'
import { colourTable, seenFrom } from './colour-table.ts'
import { createTextureStore, type Dimensions } from './texture-store.ts'

export type VolumeTextures = ReturnType<typeof createVolumeTextures>

const ONE_VOXEL: Dimensions = [1, 1, 1]

export function createVolumeTextures(gl: WebGL2RenderingContext, size: Dimensions) {
  gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1)
  const { create, createSolid, writeLayer, writeColours } = createTextureStore(gl)
  createSolid('voxels', gl.R16F, size)
  createSolid('removed', gl.R8, ONE_VOXEL)
  createSolid('lesions', gl.RG8, ONE_VOXEL)
  create('colouring', gl.TEXTURE_2D, gl.LINEAR)
  create('lesionColours', gl.TEXTURE_2D, gl.NEAREST)

  let blocks: Blocks | undefined
  /** The colouring that was written last, as text: each scene comes with a copy, which is never the same object. */
  let written: string | undefined
  let writtenSeenFrom: number | undefined
  let colouringRange: readonly [from: number, to: number] = [0, 1]

  /** The shader passes over blocks in which nothing is seen, and that depends on the colouring. */
  let away: Uint8Array = new Uint8Array()
  /** 1 for blocks that it passes over in any case. */
  let hidden: Uint8Array | undefined
  const writeBlocks = ({ size: blockCounts, highest }: Blocks) => {
    const both = new Float32Array(away.length * 2)
    for (let at = 0; at < away.length; at++) {
      const isHidden = hidden?.[at] === 1
      both[at * 2] = isHidden ? -Infinity : highest[at]!
      both[at * 2 + 1] = isHidden ? Math.max(1, away[at]!) : away[at]!
    }
    create('blocks', gl.TEXTURE_3D, gl.NEAREST)
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RG32F, ...blockCounts, 0, gl.RG, gl.FLOAT, both)
  }

  return {
    writeSlice: (index: number, halfFloats: Uint16Array) => writeLayer('voxels', index, size, gl.RED, gl.HALF_FLOAT, halfFloats),
    /** They reach the graphics with the next colouring. */
    setBlocks(next: Blocks) {
      blocks = next
      hidden = undefined
      written = undefined
      writtenSeenFrom = undefined
    },
    highest: () => blocks?.highest.reduce((most, each) => Math.max(most, each)) ?? -Infinity,
    /** Shows nothing of the blocks that are marked with 1, until there are new ones. */
    hideBlocks(marked: Uint8Array) {
      hidden = marked
      if (blocks) writeBlocks(blocks)
    },
    writeCoarse(layers: readonly Float32Array[], coarseSize: Dimensions) {
      createSolid('coarse', gl.R16F, coarseSize)
      for (const [index, layer] of layers.entries()) writeLayer('coarse', index, coarseSize, gl.RED, gl.FLOAT, layer)
    },
    writeLesions(marks: LesionMarks | undefined) {
      createSolid('lesions', gl.RG8, marks?.size ?? ONE_VOXEL)
      if (!marks) return
      const layer = marks.size[0] * marks.size[1] * 2
      for (let index = 0; index < marks.size[2]; index++) {
        writeLayer('lesions', index, marks.size, gl.RG, gl.UNSIGNED_BYTE, marks.coverageAndNumber.subarray(index * layer, (index + 1) * layer))
      }
    },
    writeLesionColours: (colours: Scene['lesionColours']) =>
      writeColours('lesionColours', Uint8Array.from(colours.flatMap((colour) => (colour ? [...colour, 255] : [0, 0, 0, 0])))),
    /** Brings to the graphics card which voxels were cut away. If none were, `removed` is left out. */
    writeRemoved(removed?: Uint8Array) {
      createSolid('removed', gl.R8, removed ? size : ONE_VOXEL)
      if (!removed) return
      const plane = size[0] * size[1]
      for (let index = 0; index < size[2]; index++) {
        const layer = removed.subarray(index * plane, (index + 1) * plane).map((each) => each * 255)
        writeLayer('removed', index, size, gl.RED, gl.UNSIGNED_BYTE, layer)
      }
    },
    /** Answers the values at both ends of the table of colours. */
    writeColouring(colouring: Colouring): readonly [from: number, to: number] {
      const text = JSON.stringify(colouring)
      if (text === written || !blocks) return colouringRange
      written = text
      const { from, to, rgba } = colourTable(colouring)
      writeColours('colouring', rgba)
      colouringRange = [from, to]
      const value = seenFrom(colouring)
      if (value !== writtenSeenFrom) {
        away = distances(blocks, value)
        writeBlocks(blocks)
      }
      writtenSeenFrom = value
      return colouringRange
    },
    /** Room for the picture that the passes are gathered in. */
    createGathered(width: number, height: number, format: number): WebGLTexture {
      const texture = create('gathered', gl.TEXTURE_2D, gl.LINEAR)
      gl.texStorage2D(gl.TEXTURE_2D, 1, format, width, height)
      return texture
    },
  }
}
