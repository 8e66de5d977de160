import { useEffect, useState } from 'react'
import type { Diameters } from '../../../workers/lesions/body/diameters.ts'
import { lesionDiameters } from '../body/lesion-extras.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'

/** Measuring the diameters takes a moment, so the user must have paused for this long. */
const REST_MS = 150

export function useDiameters(drawing: LesionDrawing, stack: Stack): Diameters | undefined {
  const [diameters, setDiameters] = useState(() => lesionDiameters(drawing, stack))
  useEffect(() => {
    const timer = setTimeout(() => setDiameters(lesionDiameters(drawing, stack)), REST_MS)
    return () => clearTimeout(timer)
  }, [drawing, stack])
  return diameters
}
