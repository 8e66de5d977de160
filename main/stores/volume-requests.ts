/** Answers pages that load or change the saved lesion results of a study. */
import { localDataGuard } from '../core/local-data-guard.ts'
import { handle } from '../core/requests.ts'
import { parseUid } from './volume-result.ts'
import { applyVolumeMeasurementsOp, emptyLoad, loadVolumeMeasurements, parseVolumeStoreOp } from './volume-store.ts'

export function registerVolumeMeasureRequests(): void {
  handle('volumeMeasure:load', async (study) => {
    const studyUID = parseUid(study)
    return studyUID ? loadVolumeMeasurements(studyUID) : emptyLoad('missing')
  })

  handle('volumeMeasure:apply', async (study, change) => {
    const studyUID = parseUid(study)
    if (!studyUID) return { ok: false, code: 'invalid' }
    if (!localDataGuard()()) return { ok: false, code: 'write_failed' }
    const op = parseVolumeStoreOp(change)
    return op ? applyVolumeMeasurementsOp(studyUID, op) : { ok: false, code: 'invalid' }
  })
}
