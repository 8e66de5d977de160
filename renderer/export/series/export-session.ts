import { fromHost } from '../job/export-failure.ts'

/** The host keeps a folder for what comes piece by piece, and removes it afterwards, whatever the outcome. */
export async function inExportSession<T>(work: (sessionId: string) => Promise<T>): Promise<T> {
  const sessionId = await fromHost(vexa.beginExportSession())
  try {
    return await work(sessionId)
  } finally {
    await vexa.cancelExportSession(sessionId)
  }
}
