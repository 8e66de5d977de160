/**
 * Short names for series whose description names a well-known sequence. A wrong name is worse than a long one: where a
 * description leaves doubt, it is shown as it is.
 */
import { isCt, isMr } from '#shared/images/modality.ts'
import { hasContrast } from './contrast-words.ts'

/** Several names may fit a description, and the first one counts. One that is undefined means that none of the others holds. */
type Names = readonly (readonly [label: string | undefined, pattern: RegExp, when?: 'without contrast'])[]

/** Images that were computed from others, or taken to see something else than a weighting: only their own description says what they show. */
const OF_THEIR_OWN: Names[number] = [
  undefined,
  /\b(exp|exponential|eadc|(col)?fa|sub|subtr\w*|cikar\w*|minip|r?cb[fv]|mtt|ttp|molli|look locker|ti scout|lge|late|delayed)\b|(?<!\badc\b.*|apparent diff.*)\b(map(s|ping)?|harita\w*)\b|(?<!\b(in|out|of|opp\w*) )\b(phase|faz)\b/,
]

const MR: Names = [
  OF_THEIR_OWN,
  ['FLAIR', /^(?!.*\bt1).*\b(flair|dark fluid)\b/],
  ['SWI', /\b(swi(p|3d)?|swan|venbold|suscept\w*)\b/],
  // "DWI ADC" is an ADC map.
  ['ADC', /\badc\b|apparent diff/],
  ['DWI', /\b(dwi|diff|diffusion)\b/],
  ['TOF', /\btof\b|time of flight/],
  ['MIP', /\bmip\b/],
  ['Localizer', /\b(localizer|loc|scout|survey|3 ?plane)\b/],
  // Two weightings are none, and vessels are shown in many ways.
  [undefined, /\bs?(t1|t2|pd)w?i?\b.*\bs?(?!\1)(t1|t2|pd)w?i?\b|\b(mra|angio\w*)\b/],
  ['PD', /\bs?pdw?i?\b|proton density/],
  ['T1', /\bs?t1w?i?\b/],
  ['T2*', /\bs?t2w? ?(\*|star\b)/],
  ['T2', /\bs?t2w?i?\b/],
  // The names below only tell which weighting is usual, and this description has something else to say about it.
  [undefined, /t1|t2|pd|\b(stir|dir|cine|vertebrae)\b/],
  ['T1', /\b(mprage|spgr|bravo|flash)\b/],
  // Joints and discs have a space too.
  ['T2', /^(3d )?space\b|\b(cube|vista|tse|fse)\b/, 'without contrast'],
]

/** Here "flash" is a way to scan, "T1" a vertebra, and an "angio" no time of flight. */
const CT: Names = [OF_THEIR_OWN, ['MIP', /\bmip\b/], ['Localizer', /\b(localizer|scout)\b/]]

/** The words of a description in small letters without accents. A hyphen that stays is a minus, as in "Gd-". */
const wordsOf = (description: string): string =>
  description
    .replace(/(?<![a-z])mIP(?![a-z])/g, 'minip')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replaceAll('ı', 'i')
    .replace(/[^\p{L}\p{N}*+/-]+/gu, ' ')
    // "C+T", "C7-T1" and "T1-L5" are parts of the spine.
    .replace(/\b[ctl]( ?)\+\1[ctl]\b|\bc\d\W+t\d+\b|\bt\d+ ?[-/] ?[tls]?\d\d?\b/g, 'vertebrae')
    .replace(/[/ ]+|\b-\b/g, ' ')
    .trim()

const GIVEN_WITH_CONTRAST = new Set(['T1', 'T2', 'T2*', 'FLAIR', 'PD', 'TOF'])

function shortSeriesLabel(description: string, modality: string | undefined): string | undefined {
  const names = isMr(modality) ? MR : isCt(modality) ? CT : []
  const words = wordsOf(description)
  const contrast = hasContrast(words)
  const label = names.find(([, pattern, when]) => pattern.test(words) && !(when && contrast))?.[0]
  if (!label || !GIVEN_WITH_CONTRAST.has(label)) return label
  return contrast === undefined ? undefined : contrast ? `${label}+C` : label
}

export function displaySeriesLabel(
  { seriesDescription, modality }: { readonly seriesDescription?: string; readonly modality?: string },
  fallback = '',
): string {
  const trimmed = seriesDescription?.trim()
  return trimmed ? (shortSeriesLabel(trimmed, modality) ?? trimmed) : fallback
}
