import { useMemo } from 'react'
import { outlinedSlicesOf, sliceVolumeOf, type SliceVolume } from './lesion-figures.ts'
import { useActiveLesion, useLesions, useStack } from './use-measured-cell.ts'

/** The volume of the active lesion, from its outlines. */
export function useSliceVolume(): SliceVolume | undefined {
  const { drawing } = useActiveLesion()
  const stack = useStack()
  const interpolates = useLesions((cell) => cell.interpolates)
  return useMemo(() => sliceVolumeOf(outlinedSlicesOf(drawing, stack), stack, interpolates), [drawing, stack, interpolates])
}
