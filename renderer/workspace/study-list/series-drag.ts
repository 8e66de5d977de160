/** Passes a series from the study list to a cell when the user drags it there. */
const SERIES_DRAG_MIME = 'application/x-orvelle-series'

export function startSeriesDrag(transfer: DataTransfer, seriesUID: string): void {
  for (const type of [SERIES_DRAG_MIME, 'text/plain']) transfer.setData(type, seriesUID)
  transfer.effectAllowed = 'copy'
}

export const isSeriesDrag = ({ types }: Pick<DataTransfer, 'types'>): boolean => types.includes(SERIES_DRAG_MIME)

export const draggedSeries = (transfer: Pick<DataTransfer, 'getData'>): string => transfer.getData(SERIES_DRAG_MIME)
