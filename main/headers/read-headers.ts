import type { HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { parseBatchSize, parseHeaders } from './parse-pool.ts'

export type HeaderFile = { readonly filePath: string }

/** Enough to keep all workers busy while the host is at something else; more only wait. */
const LANES = 16

/** Reads the headers in order, many at a time, while the list of files still grows. */
export async function readHeaders<F extends HeaderFile>(
  batches: AsyncIterable<readonly F[]> | Iterable<readonly F[]>,
  signal: AbortSignal,
  onHeader: (file: F, result: HeaderParseResult) => void,
): Promise<void> {
  const source = Symbol.asyncIterator in batches ? batches[Symbol.asyncIterator]() : batches[Symbol.iterator]()
  let batch: readonly F[] = []
  let next = 0
  let loading: Promise<boolean> | undefined
  let upcoming = source.next()

  const load = async () => {
    const { done, value } = await upcoming
    batch = done ? [] : value
    // The next files are listed while these are read. Should that fail, the next `load` throws the error; until then it must
    // not count as unhandled, which would end the program.
    upcoming = source.next()
    Promise.resolve(upcoming).catch(() => {})
    next = 0
    loading = undefined
    return !done
  }

  const lane = async () => {
    for (;;) {
      while (next >= batch.length) if (!(await (loading ??= load()))) return
      const files = batch.slice(next, (next += parseBatchSize()))
      const results = await parseHeaders(files.map(({ filePath }) => filePath), signal)
      for (const [index, file] of files.entries()) {
        signal.throwIfAborted()
        onHeader(file, results[index] as HeaderParseResult)
      }
    }
  }
  try {
    await Promise.all(Array.from({ length: LANES }, lane))
  } finally {
    // A walk that is left in the middle of a folder must still close it.
    void source.return?.()
  }
}
