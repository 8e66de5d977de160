import type { FileFilter } from '#bridge/channels.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { fromHost } from './export-failure.ts'
import type { SavedReply } from './export-job.ts'

/** Asks the user where to save the file. An export that is cancelled meanwhile saves nothing, whatever he answers. */
export async function saveFile(data: Uint8Array, name: string, filter: FileFilter, signal: AbortSignal): Promise<SavedReply> {
  const id = crypto.randomUUID()
  try {
    return await untilAborted(signal, fromHost(vexa.saveExportFile(data, name, [filter], id)))
  } finally {
    if (signal.aborted) await vexa.cancelExportSession(id)
  }
}
