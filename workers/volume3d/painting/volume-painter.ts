/** Draws a volume in a graphics context of its own. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Scene } from '../messages.ts'
import type { LesionMarks } from '../voxels/lesion-bodies.ts'
import { writeSceneUniforms, type Pass } from './scene-uniforms.ts'
import { createShaderProgram } from './shader-program.ts'
import { DRAW_VOLUME, SHOW_GATHERED } from './shaders.ts'
import { dimensionsOf } from './volume-space.ts'
import { createVolumeTextures } from './volume-textures.ts'

export type Painter = ReturnType<typeof createPainter>

export function createPainter(canvas: OffscreenCanvas, grid: VolumeGrid) {
  const gl = canvas.getContext('webgl2', { alpha: false, antialias: false, depth: false, powerPreference: 'high-performance' })
  if (!gl) throw new Error('There is no graphics context')
  /** Without these extensions, passes are gathered in 8 bits for each colour. */
  const isFine = gl.getExtension('EXT_color_buffer_float') !== null || gl.getExtension('EXT_color_buffer_half_float') !== null
  const [drawVolume, showGathered] = [createShaderProgram(gl, DRAW_VOLUME), createShaderProgram(gl, SHOW_GATHERED)]
  const textures = createVolumeTextures(gl, dimensionsOf(grid))
  const gathered = gl.createFramebuffer()
  gl.bindVertexArray(gl.createVertexArray())

  let gatheredSize = ''
  const makeRoom = ({ width, height }: Pick<Scene, 'width' | 'height'>) => {
    if (gatheredSize === `${width}x${height}`) return
    gatheredSize = `${width}x${height}`
    const texture = textures.createGathered(width, height, isFine ? gl.RGBA16F : gl.RGBA8)
    gl.bindFramebuffer(gl.FRAMEBUFFER, gathered)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
    canvas.width = width
    canvas.height = height
  }

  let marks: LesionMarks | undefined
  const [finePixel, pixel] = [new Float32Array(4), new Uint8Array(4)]
  /** Drawing goes on after the call for it has returned. Only reading a pixel waits for it, and so shows how long it takes. */
  const waitForDrawing = (row: number) => {
    if (isFine) gl.readPixels(0, row, 1, 1, gl.RGBA, gl.FLOAT, finePixel)
    else gl.readPixels(0, row, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
  }
  return {
    textures,
    isLost: () => gl.isContextLost(),
    /**
     * Must be called once the volume is written. Only then does Windows make room for it, and only to draw does it finish the program. Whatever
     * fails there would otherwise leave the picture black without a word.
     */
    tryOut() {
      drawVolume.activate()
      makeRoom({ width: 1, height: 1 })
      gl.drawArrays(gl.TRIANGLES, 0, 3)
      const fault = gl.getError()
      if (fault !== gl.NO_ERROR && !gl.isContextLost()) throw new Error(`The graphics card cannot draw the volume (${fault})`)
    },
    setLesions(next: LesionMarks | undefined) {
      marks = next
      textures.writeLesions(next)
    },
    /** Draws some rows of a pass and averages them with the passes before it. */
    drawRows(scene: Scene, pass: Pass, firstRow: number, rows: number) {
      drawVolume.activate()
      makeRoom(scene)
      const colouringRange = textures.writeColouring(scene.colouring)
      const shownMarks = scene.lesionColours.some((colour) => colour !== null) ? marks : undefined
      if (shownMarks) textures.writeLesionColours(scene.lesionColours)
      writeSceneUniforms(gl, drawVolume, { scene, pass, grid, colouringRange, marks: shownMarks })
      gl.bindFramebuffer(gl.FRAMEBUFFER, gathered)
      gl.viewport(0, 0, pass.width, pass.height)
      gl.enable(gl.SCISSOR_TEST)
      gl.scissor(0, firstRow, pass.width, rows)
      gl.enable(gl.BLEND)
      gl.blendColor(0, 0, 0, 1 / (pass.index + 1))
      gl.blendFunc(gl.CONSTANT_ALPHA, gl.ONE_MINUS_CONSTANT_ALPHA)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
      waitForDrawing(firstRow)
    },
    /** The average of the passes so far, as large as the view. */
    picture(scene: Scene, { width, height }: Pass): ImageBitmap {
      showGathered.activate()
      gl.bindFramebuffer(gl.FRAMEBUFFER, null)
      gl.disable(gl.SCISSOR_TEST)
      gl.disable(gl.BLEND)
      gl.viewport(0, 0, scene.width, scene.height)
      gl.uniform2f(showGathered.uniform('part'), width / scene.width, height / scene.height)
      gl.drawArrays(gl.TRIANGLES, 0, 3)
      return canvas.transferToImageBitmap()
    },
  }
}
