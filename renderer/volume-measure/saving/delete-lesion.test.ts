import { expect, test } from 'vitest'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { addLesion, isSavedShown, NOTHING_DRAWN } from '../../lesions/index.ts'
import { deleteLesion } from './delete-lesion.ts'

test('a lesion that is deleted in the panel leaves the image, though the saved ones are shown there', () => {
  const { viewportId, lesions } = measuredCell([])
  lesions.setState((list) => ({ ...addLesion(list, 'another'), shownSaved: { all: true, except: new Set() } }))
  lesions.setState(({ lesions: [first, ...others] }) => ({ lesions: [{ ...first!, saved: { record: savedLesion('a'), drawing: NOTHING_DRAWN } }, ...others] }))
  deleteLesion({ viewportId, lesions }, lesions.getState().lesions[0]!.id)
  expect(['a', 'b'].map((id) => isSavedShown(lesions.getState().shownSaved, id))).toEqual([false, true])
})
