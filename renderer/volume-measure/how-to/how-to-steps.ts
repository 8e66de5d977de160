/** The steps that have an explanation, with the keys of their texts. */
import type { Method } from '../../lesions/index.ts'

/**
 * `title` and `text` are translation keys below `volumeMeasure`, the prefix that `HowTo` sets.
 */
type Step = { readonly method: Method; readonly title: string; readonly text: string }

/**
 * `satisfies` checks the shape of each entry, while `as const` keeps the exact keys and texts as
 * types, from which `HowToStep` is derived. The `method` goes into the usage report when the
 * dialog opens, and it chooses the wording of the label on the thumbnail.
 */
export const STEPS = {
  'abc-a': { method: 'abc', title: 'abc.a.title', text: 'abc.a.help' },
  'abc-b': { method: 'abc', title: 'abc.b.title', text: 'abc.b.help' },
  'abc-c': { method: 'abc', title: 'abc.c.title', text: 'abc.c.help' },
  'slice-pen': { method: 'slice', title: 'slice.draw.modePen', text: 'slice.draw.help' },
  'slice-brush': { method: 'slice', title: 'slice.brush.title', text: 'slice.brush.help' },
  'slice-edgeSnap': { method: 'slice', title: 'slice.draw.modeEdgeSnap', text: 'slice.edgeSnap.help' },
  'slice-fill': { method: 'slice', title: 'slice.fill.title', text: 'slice.fill.help' },
  'auto-seed': { method: 'auto', title: 'auto.seed.title', text: 'auto.seed.help' },
  'auto-range': { method: 'auto', title: 'auto.range.title', text: 'auto.range.help' },
  'auto-box': { method: 'auto', title: 'auto.box.stepTitle', text: 'auto.box.help' },
  'auto-grow': { method: 'auto', title: 'auto.grow.title', text: 'auto.grow.help' },
  'auto-correct': { method: 'auto', title: 'auto.correct.title', text: 'auto.correct.help' },
} as const satisfies Record<string, Step>

/**
 * A step added above widens this type, and the lookups in `DRAWINGS` then fail to compile until it
 * has a drawing.
 */
export type HowToStep = keyof typeof STEPS
