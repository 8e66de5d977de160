import { useEffect, useState } from 'react'
import {
  createSeriesStackLoader, type SeriesLoaderCell, type SeriesLoaderSource, type SeriesStackLoader,
} from './series-loader.ts'

type SeriesStackLoaderInput = SeriesLoaderCell &
  SeriesLoaderSource & {
    /** The canvas host, as state, so that loading starts once it exists. */
    readonly element: HTMLDivElement | null
  }

/** One per mounted cell; the same object for the cell's whole life, whose slot and series never change. */
export function useSeriesStackLoader(input: SeriesStackLoaderInput): SeriesStackLoader {
  const [loader] = useState(() => createSeriesStackLoader(input, input))
  const { element } = input
  useEffect(() => loader.take(input))
  useEffect(() => (element ? loader.mount(element) : undefined), [loader, element])
  return loader
}
