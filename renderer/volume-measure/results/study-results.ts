/** The saved lesions of each study. All cells of the window share one list for a study. */
import { createStore } from 'zustand/vanilla'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { readStudyKey } from '#shared/studies/study-key.ts'
import { createResultsList, type ResultsList } from './results-list.ts'
import type { Host } from './study-file.ts'

const lists = new Map<string, ResultsList>()

/** Changes with each list of the window. */
export const resultsChanged = createStore(() => ({}))

/**
 * Tells other windows that the file of a study has changed, so that they read it again. Otherwise they would go on
 * storing measurements after the user has forbidden it here.
 */
const otherWindows = globalThis.window && new BroadcastChannel('orvelle.savedLesions')
otherWindows?.addEventListener('message', ({ data: study }) => readAgain(study))

const fileOf = (study: string) => readStudyKey(study).studyUID

/** Careless programs give several patients' studies one UID. These share a file, and with it the choice whether lesions are stored. */
function readAgain(study: string, except?: ResultsList): void {
  for (const [each, list] of lists) if (list !== except && fileOf(each) === fileOf(study)) void list.reload()
}

const host: Host = {
  load: (study) => vexa.volumeMeasure.load(study),
  async apply(study, op) {
    const reply = await vexa.volumeMeasure.apply(study, op)
    if (reply.ok) {
      otherWindows?.postMessage(study)
      readAgain(study, lists.get(study))
    }
    return reply
  },
}

/** The file of a study is read when its list is first asked for. */
export function resultsOfStudy(studyInstanceUID: string): ResultsList {
  let list = lists.get(studyInstanceUID)
  if (!list) {
    list = createResultsList(studyInstanceUID, host)
    lists.set(studyInstanceUID, list)
    list.state.subscribe(() => resultsChanged.setState({}, true))
    void list.reload()
  }
  return list
}

/** The saved lesions of a study, as far as they are read already. */
export const savedOf = ({ studyInstanceUID }: { readonly studyInstanceUID: string }): readonly VolumeResultRecord[] =>
  resultsOfStudy(studyInstanceUID).state.getState().results

/** Those of all studies that have been listed in this window. */
export const allSaved = (): readonly VolumeResultRecord[] => [...lists.values()].flatMap(({ state }) => state.getState().results)

/** Drops all lists after the user has deleted the files. */
export const forgetStudyResults = (): void => lists.clear()

/** Drops the lists that are completely written, so that their files are read again. Other windows may have changed them. */
export function readStudyResultsAnew(): void {
  for (const [study, list] of lists) if (list.isWritten()) lists.delete(study)
}
