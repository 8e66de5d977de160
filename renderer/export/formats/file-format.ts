import type { ParseKeys } from 'i18next'
import type { FileFilter } from '#bridge/channels.ts'
import { i18n } from '../../ui/index.ts'

type Text = ParseKeys<'common'>

/** What there is to say of every kind of file that an export can make. */
export type FileFormat = {
  /** In the list of formats. */
  readonly name: Text
  /** Beside the name in the system's dialog. */
  readonly filter: Text
  /** Files get the first one; the others may be typed as well. */
  readonly extensions: readonly [string, ...string[]]
}

export function fileFilter({ filter, extensions }: FileFormat): FileFilter {
  return { name: i18n.getFixedT(null, 'common')(filter), extensions }
}
