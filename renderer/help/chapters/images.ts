/** Finds the pictures of the help by the names that its texts use. */
import type { Locale } from '#shared/windows/locale.ts'

const files = import.meta.glob<string>('/resources/help/**/assets/**/*.{png,svg}', { eager: true, query: '?url', import: 'default' })

export const HELP_ASSET_MAP: ReadonlyMap<string, string> = new Map(
  Object.entries(files).map(([file, address]) => [file.replace('/resources/help/', './'), address]),
)

const HIDPI_HELP_ASSETS: ReadonlySet<string> = new Set([
  'volume/vol-button.png', 'volume/vol-panel-methods.png', 'volume/vol-spacing.png', 'volume/vol-abc-steps.png',
  'volume/vol-slice-tools.png', 'volume/vol-result-card.png', 'volume/vol-saved-list.png',
])

/** Texts in different folders name the same picture in different ways, and may separate folders with either kind of slash. */
const withoutSteps = (name: string) => name.replaceAll('\\', '/').replace(/^(\.{1,2}\/)+/, '')

/** A picture without words serves all languages. */
export const resolveHelpAsset = (name: string, language: Locale = 'en'): string | undefined =>
  HELP_ASSET_MAP.get(`./${language}/${withoutSteps(name)}`) ?? HELP_ASSET_MAP.get(`./${withoutSteps(name)}`)

export const helpAssetScale = (name: string): 1 | 2 => (HIDPI_HELP_ASSETS.has(withoutSteps(name).replace(/^assets\//, '')) ? 2 : 1)
