import { finish, type Steps } from './steps.ts'

/**
 * Keeps what a function has found for each thing that it was given. Lists of images are never changed, may hold a
 * hundred thousand, and many parts of a page ask the same about them.
 */
export function remember<Given extends object, Found>(find: (given: Given) => Found): (given: Given) => Found {
  const known = new WeakMap<Given, Found>()
  return (given) => {
    if (!known.has(given)) known.set(given, find(given))
    return known.get(given) as Found
  }
}

/** The same for work that takes a moment: `inSteps` does it with pauses, before somebody asks for the answer. */
export function rememberSteps<Given extends object, Found>(find: (given: Given) => Steps<Found>): ((given: Given) => Found) & { readonly inSteps: (given: Given) => Steps<Found> } {
  const known = new WeakMap<Given, Found>()
  function* inSteps(given: Given): Steps<Found> {
    if (!known.has(given)) known.set(given, yield* find(given))
    return known.get(given) as Found
  }
  return Object.assign((given: Given) => finish(inSteps(given)), { inSteps })
}
