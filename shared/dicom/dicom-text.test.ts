/*
 * Decodes raw bytes under given character sets and compares the text: first in a single encoding,
 * then with escape sequences that switch between several, last with padding.
 */
import { expect, test } from 'vitest'
import { decodeDicomText, parseCharacterSets } from './dicom-text.ts'

const bytes = (hex: string): Uint8Array => Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16))
const ascii = (text: string): Uint8Array => Uint8Array.from(text, (character) => character.charCodeAt(0))

// The byte fc cannot stand in UTF-8, so the first row falls back to Latin-1, while c3 bc in the
// next two is valid and wins over the named set.
test.each([
  ['no character set', '', '4afc72676572', 'Jürger'],
  ['no character set, in UTF-8', '', '4ac3bc72676572', 'Jürger'],
  ['a wrong one, in UTF-8', 'ISO_IR 100', '4ac3bc72676572', 'Jürger'],
  ['one outside the table', 'KLINGON', 'e9', 'é'],
  ['untidy writing', '  iso_ir   192 ', 'c3a9', 'é'],
  ['Cyrillic in its escaping form', 'ISO 2022 IR 144', 'bbee', 'Лю'],
  ['half-width katakana', 'ISO 2022 IR 13', 'd4cfc0de', 'ﾔﾏﾀﾞ'],
  ['Chinese whose second bytes look like separators', 'GB18030', 'b35c', '砛'],
])('decodes with %s', (_, characterSet, hex, text) => {
  expect(decodeDicomText(bytes(hex), parseCharacterSets(characterSet))).toBe(text)
})

// After ESC $B the pair ;3 is 3b 33; with the high bits set it becomes bb b3, which EUC-JP reads
// as 山.
test.each([
  ['\\ISO 2022 IR 87', 'Yamada^Tarou=\x1b$B;3ED\x1b(B^\x1b$BB@O:\x1b(B', 'Yamada^Tarou=山田^太郎'],
  ['ISO 2022 IR 6\\ISO 2022 IR 87', '\x1b$B;3ED\x1b(B', '山田'],
  ['ISO 2022 IR 13\\ISO 2022 IR 87', '\xd4\xcf\xc0\xde^\xc0\xdb\xb3=\x1b$B;3ED\x1b(J^\x1b$BB@O:\x1b(J', 'ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎'],
  ['\\ISO 2022 IR 159', '\x1b$(D0!\x1b(B', '丂'],
  ['\\ISO 2022 IR 149', 'Hong=\x1b$)C\xfb\xf3^\x1b$)C\xd1\xce\xd4\xd7', 'Hong=洪^吉洞'],
  // Behind a separator the first character set holds again, until the next escape sequence.
  ['ISO 2022 IR 100\\ISO 2022 IR 144', 'Jos\xe9=\x1b-L\xbb\xee\xda^Jos\xe9', 'José=Люк^José'],
])('follows the escape sequences of %s', (characterSets, text, decoded) => {
  expect(decodeDicomText(ascii(text), parseCharacterSets(characterSets))).toBe(decoded)
})

test('padding is no text', () => {
  expect(decodeDicomText(ascii(' 1.2.3\0'), [])).toBe('1.2.3')
  // Trimming does not strip a zero byte, so that must go first or the blanks before it would stay.
  expect(decodeDicomText(ascii('  \0'), [])).toBeUndefined()
})
