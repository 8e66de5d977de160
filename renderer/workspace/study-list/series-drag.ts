/** Passes a series from the study list to a cell when the user drags it there. Each window has a type of its own, since others do not list the series. */
const SERIES_DRAG_MIME = `application/x-orvelle-series-${crypto.randomUUID()}`

export function startSeriesDrag(transfer: DataTransfer, seriesUID: string): void {
  for (const type of [SERIES_DRAG_MIME, 'text/plain']) transfer.setData(type, seriesUID)
  transfer.effectAllowed = 'copy'
}

export const isSeriesDrag = ({ types }: Pick<DataTransfer, 'types'>): boolean => types.includes(SERIES_DRAG_MIME)

export const draggedSeries = (transfer: Pick<DataTransfer, 'getData'>): string => transfer.getData(SERIES_DRAG_MIME)
