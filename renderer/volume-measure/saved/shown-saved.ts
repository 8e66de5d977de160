/** The saved lesions that the user wants to see on the image. */
type ShownSaved = { readonly all: boolean; readonly ids: ReadonlySet<string> }

export const NONE_SHOWN: ShownSaved = { all: false, ids: new Set() }

export const isShown = ({ all, ids }: ShownSaved, id: string): boolean => all || ids.has(id)

/** Shows or hides one lesion. Hiding one while all are shown leaves the others on the image. */
export function toggled(shown: ShownSaved, id: string, every: readonly string[]): ShownSaved {
  const ids = new Set(shown.all ? every : shown.ids)
  if (!ids.delete(id)) ids.add(id)
  return { all: false, ids }
}
