/** A thread that parses headers: it gets a list of files and answers a result for each, in the same order. */
import { parentPort } from 'node:worker_threads'
import { packResults } from './packed-results.ts'
import { parseFileHeaderSync } from './parse-file.ts'

/** Paths of files. */
export type ParseRequest = readonly string[]
/** First 'ready', then a text of packed results for each request. */
export type ParseReply = 'ready' | (string & {})

const host = parentPort
if (!host) throw new Error('The header parser is started by the host')

host.on('message', (files: ParseRequest) => {
  host.postMessage(packResults(files.map(parseFileHeaderSync)) satisfies ParseReply)
})
host.postMessage('ready' satisfies ParseReply)
