/** ECG waveforms as samples in millivolts. One group that cannot be read fails the whole: nobody should miss a lead unawares. */
import { eachItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getBytes, getNumber, getString, getUint16, getUint32 } from '#shared/dicom/dicom-values.ts'
import { kindOfSopClass } from '#shared/images/instance-predicates.ts'
import { MAX_ECG_CHANNELS, MAX_ECG_GROUPS, MAX_ECG_SAMPLES_PER_CHANNEL } from '#shared/settings/limits.ts'
import type { EcgWaveformResult, WaveformGroup } from '#shared/dicom/object-records.ts'
import { readChannelScale, type ChannelScale } from './ecg-channel.ts'
import { readHeartRate } from './ecg-heart-rate.ts'
import { parseObject } from './parse-object.ts'

const SOP_CLASS = 0x00080016
const CHANNEL_COUNT = 0x003a0005
const SAMPLE_COUNT = 0x003a0010
const SAMPLING_FREQUENCY = 0x003a001a
const CHANNEL_DEFINITIONS = 0x003a0200
const WAVEFORM_SEQUENCE = 0x54000100
const BITS_ALLOCATED = 0x54001004
const SAMPLE_INTERPRETATION = 0x54001006
const PADDING_VALUE = 0x5400100a
const WAVEFORM_DATA = 0x54001010

type Encoding = { readonly bytes: 1 | 2 | 4; readonly read: (data: DataView, at: number, littleEndian: boolean) => number }

const ENCODINGS: ReadonlyMap<string, Encoding> = new Map<string, Encoding>([
  ['SB', { bytes: 1, read: (data, at) => data.getInt8(at) }],
  ['UB', { bytes: 1, read: (data, at) => data.getUint8(at) }],
  ['SS', { bytes: 2, read: (data, at, littleEndian) => data.getInt16(at, littleEndian) }],
  ['US', { bytes: 2, read: (data, at, littleEndian) => data.getUint16(at, littleEndian) }],
  ['SL', { bytes: 4, read: (data, at, littleEndian) => data.getInt32(at, littleEndian) }],
  ['UL', { bytes: 4, read: (data, at, littleEndian) => data.getUint32(at, littleEndian) }],
])
/** DICOM also allows 8-bit companded samples (MB, AB) and 64-bit ones (SV, UV). */
const NOT_DECODED: ReadonlySet<string> = new Set(['MB', 'AB', 'SV', 'UV'])

type Failure = Extract<EcgWaveformResult, { ok: false }>
type ParsedGroup = { readonly ok: true; readonly truncated: boolean; readonly group: WaveformGroup }

const failure = (error: Failure['error']): Failure => ({ ok: false, error })

export function extractEcgWaveform(bytes: Uint8Array): EcgWaveformResult {
  const dataSet = parseObject(bytes)
  return dataSet ? parseEcgWaveform(dataSet) : failure('readFailed')
}

/** At most one item more than asked for, which is enough to see that there are too many. */
function itemsOf(dataSet: DicomDataSet, tag: number, wanted: number): readonly DicomDataSet[] {
  const items: DicomDataSet[] = []
  for (const item of eachItem(dataSet, tag)) if (items.push(item) > wanted) break
  return items
}

function parseEcgWaveform(dataSet: DicomDataSet): EcgWaveformResult {
  if (kindOfSopClass(getString(dataSet, SOP_CLASS)) !== 'waveform') return failure('notEcg')
  const items = itemsOf(dataSet, WAVEFORM_SEQUENCE, MAX_ECG_GROUPS)
  if (items.length === 0) return failure('malformed')
  if (items.length > MAX_ECG_GROUPS) return failure('tooLarge')
  const groups: WaveformGroup[] = []
  let truncated = false
  for (const item of items) {
    const parsed = parseGroup(item)
    if (!parsed.ok) return parsed
    groups.push(parsed.group)
    truncated ||= parsed.truncated
  }
  const heartRateBpm = readHeartRate(dataSet)
  return { ok: true, groups, ...(heartRateBpm === undefined ? {} : { heartRateBpm }), truncated }
}

function parseGroup(item: DicomDataSet): ParsedGroup | Failure {
  const channelCount = getUint16(item, CHANNEL_COUNT)
  const sampleCount = getUint32(item, SAMPLE_COUNT)
  if (!channelCount || !sampleCount) return failure('malformed')
  if (channelCount > MAX_ECG_CHANNELS) return failure('tooLarge')
  const samplingFrequencyHz = getNumber(item, SAMPLING_FREQUENCY)
  if (samplingFrequencyHz === undefined || samplingFrequencyHz <= 0) return failure('malformed')

  const interpretation = getString(item, SAMPLE_INTERPRETATION) ?? ''
  if (NOT_DECODED.has(interpretation)) return failure('unsupported')
  const encoding = ENCODINGS.get(interpretation)
  if (!encoding || getUint16(item, BITS_ALLOCATED) !== encoding.bytes * 8) return failure('malformed')
  const data = getBytes(item, WAVEFORM_DATA)
  // Both counts are small enough for an exact product.
  if (!data || channelCount * sampleCount * encoding.bytes > data.length) return failure('malformed')

  const definitions = itemsOf(item, CHANNEL_DEFINITIONS, channelCount)
  const scales = definitions.flatMap((definition, index) => readChannelScale(definition, index) ?? [])
  if (definitions.length !== channelCount || scales.length !== channelCount) return failure('malformed')

  const kept = Math.min(sampleCount, MAX_ECG_SAMPLES_PER_CHANNEL)
  const samples = readSamples(item, data, encoding, scales, kept)
  return {
    ok: true,
    truncated: kept < sampleCount,
    group: {
      samplingFrequencyHz,
      durationSeconds: kept / samplingFrequencyHz,
      channels: scales.map(({ label, unit, calibrated }, index) => ({ label, unit, calibrated, samples: samples[index]! })),
    },
  }
}

/** The samples of all channels lie interleaved. A file may name a padding value, which stands where nothing was recorded. */
function readSamples(
  item: DicomDataSet,
  data: Uint8Array,
  { bytes, read }: Encoding,
  scales: readonly ChannelScale[],
  count: number,
): readonly Float32Array[] {
  const littleEndian = !item.syntax.bigEndian
  const valueAt = (source: Uint8Array) => {
    const view = new DataView(source.buffer, source.byteOffset, source.byteLength)
    return (at: number) => read(view, at, littleEndian)
  }
  const padding = getBytes(item, PADDING_VALUE)
  const noSample = padding && padding.length >= bytes ? valueAt(padding)(0) : undefined
  const rawAt = valueAt(data)
  return scales.map(({ factor, offset }, channel) => {
    const samples = new Float32Array(count)
    for (let index = 0; index < count; index++) {
      const raw = rawAt((index * scales.length + channel) * bytes)
      samples[index] = raw === noSample ? Number.NaN : raw * factor + offset
    }
    return samples
  })
}
