/** What a channel is called and what its raw samples stand for. */
import { firstItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getNumber, getString } from '#shared/dicom/dicom-values.ts'
import type { WaveformChannel } from '#shared/dicom/object-records.ts'

const CODE_VALUE = 0x00080100
const CODE_MEANING = 0x00080104
const LABEL = 0x003a0203
const SOURCE = 0x003a0208
const SENSITIVITY = 0x003a0210
const SENSITIVITY_UNITS = 0x003a0211
const SENSITIVITY_CORRECTION = 0x003a0212
const BASELINE = 0x003a0213

/** A sample's value is `raw * factor + offset`. */
export type ChannelScale = Omit<WaveformChannel, 'samples'> & { readonly factor: number; readonly offset: number }

/** How many millivolts a unit has, by its code in the file. Capitals matter: "mV" is not "MV". */
const MILLIVOLTS: Readonly<Record<string, number>> = { uV: 1 / 1000, mV: 1, V: 1000 }

/** Reads what the raw samples of a channel stand for. Answers undefined if one of its numbers cannot be read. */
export function readChannelScale(definition: DicomDataSet, index: number): ChannelScale | undefined {
  const sensitivity = numberOr(definition, SENSITIVITY, undefined)
  const correction = numberOr(definition, SENSITIVITY_CORRECTION, 1)
  const baseline = numberOr(definition, BASELINE, 0)
  if (sensitivity === null || correction === null || baseline === null) return undefined
  const label = channelLabel(definition, index)
  const units = firstItem(definition, SENSITIVITY_UNITS)
  const unit = (units && getString(units, CODE_VALUE)) ?? ''
  if (sensitivity === undefined) return { label, unit, calibrated: false, factor: 1, offset: 0 }
  const toMillivolts = Object.hasOwn(MILLIVOLTS, unit) ? MILLIVOLTS[unit]! : undefined
  const calibrated = toMillivolts !== undefined
  const perUnit = toMillivolts ?? 1
  return { label, unit: calibrated ? 'mV' : unit, calibrated, factor: sensitivity * correction * perUnit, offset: baseline * perUnit }
}

/** The fallback when the file states no value; null when it states one that is no number. */
function numberOr<T>(definition: DicomDataSet, tag: number, fallback: T): number | T | null {
  return getString(definition, tag) === undefined ? fallback : (getNumber(definition, tag) ?? null)
}

function channelLabel(definition: DicomDataSet, index: number): string {
  const source = firstItem(definition, SOURCE)
  const fromSource = (tag: number) => source && getString(source, tag)
  return fromSource(CODE_MEANING) ?? getString(definition, LABEL) ?? fromSource(CODE_VALUE) ?? `Ch ${index + 1}`
}
