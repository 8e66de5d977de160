import { useMemo } from 'react'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { useCellElement, useMeasuredCell, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import { LesionPreview } from '../preview/lesion-preview.tsx'
import { drawingOfSaved } from '../results/saved-drawing.ts'

/** The 3-D view of all saved lesions of the series. */
export function SavedPreview({ records, onClose }: { readonly records: readonly VolumeResultRecord[]; readonly onClose: () => void }) {
  const cell = useMeasuredCell()
  const element = useCellElement()
  const { instances } = useMeasuredSeries()
  const stack = useStack()
  const lesions = useMemo(() => records.flatMap((record) => {
    const drawing = record.outlines.length > 0 ? drawingOfSaved(record, stack) : undefined
    return drawing ? [{ id: record.id, color: record.color, drawing }] : []
  }), [records, stack])
  const [first, ...others] = lesions
  return first && (
    <LesionPreview
      cell={cell} stack={stack} instances={instances} element={element}
      lesion={first} others={others} isSaved onClose={onClose}
    />
  )
}
