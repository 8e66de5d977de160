/**
 * The voxels of a volume on the graphics card. The toolkit would send them all with the first picture, and the page
 * would not respond for a third of a second. Here they are sent slice by slice, and then the picture is drawn once
 * more.
 *
 * The toolkit also keeps the texture on the card after the volume has ended, and shows plain grey when a second
 * rendering engine draws the same volume.
 */
import { BaseVolumeViewport, cache, getRenderingEngines, type ImageVolume, type Types } from '@cornerstonejs/core'

/** The toolkit's published type lacks what its texture does slice by slice. */
type ToolkitTexture = ImageVolume['vtkOpenGLTexture'] & { getUpdatedFrames(): (true | null)[]; update3DFromRaw(): void }

type RenderWindow = { isDeleted(): boolean; get3DContext(): WebGL2RenderingContext }

type VoxelTexture = ToolkitTexture & {
  /** Draws, and settles once all voxels are on the card, or once nobody will draw them any more. */
  untilFilled(): Promise<void>
}

export const textureOf = (volume: Types.IImageVolume) => volume.vtkOpenGLTexture as VoxelTexture

function drawViewsOf(volumeId: string): void {
  for (const viewport of getRenderingEngines()?.flatMap((engine) => engine.getViewports()) ?? []) {
    if (viewport instanceof BaseVolumeViewport && viewport.hasVolumeId(volumeId)) viewport.render()
  }
}

/** After this many slices the program waits until the card is idle. Sending more would block the page. */
const SLICES_AT_A_STRETCH = 6

async function untilIdle(context: WebGL2RenderingContext): Promise<void> {
  const fence = context.fenceSync(context.SYNC_GPU_COMMANDS_COMPLETE, 0)
  context.flush()
  const isBusy = () => fence !== null && !context.isContextLost() && context.getSyncParameter(fence, context.SYNC_STATUS) !== context.SIGNALED
  do await new Promise((resolve) => setTimeout(resolve))
  while (isBusy())
  context.deleteSync(fence)
}

/** Replaces the texture that the toolkit has made for the volume. */
export function fillBitByBit(volume: ImageVolume): void {
  const toolkit = volume.vtkOpenGLTexture as ToolkitTexture
  const waiting = new Set<number>()
  let drawnOn: RenderWindow | null = null
  let isSending = false
  let listeners: (() => void)[] = []

  const isDrawn = () => drawnOn !== null && !drawnOn.isDeleted()
  const tell = () => {
    for (const listener of listeners.splice(0)) listener()
  }
  const send = async () => {
    if (isSending) return
    isSending = true
    // The card makes room for the voxels while it draws the picture that asked for them. They are sent once it is idle.
    do {
      await untilIdle(drawnOn!.get3DContext())
      if (!isDrawn()) break
      // A slice whose image is missing is reported again once it has arrived.
      for (const slice of waiting) if (!cache.getImage(volume.imageIds[slice]!)) waiting.delete(slice)
      for (const slice of [...waiting].slice(0, SLICES_AT_A_STRETCH)) {
        waiting.delete(slice)
        toolkit.setUpdatedFrame(slice)
        toolkit.update3DFromRaw()
      }
    } while (waiting.size > 0)
    isSending = false
    if (waiting.size > 0 || !isDrawn()) return
    drawViewsOf(volume.volumeId)
    tell()
  }
  const takeOff = () => {
    // When its engine has ended, the texture is gone already, and the toolkit must not reach for the graphics any more.
    if (drawnOn?.isDeleted()) toolkit.setOpenGLRenderWindow(null)
    toolkit.destroyTexture()
    // The browser passes this on with the next picture, and there may be none: a smaller volume would find no memory.
    if (isDrawn()) drawnOn!.get3DContext().flush()
    waiting.clear()
  }
  const texture: VoxelTexture = {
    ...toolkit,
    update3DFromRaw() {
      const flags = toolkit.getUpdatedFrames()
      for (const [slice, isNew] of flags.entries()) if (isNew) waiting.add(slice)
      flags.fill(null)
      toolkit.update3DFromRaw()
      if (waiting.size > 0) void send()
    },
    setUpdatedFrame(slice) {
      waiting.add(slice)
      if (isDrawn()) void send()
    },
    destroyTexture() {
      takeOff()
      tell()
    },
    setOpenGLRenderWindow(window) {
      // Another engine has another graphics context, in which there is no texture yet.
      if (drawnOn && drawnOn !== window) {
        takeOff()
        for (const slice of volume.imageIds.keys()) waiting.add(slice)
      }
      drawnOn = window
      toolkit.setOpenGLRenderWindow(window)
    },
    untilFilled: () =>
      new Promise((resolve) => {
        if (isDrawn() && waiting.size === 0 && !isSending) return resolve()
        listeners.push(resolve)
        drawViewsOf(volume.volumeId)
      }),
  }
  volume.vtkOpenGLTexture = texture
}
