/**
 * On Linux names are bytes, and old discs and archives have theirs in the character set of their country. Where they are
 * no UTF-8, each byte beyond ASCII stands in the program's texts as half a surrogate pair, which no other name holds, and
 * is a byte again for the system.
 */
import { isUtf8 } from 'node:buffer'

const BYTE_MARK = 0xdc00
/** Bytes beyond ASCII alone: a page could hide a slash in another half, which only the system would see. */
const HALF_PAIR = /[\uDC80-\uDCFF]/u

/** A name, or a path, that the system has given as bytes. Each folder on the way may have its own character set. */
export function nameOfBytes(bytes: Buffer): string {
  const text = bytes.toString()
  if (!text.includes('\uFFFD') || isUtf8(bytes)) return text
  const names = bytes.toString('latin1').split('/')
  return names.map((name) => {
    const own = Buffer.from(name, 'latin1')
    return isUtf8(own) ? own.toString() : Array.from(own, (byte) => String.fromCharCode(byte < 0x80 ? byte : BYTE_MARK + byte)).join('')
  }).join('/')
}

/** The path for the system's calls. Windows has no names in bytes, and would take `\??\` before some for the way to any server. */
export function systemPath(file: string): string | Buffer {
  if (process.platform === 'win32' || !HALF_PAIR.test(file)) return file
  return Buffer.concat(Array.from(file, (character) => {
    return HALF_PAIR.test(character) ? Buffer.of(character.charCodeAt(0) - BYTE_MARK) : Buffer.from(character)
  }))
}
