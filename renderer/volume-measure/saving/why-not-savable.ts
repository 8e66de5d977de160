import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { i18n } from '../../ui/index.ts'
import { methodOf, type Lesion } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'
import type { SaveError } from './save-lesions.ts'
import { whyNotSavable } from './unsaved.ts'

/** Says why a lesion cannot be saved yet. Answers undefined if it can. */
export function whyNotSavableText(lesion: Lesion, stack: Stack): string | undefined {
  const t = i18n.getFixedT(null, 'viewer', 'volumeMeasure')
  const isAbc = methodOf(lesion) === 'abc'
  switch (whyNotSavable(lesion, stack)) {
    case 'incomplete':
      return t(isAbc ? 'abc.resultPending' : 'slice.resultPending')
    case 'noPixelSpacing':
      return t(isAbc ? 'abc.noPixelSpacing' : 'slice.noPixelSpacing')
    case 'noSliceSpacing':
      return t('errors.insufficient_geometry')
    case undefined:
      return undefined
  }
}

/** Says why saving a lesion has failed. `results` are the saved lesions of its study: only if there are others can the user make room by deleting. */
export function saveErrorText(error: SaveError, { recordId }: Lesion, results: readonly VolumeResultRecord[]): string {
  const isAlone = results.every(({ id }) => id === recordId)
  return i18n.t(`viewer:volumeMeasure.result.saveError.${error === 'too_large' && isAlone ? 'too_large_alone' : error}`)
}
