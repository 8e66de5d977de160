/** Decodes DICOM texts, which are in one of the standard's character sets, or in several with escape sequences between them. */

/** Host and pages both have a TextDecoder, but no type library that they share declares it. */
declare const TextDecoder: new (label: string, options?: { fatal: boolean }) => { decode(bytes: Uint8Array): string }

const DEFAULT_CHARACTER_SET = 'ISO_IR 100'

const ENCODING_BY_CHARSET: ReadonlyMap<string, string> = new Map([
  ['ISO_IR 6', 'iso-8859-1'],
  ['ISO_IR 100', 'iso-8859-1'],
  ['ISO 8859-1', 'iso-8859-1'],
  ['ISO_IR 101', 'iso-8859-2'],
  ['ISO_IR 109', 'iso-8859-3'],
  ['ISO_IR 110', 'iso-8859-4'],
  ['ISO_IR 144', 'iso-8859-5'],
  ['ISO_IR 127', 'iso-8859-6'],
  ['ISO_IR 126', 'iso-8859-7'],
  ['ISO_IR 138', 'iso-8859-8'],
  ['ISO_IR 148', 'iso-8859-9'],
  ['ISO_IR 203', 'iso-8859-15'],
  ['ISO_IR 166', 'windows-874'],
  ['ISO_IR 13', 'shift_jis'],
  ['ISO_IR 192', 'utf-8'],
  ['ISO 2022 IR 192', 'utf-8'],
  ['GB18030', 'gb18030'],
  ['GBK', 'gbk'],
  ['ISO 2022 IR 13', 'shift_jis'],
  ['ISO 2022 IR 87', 'iso-2022-jp'],
  ['ISO 2022 IR 149', 'euc-kr'],
  ['ISO 2022 IR 58', 'gbk'],
])

/** These encodings use all byte values, so a text in them holds no escape sequences. */
const ENCODINGS_WITHOUT_ESCAPES = new Set(['utf-8', 'gb18030'])

/** The non-empty values of Specific Character Set, normalised. */
export function parseCharacterSets(text: string): string[] {
  return text
    .replaceAll('\0', '')
    .split('\\')
    .map((value) => value.trim().replaceAll(/\s+/g, ' ').toUpperCase())
    .filter((value) => value !== '')
}

function encodingOf(characterSet: string): string {
  return (
    ENCODING_BY_CHARSET.get(characterSet) ??
    ENCODING_BY_CHARSET.get(characterSet.replace(/^ISO 2022 IR /, 'ISO_IR ')) ??
    'iso-8859-1'
  )
}

const decoders = new Map<string, { decode(bytes: Uint8Array): string }>()

function decode(encoding: string, bytes: Uint8Array): string {
  let decoder = decoders.get(encoding)
  if (!decoder) decoders.set(encoding, (decoder = new TextDecoder(encoding)))
  return decoder.decode(bytes)
}

const utf8 = new TextDecoder('utf-8', { fatal: true })

/** Many programs write UTF-8 and name no character set, a wrong one or none of the standard's. Western text hardly ever passes for it. */
function decodeUtf8(bytes: Uint8Array): string | undefined {
  try {
    return utf8.decode(bytes)
  } catch {
    return undefined
  }
}

const ESCAPE = 0x1b

/** The text of a value without its padding. A blank value has none. */
export function decodeDicomText(bytes: Uint8Array, characterSets: readonly string[]): string | undefined {
  const text = decodeBytes(bytes, characterSets).replaceAll('\0', '').trim()
  return text === '' ? undefined : text
}

function decodeBytes(bytes: Uint8Array, characterSets: readonly string[]): string {
  const ascii = asciiText(bytes)
  if (ascii !== undefined) return ascii
  const encoding = encodingOf(characterSets[0] ?? DEFAULT_CHARACTER_SET)
  if (bytes.includes(ESCAPE) && !ENCODINGS_WITHOUT_ESCAPES.has(encoding)) return decodeWithEscapes(bytes, encoding)
  return (encoding === 'iso-8859-1' ? decodeUtf8(bytes) : undefined) ?? decode(encoding, bytes)
}

/**
 * The text of a short value that is plain ASCII. Most values are, all character sets share it, and decoders are slow
 * for short texts.
 */
