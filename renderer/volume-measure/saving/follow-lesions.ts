/** What the window does about the lesions in its cells for as long as it lives. Answers the function that ends it. */
import { viewportIdForSlot } from '../../imaging/index.ts'
import { ALL_SLOTS, localDataCleared, registerVolumeLeaveGate, scanSession, viewportSlots } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import { cellLesions, forgetCellLesions } from '../lesions/cell-lesions.ts'
import { isLeaveDirty, requestLeave } from './leaving.ts'
import { forgetStudyResults, readStudyResultsAnew } from '../results/study-results.ts'

export function followLesions(): () => void {
  const idsOf = (slots: readonly number[]) => slots.map(viewportIdForSlot)
  let isHeld = false
  const tellHost = () => {
    if (isLeaveDirty(idsOf(ALL_SLOTS)) === isHeld) return
    isHeld = !isHeld
    void vexa.holdWork(isHeld)
  }
  return endAll([
    registerVolumeLeaveGate({
      isDirty: (slots) => isLeaveDirty(idsOf(slots)),
      prompt: (slots, proceed, stay) => requestLeave({ viewportIds: idsOf(slots), scope: 'all' }, proceed, stay),
    }),
    viewportSlots.subscribe(({ series }, before) => {
      for (const slot of ALL_SLOTS) if (series[slot] !== before.series[slot]) forgetCellLesions(viewportIdForSlot(slot))
    }),
    ...ALL_SLOTS.map((slot) => cellLesions(viewportIdForSlot(slot)).subscribe(tellHost)),
    localDataCleared.subscribe(forgetStudyResults),
    // With the first images of a source, when no cell holds lesions of the one before.
    scanSession.subscribe((now, before) => now.index && !before.index && readStudyResultsAnew()),
  ])
}
