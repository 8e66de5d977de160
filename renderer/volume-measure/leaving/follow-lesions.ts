/**
 * Guards unsaved lesions while the window is open: leaving them asks the user, and the host knows of them. Answers a
 * function that ends this.
 */
import { holdWork, provideLesions } from '../../leaving/index.ts'
import { allCells, followCells, localDataCleared, scanSession } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import { forgetStudyResults, readStudyResultsAnew, resultsChanged } from '../results/study-results.ts'
import { lesionsToSave } from './lesions-to-save.tsx'

export function followLesions(): () => void {
  const count = () => holdWork({ lesions: lesionsToSave({ cells: allCells(), scope: 'all' }).count() })
  return endAll([
    provideLesions((cells = allCells()) => lesionsToSave({ cells, scope: 'all' })),
    resultsChanged.subscribe(count),
    followCells(({ lesions }) => endAll([lesions.subscribe(count), count])),
    localDataCleared.subscribe(forgetStudyResults),
    // Saved lesions are read again when a source has shown its first images. At that moment no cell holds lesions of
    // the source before.
    scanSession.subscribe((now, before) => now.index && !before.index && readStudyResultsAnew()),
  ])
}
