/** A process that parses headers: it gets a list of files and answers a result for each, in the same order. */
import { parseFileHeaderSync, type HeaderParseResult } from './parse-file.ts'

/** Told by the host; short, since every file sends one. */
export type ParseRequest = readonly (readonly [filePath: string, directoryRecordOrder?: number])[]
export type ParseReply = 'ready' | readonly HeaderParseResult[]

const answer = process.send?.bind(process)
if (!answer) throw new Error('The header parser is started by the host')

process.on('message', (files: ParseRequest) => {
  answer(files.map(([filePath, order]) => parseFileHeaderSync(filePath, order)))
})
// The host may have ended meanwhile.
if (process.connected) answer('ready')
