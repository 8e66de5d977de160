/**
 * Short names for series whose description names a well-known sequence. A wrong name is worse than a long one: where a
 * description leaves doubt, it is shown as it is.
 */
import { isCt, isMr } from '#shared/images/modality.ts'

/** Several names may fit a description, and the first one counts. One that is undefined means that none of the others holds. */
type Names = readonly (readonly [label: string | undefined, pattern: RegExp, when?: 'without contrast'])[]

const MR: Names = [
  ['FLAIR', /^(?!.*\bt1).*\b(flair|dark fluid)\b/i],
  ['SWI', /\b(swi|swan|venbold|suscept\w*)\b/i],
  // "DWI ADC" is an ADC map.
  ['ADC', /\badc\b|apparent\s+diff/i],
  // What was computed from other images has no weighting. Spelt like this, "mIP" shows the lowest values.
  [undefined, /\b(maps?|mapping|fa|sub)\b/i],
  [undefined, /\bmIP\b/],
  ['DWI', /\b(dwi|diff|diffusion)\b/i],
  ['TOF', /\btof\b/i],
  ['TOF', /^(?!.*\bpc\b).*\b(mra|angio)\b/i, 'without contrast'],
  ['MIP', /\bmip\b/i],
  ['Localizer', /\b(localizer|loc|scout|survey|3\s*plane)\b/i],
  // Two weightings, or a weighting and a vertebra.
  [undefined, /\bs?(t1|t2|pd)w?i?\b.*\bs?(?!\1)(t1|t2|pd)w?i?\b/i],
  ['PD', /\bs?pdw?i?\b|proton\s+density/i],
  ['T1', /\bs?t1w?i?\b/i],
  ['T2*', /\bs?t2w?\s?(\*|star\b)/i],
  ['T2', /\bs?t2w?i?\b/i],
  // The names below only tell which weighting is usual, and this description has something else to say about it.
  [undefined, /t1|t2|pd|\b(stir|cine)\b/i],
  ['T1', /\b(mprage|spgr|bravo|flash)\b/i],
  // Joints and discs have a space too.
  ['T2', /^(3d )?space\b|\b(cube|vista|tse|fse)\b/i, 'without contrast'],
]

/** Here "flash" is a way to scan, "T1" a vertebra, and an "angio" no time of flight. */
const CT: Names = [
  ['MIP', /\bmip\b/i],
  ['Localizer', /\b(localizer|scout)\b/i],
]

const GIVEN_WITH_CONTRAST = new Set(['T1', 'T2', 'T2*', 'FLAIR', 'PD', 'TOF'])
/** Words that say, before a word for contrast medium, that none was given, as in "Pre Gad". */
const WITHOUT = /\b(pre|non|no|without|wo|w o)\s+(?:contrast\s+)?/
/** Words for contrast medium. The Turkish "kontrastsız" means that none was given. */
const WITH = /\+\s*c\b|\bc\s*\+|\b(?:ce|gad|gado|gadolinium|gd)\b|post\s*con|\benhanc|\bkontrast(?!s[ıiI]z)/
const CONTRAST = new RegExp(`(?<!${WITHOUT.source})(?:${WITH.source})`, 'i')
/** "Post" alone may mean after contrast medium, after an operation or at the back. "KM" is contrast medium, given or not. */
const UNCLEAR = /\b(post|km|ivkm)\b/i
/** Two parts of the spine in one series, as in "C+T". */
const SPINE = /\b[ctl]( ?)\+\1[ctl]\b/gi

function shortSeriesLabel(description: string, modality: string | undefined): string | undefined {
  const names = isMr(modality) ? MR : isCt(modality) ? CT : []
  const words = description.replace(/[_\-/\s]+/g, ' ').replace(SPINE, '').trim()
  const hasContrast = CONTRAST.test(words)
  const label = names.find(([, pattern, when]) => pattern.test(words) && !(when && hasContrast))?.[0]
  if (!label || !GIVEN_WITH_CONTRAST.has(label)) return label
  if (hasContrast) return `${label}+C`
  return UNCLEAR.test(words) ? undefined : label
}

export function displaySeriesLabel(
  { seriesDescription, modality }: { readonly seriesDescription?: string; readonly modality?: string },
  fallback = '',
): string {
  const trimmed = seriesDescription?.trim()
  return trimmed ? (shortSeriesLabel(trimmed, modality) ?? trimmed) : fallback
}
