import type { Attributes } from './attributes.ts'

const code = (meaning: string): readonly Attributes[] => [{ '00080104:LO': meaning }]

/** An item of a report's content, with the items below it. */
export function reportItem(valueType: string, name: string | undefined, value: Attributes = {}, below: readonly Attributes[] = []): Attributes {
  return {
    '0040a010:CS': 'CONTAINS',
    ValueType: valueType,
    ...(name === undefined ? {} : { ConceptNameCodeSequence: code(name) }),
    ...value,
    ...(below.length > 0 ? { ContentSequence: below } : {}),
  }
}

export const reportText = (name: string, text: string, below?: readonly Attributes[]) => reportItem('TEXT', name, { TextValue: text }, below)
export const reportCode = (name: string, meaning: string) => reportItem('CODE', name, { '0040a168:SQ': code(meaning) })
export const reportNumber = (name: string, value: string | number, unit: string, below?: readonly Attributes[]) =>
  reportItem('NUM', name, { '0040a300:SQ': [{ '0040a30a:DS': value, '004008ea:SQ': code(unit) }] }, below)

/** The attributes of a file with a comprehensive report. */
export function report(title: string, content: readonly Attributes[], rest: Attributes = {}): Attributes {
  return {
    SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.33',
    Modality: 'SR',
    PixelData: undefined,
    ValueType: 'CONTAINER',
    ConceptNameCodeSequence: code(title),
    ContentSequence: content,
    ...rest,
  }
}
