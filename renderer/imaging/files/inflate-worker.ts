import { inflateFile } from './inflate-file.ts'

export type FileToInflate = { readonly file: Uint8Array<ArrayBuffer>; readonly reply: MessagePort }

addEventListener('message', ({ data: { file, reply } }: MessageEvent<FileToInflate>) => {
  inflateFile(file).then(
    (inflated) => reply.postMessage(inflated, [inflated.buffer]),
    (error: unknown) => reply.postMessage(error),
  )
})

// The page does the work itself when the script of a worker gets lost on the way.
postMessage('ready')
