/** A cell to measure lesions in, without a picture. */
import { createStore } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { newCellLesions } from '../renderer/lesions/index.ts'
import { NOTHING_LOADED } from '../renderer/viewer/loading/series-load.ts'
import { createCellTools } from '../renderer/viewer/cell/cell-tools.ts'
import type { MeasuredCell } from '../renderer/volume-measure/measured/measured-cell.ts'

export function measuredCell(instances: readonly InstanceRecord[] = [], viewportId = 'cell'): MeasuredCell {
  const series = { seriesInstanceUID: '2', modality: 'CT', instances }
  const study = { studyInstanceUID: '1', key: '1', series: [series], presentationStates: [], keyObjects: [] }
  return {
    viewportId,
    seriesUID: '2',
    listed: createStore(() => ({ patient: { patientKey: 'patient', studies: [study] }, study, series })),
    lesions: createStore(() => newCellLesions(viewportId)),
    tools: createCellTools(viewportId),
    loader: { state: createStore(() => NOTHING_LOADED) },
    goTo: () => Promise.resolve(true),
  }
}
