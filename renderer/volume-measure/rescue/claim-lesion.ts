/**
 * Several windows may show the same study. Each lesion belongs to the one that works on it, so that no other takes its rescue
 * copy for one that was left behind. The browser frees what a page has claimed when the page ends, in whatever way.
 */
export function claimLesion(recordId: string): Promise<(() => void) | undefined> {
  return new Promise((resolve, reject) => {
    const request = navigator.locks.request(`orvelle.lesion.${recordId}`, { ifAvailable: true }, (lock) => {
      if (lock) return new Promise<void>((letGo) => void resolve(letGo))
      resolve(undefined)
      return undefined
    })
    request.catch(reject)
  })
}
