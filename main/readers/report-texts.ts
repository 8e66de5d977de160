/** The values of a report's items as people read them. */
import { eachItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getString, getStringArray } from '#shared/dicom/dicom-values.ts'
import { MAX_SR_STRING_CHARS } from '#shared/settings/limits.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'

const CODE_VALUE = 0x00080100
const CODE_MEANING = 0x00080104
const LONG_CODE_VALUE = 0x00080119
const URN_CODE_VALUE = 0x00080120
const UNITS = 0x004008ea
const DATETIME = 0x0040a120
const DATE = 0x0040a121
const TIME = 0x0040a122
const PERSON_NAME = 0x0040a123
const UID = 0x0040a124
const TEXT = 0x0040a160
const CONCEPT_CODE = 0x0040a168
const MEASURED_VALUES = 0x0040a300
const VALUE_QUALIFIER = 0x0040a301
const NUMERIC_VALUE = 0x0040a30a

export function capString(text: string | undefined): string | undefined {
  return text !== undefined && text.length > MAX_SR_STRING_CHARS ? `${text.slice(0, MAX_SR_STRING_CHARS - 1)}…` : text
}

/** The meanings of a sequence of codes, or the codes themselves where they have none. */
export function codeLabel(dataSet: DicomDataSet, tag: number): string | undefined {
  const labels: string[] = []
  for (const code of eachItem(dataSet, tag)) {
    const label = [CODE_MEANING, CODE_VALUE, LONG_CODE_VALUE, URN_CODE_VALUE].reduce<string | undefined>(
      (found, part) => found ?? getString(code, part),
      undefined,
    )
    if (label !== undefined) labels.push(label)
  }
  return labels.join(', ') || undefined
}

const READERS: Readonly<Record<string, (item: DicomDataSet) => string | undefined>> = {
  // Any of the line ends that writers use.
  TEXT: (item) => getString(item, TEXT)?.replaceAll(/\r\n?/g, '\n'),
  CODE: (item) => codeLabel(item, CONCEPT_CODE),
  PNAME: (item) => formatPersonName(getString(item, PERSON_NAME)),
  UIDREF: (item) => getString(item, UID),
  DATE: (item) => getString(item, DATE)?.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3'),
  TIME: (item) => getString(item, TIME)?.replace(/^(\d\d)(\d\d)(?:(\d\d)(?:\.\d+)?)?$/, (_, ...parts) => parts.slice(0, 3).filter(Boolean).join(':')),
  DATETIME: (item) => formatDateTime(getString(item, DATETIME)),
}

/** The text of a report's item. Answers undefined if items of this type hold no text. */
export function textForValueType(item: DicomDataSet, valueType: string): string | undefined {
  return Object.hasOwn(READERS, valueType) ? (capString(READERS[valueType]!(item)) ?? '') : undefined
}

/** Without the fraction of the second; a value that is less exact than a day or than a second stays as it is. */
function formatDateTime(raw: string | undefined): string | undefined {
  const [, year, month, day, hours, minutes, seconds, offset = ''] =
    /^(\d{4})(\d\d)(\d\d)(?:(\d\d)(\d\d)(\d\d)(?:\.\d+)?)?([+-]\d{4})?$/.exec(raw ?? '') ?? []
  if (year === undefined) return raw
  const time = hours === undefined ? '' : ` ${hours}:${minutes}:${seconds}`
  return `${year}-${month}-${day}${time}${offset}`
}

/** The numbers of a measurement and their units, each unit once. Where there is no number, the file may say why. */
export function measurement(item: DicomDataSet): { value: string; unit: string } {
  const values: string[] = []
  const units = new Set<string>()
  for (const measured of eachItem(item, MEASURED_VALUES)) {
    values.push(...(getStringArray(measured, NUMERIC_VALUE) ?? ['—']))
    const unit = codeLabel(measured, UNITS)
    if (unit) units.add(unit)
  }
  const qualifier = codeLabel(item, VALUE_QUALIFIER)
  const value = values.join(', ') || '—'
  return { value: capString(qualifier ? `${value} (${qualifier})` : value)!, unit: capString([...units].join(', ')) ?? '' }
}
