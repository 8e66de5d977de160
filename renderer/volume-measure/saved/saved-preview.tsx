import { useMemo } from 'react'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { useLesions, useMeasuredCell, useSlice } from '../cards/measured-cell.ts'
import { LesionPreview } from '../preview/lesion-preview.tsx'
import { drawingOfSaved } from '../results/saved-drawing.ts'

/** All saved lesions of the series together, as bodies. */
export function SavedPreview({ records, onClose }: { readonly records: readonly VolumeResultRecord[]; readonly onClose: () => void }) {
  const { viewportId, element, series: { instances } } = useMeasuredCell()
  const stack = useLesions((cell) => cell.stack)
  const { slice } = useSlice()
  const lesions = useMemo(() => records.flatMap((record) => {
    const drawing = record.outlines.length > 0 ? drawingOfSaved(record, stack) : undefined
    return drawing ? [{ id: record.id, color: record.color, drawing }] : []
  }), [records, stack])
  const [first, ...others] = lesions
  return first && (
    <LesionPreview
      viewportId={viewportId} stack={stack} instances={instances} slice={slice - 1} cell={element}
      lesion={first} others={others} isSaved onClose={onClose}
    />
  )
}
