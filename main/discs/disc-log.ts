/** ORVELLE_DISC_LOG=1 writes down what is read from discs and when, for whoever looks into a slow one. */
import { appendFileSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { userDataFolder } from '../core/user-data-folder.ts'

const isOn = Boolean(process.env.ORVELLE_DISC_LOG)
let logFile: string | undefined

export function logDisc(event: string, fields: Readonly<Record<string, unknown>>): void {
  if (!isOn) return
  if (!logFile) {
    const folder = path.join(userDataFolder(), 'logs', 'cd-perf')
    mkdirSync(folder, { recursive: true })
    logFile = path.join(folder, `session-${Date.now()}.jsonl`)
  }
  appendFileSync(logFile, `${JSON.stringify({ t: Date.now(), event, ...fields })}\n`)
}
