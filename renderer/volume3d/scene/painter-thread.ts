/** Starts the thread that draws the volume. The thread gets a copy of the voxels, since it smooths and cuts them. */
import type { SeriesVolume } from '../../imaging/index.ts'
import type { FromPainter, ToPainter } from '../../../workers/volume3d/messages.ts'

type PainterListener = { readonly [Type in FromPainter['type']]: (message: Extract<FromPainter, { type: Type }>) => void }

export type Painter = { tell(message: ToPainter): void; end(): void }

type Content = Pick<SeriesVolume, 'grid' | 'slices'> & { readonly isMr: boolean; readonly isAngio: boolean }

/** After copying this many slices, the page answers its user before it goes on. */
const SLICES_AT_A_STRETCH = 8

export function startPainter({ grid, slices, isMr, isAngio }: Content, listener: PainterListener): Painter {
  const worker = new Worker(new URL('../../../workers/volume3d/run/volume3d-worker.ts', import.meta.url), { type: 'module' })
  let hasEnded = false
  const tell = (message: ToPainter, transfer: Transferable[] = []) => worker.postMessage(message, transfer)
  worker.onmessage = ({ data }: MessageEvent<FromPainter>) => {
    if (!hasEnded) (listener[data.type] as (message: FromPainter) => void)(data)
  }
  worker.onerror = (event) => {
    event.preventDefault()
    if (!hasEnded) listener.failed({ type: 'failed', error: event.message })
  }
  const send = async () => {
    tell({ type: 'begin', grid, isMr, isAngio })
    for (const [index, slice] of slices.entries()) {
      if (index % SLICES_AT_A_STRETCH === 0) await new Promise((resolve) => setTimeout(resolve))
      if (hasEnded) return
      const voxels = slice.slice()
      tell({ type: 'slice', voxels }, [voxels.buffer])
    }
  }
  void send()
  return {
    tell,
    end() {
      hasEnded = true
      worker.terminate()
    },
  }
}
