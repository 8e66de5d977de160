/** Starts the thread that draws the volume. */
import { typeOfVoxels, type Voxels } from '#shared/images/voxel-type.ts'
import { newVoxels, type SeriesVolume } from '../../imaging/index.ts'
import type { FromPainter, ToPainter } from '../../../workers/volume3d/messages.ts'

type PainterListener = { readonly [Type in FromPainter['type']]: (message: Extract<FromPainter, { type: Type }>) => void }

export type Painter = { tell(message: ToPainter): void; end(): void }

type Content = Pick<SeriesVolume, 'grid' | 'slices' | 'voxels' | 'isInverted'> & { readonly isMr: boolean; readonly isAngio: boolean }

/** After copying this many slices, the page answers its user before it goes on. */
const SLICES_AT_A_STRETCH = 8

/** For voxels that other views show as well: the thread changes its own. */
async function copyOf(slices: readonly Voxels[], goesOn: () => boolean): Promise<Voxels | undefined> {
  const [first] = slices as [Voxels]
  const isAlike = slices.every(({ constructor }) => constructor === first.constructor)
  const voxels = newVoxels(isAlike ? typeOfVoxels(first) : 'Float32Array', slices.length * first.length)
  for (const [index, slice] of slices.entries()) {
    if (index % SLICES_AT_A_STRETCH === 0) await new Promise((resolve) => setTimeout(resolve))
    if (!goesOn()) return undefined
    voxels.set(slice, index * first.length)
  }
  return voxels
}

export function startPainter({ grid, slices, voxels: own, isInverted, isMr, isAngio }: Content, listener: PainterListener): Painter {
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
    const voxels = await (own ?? copyOf(slices, () => !hasEnded))
    if (voxels && !hasEnded) tell({ type: 'begin', grid, voxels, isInverted, isMr, isAngio }, [voxels.buffer])
  }
  send().catch((error: unknown) => listener.failed({ type: 'failed', error }))
  return {
    tell,
    end() {
      hasEnded = true
      worker.terminate()
    },
  }
}
