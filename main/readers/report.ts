/** The content of a structured report as a tree of ready texts. */
import { eachItem, firstItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getNumberArray, getString } from '#shared/dicom/dicom-values.ts'
import { kindOfSopClass } from '#shared/images/instance-predicates.ts'
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import { MAX_SR_DEPTH, MAX_SR_NODES } from '#shared/settings/limits.ts'
import type { ImageReference, KeyObjectRefsResult, ObjectFailure, ReferenceKind, ReportNode, StructuredReport, StructuredReportResult } from '#shared/dicom/object-records.ts'
import { parseObject } from './parse-object.ts'
import { capString, codeLabel, measurement, textForValueType } from './report-texts.ts'

const SOP_CLASS = 0x00080016
const CODE_VALUE = 0x00080100
const CODING_SCHEME = 0x00080102
const REFERENCED_INSTANCE = 0x00081155
const REFERENCED_FRAMES = 0x00081160
const REFERENCED_SOP = 0x00081199
const RELATIONSHIP = 0x0040a010
const VALUE_TYPE = 0x0040a040
const CONCEPT_NAME = 0x0040a043
const CONTINUITY = 0x0040a050
const CONTENT = 0x0040a730

const REFERENCE_KINDS: ReadonlyMap<string, ReferenceKind> = new Map<string, ReferenceKind>([
  ['IMAGE', 'image'],
  ['COMPOSITE', 'composite'],
  ['WAVEFORM', 'waveform'],
  ['SCOORD', 'coordinates'],
  ['SCOORD3D', 'coordinates'],
  ['TCOORD', 'coordinates'],
])

/** What a list is called that names images because something is wrong with them, by the code of its title. */
const WARNINGS: ReadonlyMap<string | undefined, string> = new Map([
  ['113001', 'Rejected for Quality Reasons'],
  ['113010', 'Quality Issue'],
  ['113037', 'Rejected for Patient Safety Reasons'],
  ['113038', 'Incorrect Modality Worklist Entry'],
  ['113039', 'Data Retention Policy Expired'],
])

/** Nodes read so far, and whether the report has more than may be read. */
type Progress = { nodes: number; truncated: boolean }

export function extractReport(bytes: Uint8Array): StructuredReportResult {
  const dataSet = open(bytes, 'report')
  return 'ok' in dataSet ? dataSet : buildTree(dataSet)
}

/** The images that a selection of key images names. */
export function extractKeyObjectRefs(bytes: Uint8Array): KeyObjectRefsResult {
  const dataSet = open(bytes, 'keyObject')
  if ('ok' in dataSet) return dataSet
  const { title, nodes } = buildTree(dataSet)
  const images = imageReferences(nodes)
  const name = firstItem(dataSet, CONCEPT_NAME)
  const code = name && getString(name, CODE_VALUE)
  const warning = name && getString(name, CODING_SCHEME) === 'DCM' ? WARNINGS.get(code) : undefined
  return {
    ok: true,
    sopInstanceUIDs: [...new Set(images.map(({ sopInstanceUID }) => sopInstanceUID))],
    images,
    // A title without words is its bare code, which tells the user nothing.
    label: title === code ? (warning ?? null) : title,
    // Some makers have codes of their own for this.
    isWarning: warning !== undefined || /\breject/i.test(title ?? ''),
  }
}

function open(bytes: Uint8Array, kind: InstanceKind): DicomDataSet | ObjectFailure<'readFailed' | 'notReport'> {
  const dataSet = parseObject(bytes)
  if (!dataSet) return { ok: false, error: 'readFailed' }
  return kindOfSopClass(getString(dataSet, SOP_CLASS)) === kind ? dataSet : { ok: false, error: 'notReport' }
}

/** The file itself is the outermost container: its name is the title, its content the top of the tree. */
function buildTree(dataSet: DicomDataSet): StructuredReport {
  const progress: Progress = { nodes: 0, truncated: false }
  const title = capString(codeLabel(dataSet, CONCEPT_NAME)) ?? null
  const nodes = walkItems(dataSet, 1, progress)
  return { ok: true, title, nodes, truncated: progress.truncated }
}

/** Reads the items that stand below an item, and all that stand below those. */
function walkItems(parent: DicomDataSet, depth: number, progress: Progress): ReportNode[] {
  const nodes: ReportNode[] = []
  for (const item of eachItem(parent, CONTENT)) {
    const valueType = getString(item, VALUE_TYPE)?.toUpperCase()
    // An item without a type holds no value, but refers to another item.
    if (valueType === undefined) continue
    if (depth > MAX_SR_DEPTH || progress.nodes === MAX_SR_NODES) {
      progress.truncated = true
      break
    }
    progress.nodes++
    nodes.push(parseItem(item, valueType, depth, progress))
  }
  return nodes
}

function parseItem(item: DicomDataSet, valueType: string, depth: number, progress: Progress): ReportNode {
  const common = {
    label: capString(codeLabel(item, CONCEPT_NAME)) ?? null,
    relationship: capString(getString(item, RELATIONSHIP)) ?? null,
  }
  // What stands below a number or a text says where and how it holds: left or right, measured or estimated, "no".
  const children = walkItems(item, depth + 1, progress)
  if (valueType === 'CONTAINER') return { type: 'container', ...common, continuity: capString(getString(item, CONTINUITY)) ?? null, children }
  if (valueType === 'NUM') return { type: 'num', ...common, ...measurement(item), children }
  const refKind = REFERENCE_KINDS.get(valueType)
  if (refKind) return { type: 'reference', ...common, refKind, ...referencedInstance(item, refKind), children }
  const text = textForValueType(item, valueType)
  return text === undefined
    ? { type: 'unsupported', ...common, valueType: capString(valueType) ?? '', children }
    : { type: 'text', ...common, text, children }
}

function referencedInstance(item: DicomDataSet, kind: ReferenceKind): { sopInstanceUID?: string; frames?: readonly number[] } {
  const reference = kind === 'coordinates' ? undefined : firstItem(item, REFERENCED_SOP)
  const sopInstanceUID = reference && getString(reference, REFERENCED_INSTANCE)
  const frames = reference && getNumberArray(reference, REFERENCED_FRAMES)
  return sopInstanceUID ? { sopInstanceUID, ...(frames ? { frames } : {}) } : {}
}

function imageReferences(nodes: readonly ReportNode[]): ImageReference[] {
  return nodes.flatMap((node) => {
    const below = imageReferences(node.children)
    if (node.type !== 'reference' || (node.refKind !== 'image' && node.refKind !== 'composite')) return below
    const { sopInstanceUID, frames } = node
    return sopInstanceUID ? [{ sopInstanceUID, ...(frames ? { frames } : {}) }, ...below] : below
  })
}
