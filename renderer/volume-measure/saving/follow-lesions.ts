/**
 * Guards unsaved lesions while the window is open: leaving them asks the user, and the host knows of them. Answers a
 * function that ends this.
 */
import { allCells, followCells, holdWork, localDataCleared, registerVolumeLeaveGate, scanSession } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import { isLeaveDirty, requestLeave } from './leaving.ts'
import { forgetStudyResults, listsOnScreenOnly, readStudyResultsAnew, resultsChanged } from '../results/study-results.ts'

export function followLesions(): () => void {
  const tellHost = () => holdWork('lesions', isLeaveDirty(allCells()) || listsOnScreenOnly().length > 0)
  return endAll([
    registerVolumeLeaveGate({
      isDirty: isLeaveDirty,
      prompt: (cells, proceed, stay) => requestLeave({ cells, scope: 'all' }, proceed, stay),
      promptBeforeClosing: (proceed, stay) => requestLeave({ cells: allCells(), scope: 'all', isClosing: true }, proceed, stay),
    }),
    resultsChanged.subscribe(tellHost),
    followCells(({ lesions }) => endAll([lesions.subscribe(tellHost), tellHost])),
    localDataCleared.subscribe(forgetStudyResults),
    // Saved lesions are read again when a source has shown its first images. At that moment no cell holds lesions of
    // the source before.
    scanSession.subscribe((now, before) => now.index && !before.index && readStudyResultsAnew()),
  ])
}
