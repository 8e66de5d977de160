import type { HeldWork } from '#shared/windows/held-work.ts'
import { allAnnotations } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import { toolOfAnnotation, TOOLS, type Tool } from '../records/tools.ts'
import { followTextRequests } from '../texts/text-request.ts'
import { followDrawings } from './drawings.ts'

const NOTHING_DRAWN: HeldWork = Object.fromEntries(Object.values<Tool>(TOOLS).flatMap(({ makes }) => (makes ? [[makes, 0]] : [])))

function drawnWork(): HeldWork {
  const drawn = { ...NOTHING_DRAWN }
  for (const { metadata } of allAnnotations()) {
    const kind = toolOfAnnotation(metadata?.toolName)?.makes
    if (kind) drawn[kind] = drawn[kind]! + 1
  }
  return drawn
}

/**
 * Tells how many drawings of each kind there are whenever that changes. Those on images that are not on screen count too, and so
 * does an arrow for which the user is still writing the words. Answers the function that ends this.
 */
export function followDrawnWork(tell: (drawn: HeldWork) => void): () => void {
  const count = () => tell(drawnWork())
  return endAll([followDrawings({ onDrawn: count, onBack: count, onRemoved: count }), followTextRequests(count)])
}
