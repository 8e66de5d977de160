/** Makes one function of several that each end something. */
export const endAll = (ends: readonly (() => void)[]) => (): void => {
  for (const end of ends) end()
}
