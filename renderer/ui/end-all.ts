/**
 * Makes one function of several that each end something. One that fails is reported, and the others still end what they have to: an
 * error while a view closes would otherwise leave the rest of it behind and take down the window, which has no other place for it.
 */
export const endAll = (ends: readonly (() => void)[]) => (): void => {
  for (const end of ends) {
    try {
      end()
    } catch (error) {
      reportError(error)
    }
  }
}
