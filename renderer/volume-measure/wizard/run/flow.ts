/** Reads and changes the state of the semi-automatic method for one lesion, and reports its use. */
import { isCt } from '#shared/images/modality.ts'
import { reportUsage, type VolumeMeasureStep } from '../../../analytics/index.ts'
import { changeLesion, newWizard, type LesionList, type Wizard } from '../../../lesions/index.ts'
import { measuredSeriesOf, type MeasuredCell } from '../../measured/measured-cell.ts'
import { nextWizard, type WizardEvent } from './next-wizard.ts'

export type Flow = {
  readonly cell: MeasuredCell
  readonly lesionId: string
}

const modalityOf = ({ cell }: Flow) => measuredSeriesOf(cell.listed.getState()).modality

/** True if the values of the series are Hounsfield units. */
export const isInHu = (flow: Flow): boolean => isCt(modalityOf(flow))

export const lesionOf = ({ lesions }: LesionList, { lesionId }: Flow) => lesions.find(({ id }) => id === lesionId)

const beginnings = { ct: newWizard(true), others: newWizard(false) }

/**
 * Answers the state of the method. Before its first step, this is the same object each time, so that components are not
 * drawn anew.
 */
export const wizardIn = (list: LesionList, flow: Flow): Wizard =>
  lesionOf(list, flow)?.wizard ?? (isInHu(flow) ? beginnings.ct : beginnings.others)

export const wizardOf = (flow: Flow): Wizard => wizardIn(flow.cell.lesions.getState(), flow)

export function tell(flow: Flow, event: WizardEvent): void {
  const before = wizardOf(flow)
  const after = nextWizard(before, event)
  flow.cell.lesions.setState((list) => changeLesion(list, flow.lesionId, (lesion) => ({ ...lesion, wizard: after })))
  const report = reportOf(event, before, after)
  if (report) reportStep(flow, report)
}

type Report = Omit<VolumeMeasureStep, 'type' | 'method' | 'modality'>

export function reportStep(flow: Flow, report: Report): void {
  const modality = modalityOf(flow)
  reportUsage({ type: 'volumeMeasured', method: 'auto', ...(modality && { modality }), ...report })
}

const widthOf = ({ low, high }: { readonly low: number; readonly high: number }) => high - low

export function reportOf({ type }: WizardEvent, before: Wizard, after: Wizard): Report | undefined {
  if (type === 'seedPicked') return { step: 'seed_picked' }
  if (type === 'grown') return { step: 'segmentation_done', slices: after.grownSlices }
  // Only the first box is reported, not one that replaces it.
  if (after.busy === 'drawingBox' && before.busy !== 'drawingBox' && !before.box) return { step: 'box_set' }
  if (before.suggested && !after.suggested && after.range) {
    return { step: 'range_adjusted', rangeDirection: widthOf(after.range) < widthOf(before.suggested) ? 'narrower' : 'wider' }
  }
  return undefined
}
