/**
 * Short names for series whose description names a well-known sequence. A wrong name is worse than a long one: where a
 * description leaves doubt, it is shown as it is.
 */
import { isMr } from '#shared/images/modality.ts'

/**
 * The first name that fits counts, so that "DWI ADC" is an ADC map. The names of sequences hold for MR alone: elsewhere "T1" is
 * a vertebra and a "survey" an examination of its own.
 */
const NAMES: readonly (readonly [label: string, pattern: RegExp, where?: 'everywhere'])[] = [
  ['FLAIR', /\bflair\b/i],
  ['SWI', /\b(swi(3d)?|swan|venbold|suscept\w*)\b/i],
  ['ADC', /\badc\b|apparent diff/i],
  ['DWI', /\b(dwi|diff|diffusion)\b/i],
  ['TOF', /\btof\b/i],
  ['MIP', /\bmip\b/i, 'everywhere'],
  ['Localizer', /\b(localizer|loc|scout|3 ?plane)\b/i, 'everywhere'],
  ['Localizer', /\bsurvey\b/i],
  ['PD', /\bpd\b|proton density/i],
  ['T1', /\b(t1|mprage|spgr|bravo)\b/i],
  // Neither a FLAIR, which may be called "dark fluid", nor a STIR nor a gradient echo looks like a T2.
  ['T2', /^(?!.*\b(dark fl\w*|da fl|tirm|stir|gre|ffe|merge|medic|(fl|me)[23]d|ha?em\w*)\b).*\bt2\b(?! ?(\*|star\b))/i],
]

/**
 * In "mIP" the small letter stands for the minimum, "C+T", "+ C SPINE", "C7-T1" and "T1-L5" are parts of the spine, and a T1
 * FLAIR shows other things than a FLAIR. An infarct is dark in an ADC map, but bright in an exponential one.
 */
const MISLEADING = [/\bmIP\b/, /\b(exp(onential)?|eadc)\b/i, /\b[cdlt] \+ ([cdlt]|th|(dor|lom|lum|thor|tor)\w*)\b|\+ c spine\b|\b[ct]\d+ [tls]?\d\d?\b(?! min\b| mm\b)/i, /\bt1w?\b.*\bflair\b|\bflair\b.*\bt1w?\b/i]

const GIVEN_WITH_CONTRAST = new Set(['T1', 'T2', 'FLAIR', 'PD', 'TOF'])
const WITHOUT_CONTRAST = /\b(non?|without|w o|pre|ohne|vor)\b|s[ıi]z\b|[öo]nces/i
const WITH_CONTRAST = /\+ c\b|\bc \+|\b(ce|gad|gado|gadolinium|gd)\b|\bpost ?[ck]on|\b(enhanc|kontrast)/i
/** "Post" may also mean after an operation, and "KM" stands for a contrast agent that may not have been given yet. */
const UNCLEAR = /\b(post|contrast|km)\b/i

function shortSeriesLabel(description: string, modality: string | undefined): string | undefined {
  const words = description.replaceAll('+', ' + ').replace(/[\s_/-]+/g, ' ')
  if (MISLEADING.some((pattern) => pattern.test(words))) return undefined
  const label = NAMES.find(([, pattern, where]) => (where ?? isMr(modality)) && pattern.test(words))?.[0]
  if (!label || !GIVEN_WITH_CONTRAST.has(label)) return label
  if (WITHOUT_CONTRAST.test(words)) return undefined
  if (WITH_CONTRAST.test(words)) return `${label}+C`
  return UNCLEAR.test(words) ? undefined : label
}

export function displaySeriesLabel(
  { seriesDescription, modality }: { readonly seriesDescription?: string; readonly modality?: string },
  fallback = '',
): string {
  const trimmed = seriesDescription?.trim()
  return trimmed ? (shortSeriesLabel(trimmed, modality) ?? trimmed) : fallback
}
