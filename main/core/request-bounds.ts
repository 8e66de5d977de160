/**
 * The most that one request of a page may hold, so that no handler meets a size that it cannot bear. Each handler still
 * checks what the values mean.
 */
import type { RequestChannel } from '#bridge/channels.ts'
import { MAX_PATH_CHARS } from '#shared/settings/limits.ts'

type Bounds = {
  /** The longest text. */
  readonly textChars: number
  /** All members of all lists and records together. */
  readonly values: number
  /** Whether it may hold bytes. Their number is limited by the connection. */
  readonly bytes: boolean
}

/** Most requests carry a path or an identifier, or a list of them. */
const USUAL: Bounds = { textChars: MAX_PATH_CHARS, values: 20_000, bytes: false }
/** These requests carry all that the headers of a whole series say. */
const SERIES = { textChars: 1024 * 1024, values: 2_000_000 }
const FILE = { bytes: true }

const OTHERS: { readonly [C in RequestChannel]?: Partial<Bounds> } = {
  'viewer:openMprWindow': SERIES,
  'viewer:openVolume3dWindow': SERIES,
  'viewer:openSegmentationWindow': SERIES,
  'viewer:openCurvedMprWindow': SERIES,
  // Large enough for more outlines than a study may have: the store refuses those with a reason that the page can show.
  'volumeMeasure:apply': { values: 20_000_000 },
  // The address of a mail to the support holds the whole text of the mail.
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
  // The list grows while it is gone through. Recursion would fail on a request that nests very deeply.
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