function asciiText(bytes: Uint8Array): string | undefined {
  if (bytes.length > 256) return undefined
  for (const byte of bytes) if (byte >= 0x80 || byte === ESCAPE) return undefined
  return textOfCodes(bytes)
}

/**
 * Takes each byte for the number of a character. The text must be short, since `apply` hands each byte over as an
 * argument; it is several times as fast as a spread.
 */
export function textOfCodes(bytes: Uint8Array): string {
  return String.fromCharCode.apply(null, bytes as unknown as number[])
}

/** The character set that an escape sequence selects, for bytes below 0x80 (`low`) or for those above (`high`). */
type Designation = { readonly low?: 'ascii' | 'jis0208' | 'jis0212'; readonly high?: string }

const DESIGNATIONS: ReadonlyMap<string, Designation> = new Map<string, Designation>([
  ['(B', { low: 'ascii' }],
  ['(J', { low: 'ascii' }],
  ['$@', { low: 'jis0208' }],
  ['$B', { low: 'jis0208' }],
  ['$(D', { low: 'jis0212' }],
  [')I', { high: 'shift_jis' }],
  ['$)C', { high: 'euc-kr' }],
  ['$)A', { high: 'gbk' }],
  ['-A', { high: 'iso-8859-1' }],
  ['-B', { high: 'iso-8859-2' }],
  ['-C', { high: 'iso-8859-3' }],
  ['-D', { high: 'iso-8859-4' }],
  ['-L', { high: 'iso-8859-5' }],
  ['-G', { high: 'iso-8859-6' }],
  ['-F', { high: 'iso-8859-7' }],
  ['-H', { high: 'iso-8859-8' }],
  ['-M', { high: 'iso-8859-9' }],
  ['-b', { high: 'iso-8859-15' }],
  ['-T', { high: 'windows-874' }],
])

/** These end a name component, a value or a line. Behind them the first character set is in force again. */
const DELIMITERS = new Set([...'^=\\\t\n\f\r'].map((character) => character.charCodeAt(0)))

function decodeWithEscapes(bytes: Uint8Array, firstEncoding: string): string {
  let text = ''
  let low: NonNullable<Designation['low']> = 'ascii'
  const firstHigh = firstEncoding === 'iso-2022-jp' ? 'iso-8859-1' : firstEncoding
  let high = firstHigh
  let position = 0
  while (position < bytes.length) {
    if (bytes[position] === ESCAPE) {
      const [sequence, designation] = designationAt(bytes, position + 1)
      low = designation?.low ?? low
      high = designation?.high ?? high
      position += 1 + sequence.length
      continue
    }
    const next = bytes.indexOf(ESCAPE, position)
    let run = bytes.subarray(position, next === -1 ? bytes.length : next)
    if (low === 'ascii' && high !== firstHigh) {
      const delimiter = run.findIndex((byte) => DELIMITERS.has(byte))
      if (delimiter !== -1) run = run.subarray(0, delimiter + 1)
      text += decode(high, run)
      if (delimiter !== -1) high = firstHigh
    } else text += low === 'ascii' ? decode(high, run) : decodeJisPairs(run, low)
    position += run.length
  }
  return text
}

function designationAt(bytes: Uint8Array, at: number): [string, Designation | undefined] {
  for (const length of [2, 3]) {
    const sequence = String.fromCharCode(...bytes.subarray(at, at + length))
    const designation = DESIGNATIONS.get(sequence)
    if (designation) return [sequence, designation]
  }
  return ['', undefined]
}

/**
 * Decodes Japanese that is written in pairs of seven-bit bytes. With their high bits set they are EUC-JP; control
 * characters and blanks stand alone.
 */
function decodeJisPairs(bytes: Uint8Array, set: 'jis0208' | 'jis0212'): string {
  const euc: number[] = []
  for (let at = 0; at < bytes.length; at++) {
    const first = bytes[at] as number
    if (first <= 0x20 || first >= 0x7f) {
      euc.push(first)
      continue
    }
    if (set === 'jis0212') euc.push(0x8f)
    euc.push(first | 0x80, (bytes[++at] ?? 0) | 0x80)
  }
  return decode('euc-jp', Uint8Array.from(euc))
}
