/**
 * The most that one request of a page may hold, whatever its channel, so that no handler meets a size that it cannot
 * bear. What the values mean is for each handler to judge.
 */
import type { RequestChannel } from '#bridge/channels.ts'
import { MAX_PATH_CHARS } from '#shared/settings/limits.ts'

type Bounds = {
  /** Of each text. */
  readonly textChars: number
  /** All members of all lists and records together. */
  readonly values: number
  /** Whether it may hold bytes; how many, the connection limits. */
  readonly bytes: boolean
}

/** Paths and identifiers, or a list of them. */
const USUAL: Bounds = { textChars: MAX_PATH_CHARS, values: 20_000, bytes: false }
/** All that the headers of a whole series say. */
const SERIES = { textChars: 1024 * 1024, values: 2_000_000 }
const FILE = { bytes: true }

const OTHERS: { readonly [C in RequestChannel]?: Partial<Bounds> } = {
  'viewer:openMprWindow': SERIES,
  'viewer:openVolume3dWindow': SERIES,
  'viewer:openSegmentationWindow': SERIES,
  'viewer:openCurvedMprWindow': SERIES,
  // More outlines than a study may have, which the store itself answers.
  'volumeMeasure:apply': { values: 20_000_000 },
  // A mail to the support.
  'shell:openExternal': { textChars: 64 * 1024 },
  'clipboard:writeImage': FILE,
  'export:saveFile': FILE,
  'export:writeFrame': FILE,
  'export:videoChunk': FILE,
}

export function assertWithinBounds(channel: string, args: readonly unknown[]): void {
  const { textChars, values, bytes } = { ...USUAL, ...OTHERS[channel as RequestChannel] }
  const refuse = () => {
    throw new Error('REQUEST_TOO_LARGE')
  }
  const holders: object[] = [args]
  let count = 0
  // The list grows while it is gone through: nothing here may nest too deeply either.
  for (const holder of holders) {
    const members: readonly unknown[] = Array.isArray(holder) ? holder : Object.values(holder)
    count += members.length
    if (count > values) refuse()
    for (const member of members) {
      if (typeof member === 'string' && member.length > textChars) refuse()
      if (typeof member !== 'object' || member === null) continue
      if (!(member instanceof Uint8Array)) holders.push(member)
      else if (!bytes) refuse()
    }
  }
}
