/** Answers pages that save files. The user alone decides where a file goes. */
import { randomUUID } from 'node:crypto'
import { copyFile, constants, readdir, writeFile } from 'node:fs/promises'
import { inspect } from 'node:util'
import type { FileFilter, SaveExportReply } from '#bridge/channels.ts'
import { redactLogText } from '#shared/errors/log-text.ts'
import type { Desktop } from '../core/desktop.ts'
import { tMain } from '../core/host-texts.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { askingPage, handle } from '../core/requests.ts'
import { getWindowOfPage } from '../core/window-registry.ts'
import { askDestination, endingWith } from './ask-destination.ts'
import {
  beginExportSession, cancelExportSession, inExportSession, videoFile, writeExportFrame, writeVideoChunk,
  type ExportSession,
} from './export-sessions.ts'
import { failureText } from './failure-text.ts'
import { isWholeMp4 } from './mp4-file.ts'
import { replaceFile } from './replace-file.ts'
import {
  asBytes, asChunkPosition, asRecord, asSaveOptions, asSessionId, asText, MAX_EXPORT_FRAME_BYTES, MAX_NAME_CHARS,
  MAX_SAVE_FILE_BYTES,
} from './request-fields.ts'
import { writeZip } from './write-zip.ts'

type Saving = {
  readonly title: string
  readonly defaultName: string
  readonly filters: readonly FileFilter[]
  /** Writes the file under the name that it is given. */
  readonly write: (temporary: string) => Promise<unknown>
  /** When it is aborted, the user is no longer asked, and the file is not saved. */
  readonly signal: AbortSignal
}

const CANCELED = { ok: false, canceled: true } as const

/** Counts the failure, and answers what the page tells the user. */
function notSaved(error: unknown, text: string): SaveExportReply {
  console.error('[export] not saved:', (error as NodeJS.ErrnoException).code ?? redactLogText(inspect(error)))
  reportMainIssue('export_frame_failed')
  return { ok: false, error: text }
}

async function save(desktop: Desktop, { write, ...question }: Saving): Promise<SaveExportReply> {
  const { signal } = question
  try {
    const filePath = await askDestination(desktop, question)
    if (!filePath) return CANCELED
    await replaceFile(filePath, write, signal)
    return { ok: true, filePath }
  } catch (error) {
    if (signal.aborted) return CANCELED
    return notSaved(error, await failureText(error))
  }
}

/**
 * Saves what took long to capture. If the place turns out to be full or read-only, the user can choose another one. He knows of the
 * failure then, so that the page need not tell him again.
 */
async function saveCaptured(desktop: Desktop, saving: Saving): Promise<SaveExportReply> {
  const owner = getWindowOfPage(askingPage().id)
  const buttons = [tMain('dialog.choosePlace'), tMain('dialog.cancel')]
  for (;;) {
    const reply = await save(desktop, saving)
    if (!('error' in reply)) return reply
    const answer = await desktop.showMessage(owner, { kind: 'question', title: saving.title, message: reply.error, buttons }, endingWith(saving.signal))
    if (answer !== 0 || saving.signal.aborted) return CANCELED
  }
}

async function saveVideo(desktop: Desktop, session: ExportSession, options: ReturnType<typeof asSaveOptions>): Promise<SaveExportReply> {
  const isMp4 = options.defaultName.endsWith('.mp4')
  const isComplete = session.bytes > 0 && (!isMp4 || (await isWholeMp4(videoFile(session)).catch(() => false)))
  if (!isComplete) return { ok: false, error: tMain('exportErrors.videoRecordingFailed') }
  return saveCaptured(desktop, {
    title: tMain('dialog.saveExportTitle'),
    ...options,
    write: (temporary) => copyFile(videoFile(session), temporary, constants.COPYFILE_EXCL),
    signal: session.signal,
  })
}

async function saveZip(desktop: Desktop, { dir, signal }: ExportSession, name: string): Promise<SaveExportReply> {
  const files = await readdir(dir).catch((error: Error) => error)
  if (files instanceof Error) return notSaved(files, tMain('exportErrors.temporaryFiles'))
  if (files.length === 0) return { ok: false, error: tMain('exportErrors.noFramesArchive') }
  return saveCaptured(desktop, {
    title: tMain('dialog.saveZipTitle'),
    defaultName: name.endsWith('.zip') ? name : `${name}.zip`,
    filters: [{ name: tMain('dialog.saveZipFilter'), extensions: ['zip'] }],
    write: (temporary) => writeZip(dir, temporary, signal),
    signal,
  })
}

/** The page shows the message of the error to the user, so an error of the temporary folder gets a text that he understands. */
async function inWords<T>(writing: Promise<T>): Promise<T> {
  return writing.catch((error: NodeJS.ErrnoException) => {
    throw error.code ? new Error(tMain('exportErrors.temporaryFiles')) : error
  })
}

/** What ends the saving of each single file. It needs no folder, so that it also works where the system's drive is full. */
const singleFiles = new Map<string, AbortController>()

export function registerExportRequests(desktop: Desktop) {
  return handle({
    'export:saveFile': (request) => {
      const options = asSaveOptions(request)
      const data = asBytes(request.data, MAX_SAVE_FILE_BYTES)
      const id = asSessionId(request.sessionId ?? randomUUID())
      const end = new AbortController()
      singleFiles.set(id, end)
      const write = (temporary: string) => writeFile(temporary, data, { flag: 'wx' })
      return save(desktop, { title: tMain('dialog.saveExportTitle'), ...options, write, signal: end.signal }).finally(() => singleFiles.delete(id))
    },
    'export:beginSession': () => inWords(beginExportSession()),
    'export:writeFrame': (request) => {
      const { sessionId, fileName, data } = asRecord(request)
      const bytes = asBytes(data, MAX_EXPORT_FRAME_BYTES)
      return inWords(writeExportFrame(asSessionId(sessionId), asText(fileName, MAX_NAME_CHARS), bytes))
    },
    'export:videoChunk': (request) => {
      const { sessionId, position, data } = asRecord(request)
      const bytes = asBytes(data, MAX_EXPORT_FRAME_BYTES)
      return inWords(writeVideoChunk(asSessionId(sessionId), asChunkPosition(position, bytes.length), bytes))
    },
    'export:finalizeVideo': async (id, request) => {
      const options = asSaveOptions(request)
      const reply = await inExportSession(asSessionId(id), (session) => saveVideo(desktop, session, options))
      return reply ?? { ok: false, error: tMain('exportErrors.videoRecordingFailed') }
    },
    'export:cancelSession': (id) => {
      singleFiles.get(asSessionId(id))?.abort()
      return cancelExportSession(id)
    },
    'export:finalizeZip': async (request) => {
      const { sessionId, defaultName } = asRecord(request)
      const id = asSessionId(sessionId)
      const name = asText(defaultName, MAX_NAME_CHARS)
      const reply = await inExportSession(id, (session) => saveZip(desktop, session, name)).finally(() => cancelExportSession(id))
      if (!reply) return { ok: false, error: tMain('exportErrors.sessionNotFound') }
      return reply.ok ? { ok: true } : reply
    },
  })
}
