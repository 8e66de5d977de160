import { i18n } from '../../ui/index.ts'
import type { Lesion } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'
import { methodOf, whyNotSavable } from './unsaved.ts'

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
