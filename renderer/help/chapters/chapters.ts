/** The chapters of the help. Their texts are files beside the pictures, where they can also be read without the program. */
import { CURVED_MPR_ENABLED, SEGMENTATION_ENABLED, VOLUME_MEASURE_ENABLED } from '#shared/settings/build-settings.ts'
import { LOCALES, type Locale } from '#shared/windows/locale.ts'

const files = import.meta.glob<string>('/resources/help/**/*.md', { eager: true, query: '?raw', import: 'default' })

/** The chapters in their order, each with the name of its file and whether this build has the feature. */
const CHAPTERS = [
  ['whats-new', '06-whats-new'],
  ['getting-started', '01-getting-started'],
  ['study-browser', '02-study-browser'],
  ['measurements', '03-measurements'],
  ['export', '04-export'],
  ['multi-viewport', '05-multi-viewport'],
  ['mpr-mode', '07-mpr-mode'],
  ['volume-3d', '08-3d-volume'],
  ['volume-measure', '09-volume-measure', VOLUME_MEASURE_ENABLED],
  ['curved-mpr', '10-curved-mpr', CURVED_MPR_ENABLED],
  ['segmentation', '11-segmentation', SEGMENTATION_ENABLED],
] as const

type ChapterId = (typeof CHAPTERS)[number][0]

export type HelpChapter = {
  readonly id: ChapterId
  /** By this name the texts of other chapters link to it. */
  readonly file: string
  readonly titleKey: `help.chapters.${ChapterId}`
  /** The text in each language. English stands in for a language in which it has not been written yet. */
  readonly content: { readonly en: string } & { readonly [Language in Locale]?: string | undefined }
}

export const ALL_HELP_CHAPTERS: readonly HelpChapter[] = CHAPTERS.map(([id, file]) => ({
  id,
  file: `${file}.md`,
  titleKey: `help.chapters.${id}`,
  content: {
    ...Object.fromEntries(LOCALES.map((locale) => [locale, files[`/resources/help/${locale}/${file}.md`]])),
    en: files[`/resources/help/${file}.md`] ?? '',
  },
}))

/** The chapters about features that this build has. */
export const HELP_CHAPTERS = ALL_HELP_CHAPTERS.filter((_chapter, at) => CHAPTERS[at]![2] !== false)

export const getHelpChapterContent = ({ content }: HelpChapter, language: Locale) => content[language] ?? content.en
