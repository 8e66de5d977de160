import type { Attributes } from './attributes.ts'

type EcgShape = {
  readonly leads: readonly string[]
  readonly hz: number
  readonly samples: number
  /** The raw value of each sample. */
  readonly raw: (lead: number, sample: number) => number
  /** Microvolts for each step of the raw value. When absent, the file states none. */
  readonly sensitivity?: number
}

export const ECG_CLASS = { SOPClassUID: '1.2.840.10008.5.1.4.1.1.9.1.1', Modality: 'ECG', PixelData: undefined } as const satisfies Attributes

/** One group of channels with 16-bit samples, as an item of the waveform sequence. */
export function ecgGroup({ leads, hz, samples, raw, sensitivity }: EcgShape): Attributes {
  const data = Buffer.alloc(samples * leads.length * 2)
  for (let at = 0; at < samples * leads.length; at++) data.writeInt16LE(raw(at % leads.length, Math.floor(at / leads.length)), at * 2)
  const calibration: Attributes = sensitivity ? { '003a0210:DS': sensitivity, '003a0211:SQ': [{ '00080100:SH': 'uV' }] } : {}
  return {
    '003a0005:US': leads.length,
    '003a0010:UL': samples,
    '003a001a:DS': hz,
    '003a0200:SQ': leads.map((lead) => ({ '003a0208:SQ': [{ '00080104:LO': lead }], ...calibration })),
    '54001004:US': 16,
    '54001006:CS': 'SS',
    '54001010:OW': data,
  }
}
