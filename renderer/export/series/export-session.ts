import { fromHost } from '../job/export-failure.ts'

/**
 * Runs an export that sends its files to the host in pieces. The host keeps these in a folder, which is removed in the
 * end even if the export fails.
 */
export async function inExportSession<T>(work: (sessionId: string) => Promise<T>): Promise<T> {
  const sessionId = await fromHost(vexa.beginExportSession())
  try {
    return await work(sessionId)
  } finally {
    await vexa.cancelExportSession(sessionId)
  }
}
