import type { ParseKeys } from 'i18next'
import type { FileFilter } from '#bridge/channels.ts'
import { i18n } from '../../ui/index.ts'

type Text = ParseKeys<'common'>

/** What the dialogs say of a kind of file that an export can make. */
export type FileFormat = {
  /** The name in the list of formats. */
  readonly name: Text
  /** The name in the system's dialog that asks where to save. */
  readonly filter: Text
  /** A file gets the first extension. The user may type one of the others instead. */
  readonly extensions: readonly [string, ...string[]]
}

export function fileFilter({ filter, extensions }: FileFormat): FileFilter {
  return { name: i18n.getFixedT(null, 'common')(filter), extensions }
}
