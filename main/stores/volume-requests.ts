/** Answers pages that load or change the saved lesion results of a study. */
import { localDataGuard } from '../core/local-data-guard.ts'
import { handle } from '../core/requests.ts'
import { parseOwner } from './lesion-owner.ts'
import { applyVolumeMeasurementsOp, emptyLoad, loadVolumeMeasurements, parseVolumeStoreOp } from './volume-store.ts'

export function registerVolumeMeasureRequests() {
  return handle({
    'volumeMeasure:load': async (study) => {
      const owner = parseOwner(study)
      return owner ? loadVolumeMeasurements(owner) : emptyLoad('missing')
    },

    'volumeMeasure:apply': async (study, change) => {
      const owner = parseOwner(study)
      if (!owner) return { ok: false, code: 'invalid' }
      if (!localDataGuard()()) return { ok: false, code: 'write_failed' }
      const op = parseVolumeStoreOp(change)
      return op ? applyVolumeMeasurementsOp(owner, op) : { ok: false, code: 'invalid' }
    },
  })
}
