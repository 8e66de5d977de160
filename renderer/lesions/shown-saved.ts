/** The saved lesions that the user wants to see on the image of a cell. */
export type ShownSaved = {
  /** Whether all are shown, except some, or none but some. */
  readonly all: boolean
  readonly except: ReadonlySet<string>
}

export const NONE_SHOWN: ShownSaved = { all: false, except: new Set() }

export const isSavedShown = ({ all, except }: ShownSaved, id: string): boolean => all !== except.has(id)

export function withSavedShown(shown: ShownSaved, id: string, isShown: boolean): ShownSaved {
  if (isSavedShown(shown, id) === isShown) return shown
  const except = new Set(shown.except)
  if (!except.delete(id)) except.add(id)
  return { ...shown, except }
}
