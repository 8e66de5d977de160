import { expect, test } from 'vitest'
import { MAX_ECG_SAMPLES_PER_CHANNEL } from '#shared/settings/limits.ts'
import { ECG_CLASS, ecgGroup } from '../../tests/dicom/make-ecg.ts'
import { makeDicom, type Attributes, type Encoding } from '../../tests/dicom/make-dicom.ts'
import { extractEcgWaveform } from './ecg.ts'

const group = ecgGroup({ leads: ['Lead I', 'Lead II'], hz: 2, samples: 3, raw: (lead, sample) => (lead === 0 ? 400 : -400) * sample, sensitivity: 2.5 })
const ecg = (groups: readonly Attributes[], rest: Attributes = {}, encoding?: Encoding) =>
  extractEcgWaveform(makeDicom({ ...ECG_CLASS, '54000100:SQ': groups, ...rest }, encoding))

test('samples become millivolts', () => {
  const measured = (code: string, value: number) => ({ ConceptNameCodeSequence: [{ '00080100:SH': code }], '0040a30a:DS': value })
  const [qtMs, heartRate] = [measured('8634-8', 400), measured('8867-4', 75)]
  const reply = ecg([group], { '0040b020:SQ': [qtMs, heartRate] })
  expect(reply).toEqual({
    ok: true,
    truncated: false,
    heartRateBpm: 75,
    groups: [
      {
        samplingFrequencyHz: 2,
        durationSeconds: 1.5,
        channels: [
          { label: 'Lead I', unit: 'mV', calibrated: true, samples: new Float32Array([0, 1, 2]) },
          { label: 'Lead II', unit: 'mV', calibrated: true, samples: new Float32Array([0, -1, -2]) },
        ],
      },
    ],
  })
})

const one = (channel: Attributes, rest: Attributes = {}): Attributes => ({
  ...ecgGroup({ leads: ['x'], hz: 1, samples: 1, raw: () => 10 }),
  '003a0200:SQ': [channel],
  ...rest,
})
const units = (unit: string) => ({ '003a0211:SQ': [{ '00080100:SH': unit }] })

test.each<[string, Attributes, object]>([
  ['volts, a correction and a baseline', one({ '003a0203:SH': 'A', '003a0210:DS': 2, '003a0212:DS': 3, '003a0213:DS': 1, ...units('V') }), { label: 'A', unit: 'mV', calibrated: true, samples: [61_000] }],
  ['another unit', one({ '003a0210:DS': 2, ...units('mm[Hg]') }), { label: 'Ch 1', unit: 'mm[Hg]', calibrated: false, samples: [20] }],
  ['a unit without a sensitivity', one({ '003a0208:SQ': [{ '00080100:SH': '2:1' }], ...units('uV') }), { label: '2:1', unit: 'uV', calibrated: false, samples: [10] }],
  ['unsigned bytes', one({}, { '54001004:US': 8, '54001006:CS': 'UB', '54001010:OB': Uint8Array.of(200, 0) }), { samples: [200] }],
  ['a moment in which nothing was recorded', one({}, { '5400100a:OW': Uint8Array.of(10, 0) }), { samples: [Number.NaN] }],
])('reads %s', (_, item, channel) => {
  const reply = ecg([item])
  const read = reply.ok && reply.groups[0]!.channels[0]!
  expect(read && { ...read, samples: [...read.samples] }).toMatchObject(channel)
})

test('keeps the beginning of a recording that is too long', () => {
  const samples = MAX_ECG_SAMPLES_PER_CHANNEL + 10
  const reply = ecg([one({}, { '003a0010:UL': samples, '54001004:US': 8, '54001006:CS': 'SB', '54001010:OB': new Uint8Array(samples) })])
  expect(reply).toMatchObject({ ok: true, truncated: true, groups: [{ durationSeconds: MAX_ECG_SAMPLES_PER_CHANNEL }] })
  expect(reply.ok && reply.groups[0]!.channels[0]!.samples.length).toBe(MAX_ECG_SAMPLES_PER_CHANNEL)
})

test.each<[string, readonly Attributes[], Attributes, string]>([
  ['another kind of object', [group], { SOPClassUID: '1.2.3' }, 'notEcg'],
  ['no groups', [], {}, 'malformed'],
  ['a broken second group', [group, { ...group, '003a001a:DS': 0 }], {}, 'malformed'],
  ['too many groups', Array.from({ length: 9 }, () => group), {}, 'tooLarge'],
  ['too many channels', [{ ...group, '003a0005:US': 1000 }], {}, 'tooLarge'],
  ['companded samples', [{ ...group, '54001006:CS': 'MB' }], {}, 'unsupported'],
  ['samples of another size', [{ ...group, '54001004:US': 8 }], {}, 'malformed'],
  ['more samples than there are', [{ ...group, '003a0010:UL': 0xffffffff }], {}, 'malformed'],
  ['a channel without a definition', [{ ...group, '003a0200:SQ': [{}] }], {}, 'malformed'],
  ['a sensitivity that is no number', [one({ '003a0210:DS': 'high' })], {}, 'malformed'],
])('refuses %s', (_, groups, rest, error) => {
  expect(ecg(groups, rest)).toEqual({ ok: false, error })
})
