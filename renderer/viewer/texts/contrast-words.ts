/** Finds out whether the description of a series says that contrast medium was given. */

/** Contrast medium, in whichever form. "İlaç" is what patients in Turkey call it. */
const MEDIUM = String.raw`(?:(?:[ck]ontrast|enhanc|gad|gd\b|\b(?:ce\b|inj|ilac|mdc|(?:iv)?[ck]m))\w*(?: madde\w*)?|\bc(?= ?\+)|\+ ?c\b)`

/** "Without contrast", "non-contrast enhanced", "kontrastsız", "kontrast öncesi", "Gd-". */
const NOT_GIVEN = new RegExp(
  String.raw`(?<!\b(?:w|and) )\b(?:pre|un|non?|not|without|w ?o|before|ohne|vor|sans|avant) ?(?:iv )?(?:${MEDIUM}[ +]*)+|${MEDIUM}(?: ?s[iu]z\b| oncesi| yok\b| verilme|-)`,
  'g',
)

/** Words that change nothing about a word beside them, since they only tell how the image was taken. */
const TECHNICAL = String.raw`(?:\w*\d\w*|ax|axial|tra|aks|sag|cor|kor|fs|sat|spir|spair|dixon|se|tse|fse|gre|eg|tfe|ffe|vibe|mprage|bravo|spgr|flash|space|cube|flair|tof|mra)`

const GIVEN = new RegExp(
  [
    String.raw`\+ ?c\b`,
    String.raw`${MEDIUM}(?: ?\+| ?l[iu]\b| sonrasi)`,
    String.raw`(?:\+|\b(?:post|with|w|after|mit|nach|avec|apres)) ?(?:iv )?${MEDIUM}`,
    // Alone, these words mean that it was given. Any other word beside them may deny it, in whichever language.
    String.raw`(?:^|\b${TECHNICAL} )(?:gad\w*|gd|ce|(?:contrast )?enhanced)(?:$| ${TECHNICAL}\b)`,
  ].join('|'),
)

/** "Post" may also mean after an operation or at the back. Words in other scripts are not read here. */
const UNCLEAR = new RegExp(String.raw`${MEDIUM}|\b(?:post\b|sonra|dce|dyn\b|d[iy]nami|arter|veno|portal)|(?!\p{Script=Latin})\p{L}`, 'u')

/** Expects small letters without accents. Answers undefined where they leave doubt. */
export function hasContrast(words: string): boolean | undefined {
  const others = words.replace(NOT_GIVEN, '')
  if (GIVEN.test(others)) return others === words || undefined
  return UNCLEAR.test(others) ? undefined : false
}
