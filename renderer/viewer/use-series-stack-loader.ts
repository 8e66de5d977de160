import type { InstanceRecord } from '#shared/instance-record.ts'
import type { SeriesStackLoader } from './series-loader.ts'
import type { StackViewportCallbacks } from './stack-viewport-props.ts'

export type SeriesStackLoaderInput = {
  readonly slot: number
  readonly viewportId: string
  readonly seriesInstanceUID: string
  /** The canvas host, as state, so that loading starts once it exists. */
  readonly element: HTMLDivElement | null
  readonly instances: readonly InstanceRecord[]
  readonly opticalExclusive: boolean
  readonly inverted: boolean
  /** 1-based slice to start on. */
  readonly initialSliceIndex?: number
  readonly callbacks: StackViewportCallbacks
  /** Before each load: a reformatted plane or its making ends here. */
  readonly onLoadStart?: () => void
  /** After the first image of each load is on screen and the tools are attached. */
  readonly onLoaded?: () => void
}

/** One per mounted cell; the same object for the cell's whole life. */
export function useSeriesStackLoader(_input: SeriesStackLoaderInput): SeriesStackLoader {
  throw new Error('not built yet')
}
