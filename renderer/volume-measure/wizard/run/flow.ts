/** Reads and changes the state of the semi-automatic method for one lesion, and reports its use. */
import { isCt } from '#shared/images/modality.ts'
import { reportUsage, type VolumeMeasureStep } from '../../../analytics/index.ts'
import { cellView } from '../../../imaging/index.ts'
import { activateLesion, changeLesion, newWizard, type LesionList, type Wizard } from '../../../lesions/index.ts'
import { recordOwnStep } from '../../../tools/index.ts'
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

const putWizard = ({ cell, lesionId }: Flow, wizard: Wizard): void =>
  cell.lesions.setState((list) => changeLesion(list, lesionId, (lesion) => ({ ...lesion, wizard })))

export function tell(flow: Flow, event: WizardEvent): void {
  const before = wizardOf(flow)
  const after = nextWizard(before, event)
  putWizard(flow, after)
  const report = reportOf(event, before, after)
  if (report) reportStep(flow, report)
}

type Reversal = Parameters<typeof recordOwnStep>[1]

/** The panel may be closed by now, and the lesion reset or measured by another method. */
function canShow(flow: Flow): boolean {
  const lesion = lesionOf(flow.cell.lesions.getState(), flow)
  return flow.cell.tools.isLent() && lesion?.method === 'auto' && lesion.wizard !== null
}

/** Tells that the user has set the seed or the box. That is a step for undo, which leads back to how it was `before`. */
export function tellSet(flow: Flow, event: WizardEvent, before = wizardOf(flow)): void {
  tell(flow, event)
  // A mere click draws no box.
  if (wizardOf(flow).busy) return
  const backTo = (wizard: Wizard): Reversal => () => {
    const now = wizardOf(flow)
    putWizard(flow, wizard)
    flow.cell.lesions.setState((list) => activateLesion(list, flow.lesionId))
    return backTo(now)
  }
  recordOwnStep(cellView(flow.cell.viewportId)?.imageIds() ?? [], backTo(before), () => canShow(flow))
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
