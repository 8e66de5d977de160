/** Several things that go on until they are ended, as one: the function that ends them all. */
export const endAll = (ends: readonly (() => void)[]) => (): void => {
  for (const end of ends) end()
}
