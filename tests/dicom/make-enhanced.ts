import { ATTRIBUTES, type Attributes } from './attributes.ts'

/** The sequences of an enhanced file in which these attributes stand. */
const SEQUENCES: readonly (readonly [sequence: `${string}:SQ`, names: readonly (keyof typeof ATTRIBUTES)[]])[] = [
  ['00209113:SQ', ['ImagePositionPatient']],
  ['00209116:SQ', ['ImageOrientationPatient']],
  ['00289110:SQ', ['PixelSpacing', 'SliceThickness']],
  ['00289132:SQ', ['WindowCenter', 'WindowWidth']],
  ['00289145:SQ', ['RescaleIntercept', 'RescaleSlope']],
]

/** Attributes with a number instead of a name stay as they are. */
function sorted(attributes: Attributes): Attributes {
  const others = Object.entries(attributes).filter(([name]) => name.includes(':'))
  const parts = SEQUENCES.map(([sequence, names]) => [sequence, names.flatMap((name) => (attributes[name] === undefined ? [] : [[name, attributes[name]]]))] as const)
  return Object.fromEntries([...parts.flatMap(([sequence, own]) => (own.length > 0 ? [[sequence, [Object.fromEntries(own)]]] : [])), ...others])
}

/** Says of the frames of an image what holds for all together, and what for each. A list without frames is left out. */
export const frameAttributes = (ofAll: Attributes | undefined, ofEach: readonly Attributes[] = []): Attributes => ({
  PixelSpacing: undefined,
  ...(ofAll && { '52009229:SQ': [sorted(ofAll)] }),
  ...(ofEach.length > 0 && { '52009230:SQ': ofEach.map(sorted) }),
})
