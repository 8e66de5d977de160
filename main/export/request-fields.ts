/** Checks what a page sends with an export. A single field that is not valid refuses the whole request. */
import type { FileFilter } from '#bridge/channels.ts'
import { isPlainRecord, type PlainRecord } from '#shared/plain-record.ts'

const MiB = 1024 * 1024
const GiB = 1024 * MiB

const MAX_FILTERS = 16
const MAX_EXTENSIONS = 16
const MAX_EXTENSION_CHARS = 10
const MAX_LABEL_CHARS = 100
export const MAX_NAME_CHARS = 255
/** The largest file that a page can save, be it sent whole or, as a video is, in parts. */
export const MAX_SAVE_FILE_BYTES = 16 * GiB
export const MAX_EXPORT_FRAME_BYTES = 512 * MiB

function invalid(): never {
  throw new Error('INVALID_REQUEST')
}

export const asRecord = (value: unknown): PlainRecord => (isPlainRecord(value) ? value : invalid())

export const asText = (value: unknown, maxChars: number): string =>
  typeof value === 'string' && value.length > 0 && value.length <= maxChars ? value : invalid()

const asList = (value: unknown, min: number, max: number): readonly unknown[] =>
  Array.isArray(value) && value.length >= min && value.length <= max ? value : invalid()

export const asBytes = (value: unknown, maxBytes: number): Uint8Array =>
  value instanceof Uint8Array && value.length > 0 && value.length <= maxBytes ? value : invalid()

export const asSessionId = (value: unknown): string => asText(value, MAX_LABEL_CHARS)

function asExtension(value: unknown): string {
  const extension = asText(value, MAX_EXTENSION_CHARS)
  return /^(?:[a-z0-9]+|\*)$/i.test(extension) ? extension : invalid()
}

type SaveOptions = { readonly defaultName: string; readonly filters: readonly FileFilter[] }

export function asSaveOptions(value: unknown): SaveOptions {
  const { defaultName, filters } = asRecord(value)
  return {
    defaultName: asText(defaultName, MAX_NAME_CHARS),
    filters: asList(filters, 0, MAX_FILTERS).map((filter) => {
      const { name, extensions } = asRecord(filter)
      return { name: asText(name, MAX_LABEL_CHARS), extensions: asList(extensions, 1, MAX_EXTENSIONS).map(asExtension) }
    }),
  }
}

/** The offset in the video at which a chunk of so many bytes begins. */
export function asChunkPosition(value: unknown, bytes: number): number {
  const isOffset = Number.isSafeInteger(value) && (value as number) >= 0
  return isOffset && (value as number) + bytes <= MAX_SAVE_FILE_BYTES ? (value as number) : invalid()
}
