/*
 * Turns the id of a step into its drawing and tells that drawing through the `Still` context
 * whether it may move.
 */
import { AbcSchematicA, AbcSchematicB, AbcSchematicC } from './drawings/abc.tsx'
import { AutoSchematicBox, AutoSchematicCorrect, AutoSchematicGrow, AutoSchematicRange, AutoSchematicSeed } from './drawings/auto.tsx'
import { Still } from './drawings/drawing.tsx'
import { ResultSchematic } from './drawings/result.tsx'
import { SliceSchematicBrush, SliceSchematicEdgeSnap, SliceSchematicFill, SliceSchematicOutline } from './drawings/slice.tsx'
import { usePrefersReducedMotion } from './reduced-motion.ts'

/**
 * Every key of `STEPS` needs an entry here, because `HowTo` looks up its drawings by those keys.
 * `result` has no counterpart there.
 */
export const DRAWINGS = {
  'abc-a': AbcSchematicA,
  'abc-b': AbcSchematicB,
  'abc-c': AbcSchematicC,
  'slice-pen': SliceSchematicOutline,
  'slice-brush': SliceSchematicBrush,
  'slice-edgeSnap': SliceSchematicEdgeSnap,
  'slice-fill': SliceSchematicFill,
  'auto-seed': AutoSchematicSeed,
  'auto-range': AutoSchematicRange,
  'auto-box': AutoSchematicBox,
  'auto-grow': AutoSchematicGrow,
  'auto-correct': AutoSchematicCorrect,
  result: ResultSchematic,
} as const

type HowToStepId = keyof typeof DRAWINGS

/**
 * The animated drawing of a step, as large as its box. If the system asks for less motion, only its last picture is
 * shown.
 */
export function HowToStepAnimation({ stepId }: { readonly stepId: HowToStepId }) {
  const isStill = usePrefersReducedMotion()
  // Another step is another component type, so React mounts it anew. `Moving` depends on that,
  // since it creates its animations only on mounting.
  const Schematic = DRAWINGS[stepId]
  return (
    <Still value={isStill}>
      <Schematic />
    </Still>
  )
}
