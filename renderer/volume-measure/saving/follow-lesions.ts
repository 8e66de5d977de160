/** What the window does about the lesions in its cells for as long as it lives. Answers the function that ends it. */
import { allCells, followCells, localDataCleared, registerVolumeLeaveGate, scanSession } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import { isLeaveDirty, requestLeave } from './leaving.ts'
import { forgetStudyResults, readStudyResultsAnew } from '../results/study-results.ts'

export function followLesions(): () => void {
  let isHeld = false
  const tellHost = () => {
    if (isLeaveDirty(allCells()) === isHeld) return
    isHeld = !isHeld
    void vexa.holdWork(isHeld)
  }
  return endAll([
    registerVolumeLeaveGate({
      isDirty: isLeaveDirty,
      prompt: (cells, proceed, stay) => requestLeave({ cells, scope: 'all' }, proceed, stay),
    }),
    followCells(({ lesions }) => endAll([lesions.subscribe(tellHost), tellHost])),
    localDataCleared.subscribe(forgetStudyResults),
    // With the first images of a source, when no cell holds lesions of the one before.
    scanSession.subscribe((now, before) => now.index && !before.index && readStudyResultsAnew()),
  ])
}
