import { useMemo } from 'react'
import { sliceVolumeOf, type SliceVolume } from './lesion-figures.ts'
import { useActiveLesion, useStack } from './use-measured-cell.ts'

/** The volume of the active lesion, from its outlines. */
export function useSliceVolume(): SliceVolume | undefined {
  const { drawing, interpolates } = useActiveLesion()
  const stack = useStack()
  return useMemo(() => sliceVolumeOf({ drawing, interpolates }, stack), [drawing, stack, interpolates])
}
