/** Short names for series whose description names a well-known sequence. The order matters: "DWI ADC" is an ADC map. */
const SEQUENCES: readonly (readonly [label: string, pattern: RegExp])[] = [
  ['FLAIR', /\bflair\b/i],
  ['SWI', /\b(swi|swan|venbold|suscept\w*)\b/i],
  ['ADC', /\badc\b|apparent\s+diff/i],
  ['DWI', /\b(dwi|diff|diffusion)\b/i],
  ['TOF', /\b(tof|mra|angio)\b/i],
  ['MIP', /\bmip\b/i],
  ['Localizer', /\b(localizer|loc|scout|survey|3\s*plane)\b/i],
  ['PD', /\bpd\b|proton\s+density/i],
  ['T1', /\b(t1|mprage|spgr|bravo|flash)\b/i],
  ['T2', /\b(t2|space|cube|vista|tse|fse)\b/i],
]

const GIVEN_WITH_CONTRAST = new Set(['T1', 'T2', 'FLAIR', 'PD', 'TOF'])
/** Words that say, before a word for contrast medium, that none was given, as in "Pre Gad". */
const WITHOUT = /\b(pre|non|no|without|wo|w o)\s+(?:contrast\s+)?/
/** Words for contrast medium. The Turkish "kontrastsız" means that none was given. */
const WITH = /\+\s*c\b|\bc\s*\+|\b(?:ce|gad|gado|gadolinium|gd)\b|post\s*con|\benhanc|\bkontrast(?!s[ıiI]z)/
const CONTRAST = new RegExp(`(?<!${WITHOUT.source})(?:${WITH.source})`, 'i')

function shortSeriesLabel(description: string): string | undefined {
  const words = description.replaceAll('+', ' + ').replace(/[_\-/\s]+/g, ' ').trim()
  const label = SEQUENCES.find(([, pattern]) => pattern.test(words))?.[0]
  return label && GIVEN_WITH_CONTRAST.has(label) && CONTRAST.test(words) ? `${label}+C` : label
}

export function displaySeriesLabel(description: string | undefined, fallback = ''): string {
  const trimmed = description?.trim()
  return trimmed ? (shortSeriesLabel(trimmed) ?? trimmed) : fallback
}
