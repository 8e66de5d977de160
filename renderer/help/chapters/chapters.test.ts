/** Checks that the help promises only what the program does, in all languages: its labels, its keys and its limits. */
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { describe, expect, it } from 'vitest'
import { MR_3D_MAX_SLICE_SPACING_MM, MR_3D_MIN_SLICES } from '#shared/studies/volume3d-eligibility.ts'
import { mprMinSliceCountForModality } from '#shared/studies/volume-eligibility.ts'
import { LIBRARY_FAVOURITES_MAX } from '#shared/settings/limits.ts'
import { USUAL_FPS } from '#shared/windows/export-settings.ts'
import { LOCALES, type Locale } from '#shared/windows/locale.ts'
import { localeResources } from '#resources/locales/index.ts'
import { MPR_SLAB_MAX_MM, MPR_SLAB_MIN_MM } from '../../mpr/planes/mpr-tools.ts'
import { KEYS } from '../../ui/keys/keys.ts'
import { inlineFormat, type InlinePiece } from '../markdown/inline-format.ts'
import { parseBlocks, type HelpBlock } from '../markdown/parse-blocks.ts'
import { ALL_HELP_CHAPTERS, getHelpChapterContent, HELP_CHAPTERS, type HelpChapter } from './chapters.ts'
import { HELP_ASSET_MAP, helpAssetScale, resolveHelpAsset } from './images.ts'

const FOLDER = path.resolve(import.meta.dirname, '../../../resources/help')

const textsOf = (block: HelpBlock): readonly string[] => {
  if (block.type === 'img') return [block.alt]
  if (block.type === 'table') return [...block.headers, ...block.rows.flat()]
  return 'items' in block ? block.items : [block.text]
}
const blocksOf = (chapter: HelpChapter, language: Locale) => parseBlocks(getHelpChapterContent(chapter, language))
const piecesOf = (blocks: readonly HelpBlock[], type: InlinePiece['type']) =>
  blocks.flatMap(textsOf).flatMap(inlineFormat).filter((piece) => piece.type === type)

const leaves = (table: unknown): readonly string[] => (typeof table === 'string' ? [table] : Object.values(table as object).flatMap(leaves))

/** The help may leave out the values in a label, and what follows them: "Accept all filled-in slices". */
const withoutValues = (text: string) => text.replace(/\s*[(:]?\s*\{\{.*$/, '')

const labels = Object.fromEntries(LOCALES.map((language) => [language, new Set(leaves(localeResources[language]).flatMap((text) => [text, withoutValues(text)]))]))

const presses = Object.values(KEYS).flatMap((scope) => Object.values(scope).flatMap((key: { readonly presses: readonly string[] }) => key.presses))
/** Ctrl alone stands for the key that is held while the mouse acts. */
const keys = new Set([...presses, 'Ctrl'])

/** Bold words that introduce a remark are no labels. They can be told by the punctuation at their end. */
const isOwnWord = (text: string) => /[.:?]$/.test(text)

const LIMITS: Partial<Record<HelpChapter['id'], readonly number[]>> = {
  'study-browser': [LIBRARY_FAVOURITES_MAX],
  // The slider in the export dialog: its limits and where it begins.
  export: [2, 30, USUAL_FPS],
  'mpr-mode': [mprMinSliceCountForModality('CT'), mprMinSliceCountForModality('MR'), MPR_SLAB_MIN_MM, MPR_SLAB_MAX_MM],
  'volume-3d': [mprMinSliceCountForModality('CT'), MR_3D_MIN_SLICES, MR_3D_MAX_SLICE_SPACING_MM],
  'curved-mpr': [mprMinSliceCountForModality('CT'), mprMinSliceCountForModality('MR')],
}

describe.each(LOCALES)('the chapters in "%s"', (language) => {
  it.each(ALL_HELP_CHAPTERS.map((chapter) => [chapter.id, chapter] as const))('%s', (id, chapter) => {
    const blocks = blocksOf(chapter, language)
    const bold = piecesOf(blocks, 'bold').map(({ text }) => text)
    expect(bold.filter((text) => !isOwnWord(text) && !labels[language]!.has(text) && !keys.has(text)), 'labels and keys').toEqual([])

    const numbers = piecesOf(blocks, 'text').flatMap(({ text }) => text.match(/(?<![\w/-])\d+(?![\w-])/g) ?? []).map(Number)
    expect(numbers.filter((number) => !LIMITS[id]?.includes(number)), 'limits').toEqual([])

    const links = piecesOf(blocks, 'link').map((piece) => ('address' in piece ? piece.address : ''))
    expect(links.filter((address) => !readdirSync(FOLDER).includes(address)), 'other chapters').toEqual([])
    expect(blocks.flatMap((block) => (block.type === 'img' && !resolveHelpAsset(block.src) ? [block.src] : [])), 'pictures').toEqual([])
    expect(blocks[0]).toEqual({ type: 'h1', text: localeResources[language].common.help.chapters[id] })
  })
})

const shapeOf = (block: HelpBlock) => {
  if (block.type === 'img') return block.src.replace(/^\.+\//, '')
  if (block.type === 'table') return `table ${block.headers.length} × ${block.rows.length}`
  return 'items' in block ? `${block.type} ${block.items.length}` : block.type
}

it.each(ALL_HELP_CHAPTERS.map((chapter) => [chapter.id, chapter] as const))('%s is the same in all languages, block for block', (_id, chapter) => {
  for (const language of LOCALES) expect(blocksOf(chapter, language).map(shapeOf)).toEqual(blocksOf(chapter, 'en').map(shapeOf))
})

it('shows each of its pictures once', () => {
  const shown = ALL_HELP_CHAPTERS.flatMap((chapter) => blocksOf(chapter, 'en').flatMap((block) => (block.type === 'img' ? [block.src] : [])))
  const files = [...HELP_ASSET_MAP.keys()]
  expect(shown.toSorted()).toEqual(files.filter((file) => file.startsWith('./assets/')).toSorted())
  expect(shown).toHaveLength(39)
  // The drawing holds no words.
  const withWords = shown.filter((file) => file.endsWith('.png'))
  expect(files.filter((file) => file.startsWith('./tr/')).toSorted()).toEqual(withWords.map((file) => file.replace('./', './tr/')).toSorted())
})

it('leaves out what this build cannot do, and shows English where there is no other text', () => {
  expect(HELP_CHAPTERS.map(({ id }) => id)).toEqual(ALL_HELP_CHAPTERS.map(({ id }) => id).filter((id) => id !== 'segmentation'))
  expect(getHelpChapterContent({ ...ALL_HELP_CHAPTERS[0]!, content: { en: 'Text' } }, 'tr')).toBe('Text')
})

it('finds a picture from wherever a text names it', () => {
  const address = HELP_ASSET_MAP.get('./assets/mpr/mpr-layout-1x3.png')
  expect(address).toBeTruthy()
  for (const name of ['./assets/mpr/mpr-layout-1x3.png', '../assets/mpr/mpr-layout-1x3.png', 'assets\\mpr\\mpr-layout-1x3.png']) {
    expect([resolveHelpAsset(name), helpAssetScale(name)]).toEqual([address, 1])
  }
  expect(resolveHelpAsset('/assets/mpr/mpr-layout-1x3.png')).toBeUndefined()
  expect(['assets/volume/vol-button.png', '..\\assets\\volume\\vol-button.png', '/assets/volume/vol-button.png', './assets/volume/vol-slice-nav.png'].map(helpAssetScale))
    .toEqual([2, 2, 1, 1])
})
