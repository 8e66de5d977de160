/** The leads of a standard ECG, and where each stands on the page. */

type Lead = keyof typeof GRID_SLOT

/** The row and the column of each lead. Each column shows another part of the recording. */
export const GRID_SLOT = {
  I: [0, 0], aVR: [0, 1], V1: [0, 2], V4: [0, 3],
  II: [1, 0], aVL: [1, 1], V2: [1, 2], V5: [1, 3],
  III: [2, 0], aVF: [2, 1], V3: [2, 2], V6: [2, 3],
} as const

/** Leads whose names are not known are taken in this order. */
const STANDARD_ORDER: readonly Lead[] = ['I', 'II', 'III', 'aVR', 'aVL', 'aVF', 'V1', 'V2', 'V3', 'V4', 'V5', 'V6']

const LEAD_BY_NAME = new Map(STANDARD_ORDER.map((lead) => [lead.toUpperCase(), lead]))

/** Recognises a lead by names such as "aVR", "Lead aVR", "v 1" or "Lead I (Einthoven)". */
export function canonicalLeadLabel(label: string): Lead | undefined {
  const name = label.replaceAll('\0', '').trim().toUpperCase()
  return LEAD_BY_NAME.get(name.replace(/^LEAD\s+/, '').replace(/\(.*\)$/, '').replaceAll(/\s+/g, ''))
}

/**
 * The lead of each of the twelve channels: by name if every channel has one, and otherwise by position. Answers
 * undefined for any other number of channels.
 */
export function standardLeads(labels: readonly string[]): readonly Lead[] | undefined {
  if (labels.length !== STANDARD_ORDER.length) return undefined
  const named = labels.flatMap((label) => canonicalLeadLabel(label) ?? [])
  return new Set(named).size === labels.length ? named : STANDARD_ORDER
}
