/** Which saved lesions the user wants to see on the image. */
export type ShownSaved = { readonly all: boolean; readonly ids: ReadonlySet<string> }

export const NONE_SHOWN: ShownSaved = { all: false, ids: new Set() }

export const isShown = ({ all, ids }: ShownSaved, id: string): boolean => all || ids.has(id)

/** Taking one away while all are shown leaves the others. */
export function toggled(shown: ShownSaved, id: string, every: readonly string[]): ShownSaved {
  const ids = new Set(shown.all ? every : shown.ids)
  if (!ids.delete(id)) ids.add(id)
  return { all: false, ids }
}
