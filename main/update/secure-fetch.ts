/** Requests that use HTTPS alone, also when the server redirects them. */
export type Fetch = (address: string, init?: RequestInit) => Promise<Response>

const MAX_REDIRECTS = 5

/**
 * Follows redirects by calling itself, so the protocol of every address is checked before its
 * request. Five redirects are followed by default, and a sixth throws.
 */
export async function fetchSecurely(fetch: Fetch, address: string, init: RequestInit, redirects = MAX_REDIRECTS): Promise<Response> {
  if (new URL(address).protocol !== 'https:') throw new Error('An update must come over HTTPS')
  // With `manual` the redirect comes back here instead of being followed unchecked.
  const response = await fetch(address, { ...init, redirect: 'manual' })
  const next = response.headers.get('location')
  if (response.status < 300 || response.status > 399 || !next) return response
  await response.body?.cancel()
  if (redirects === 0) throw new Error('The update server redirects without end')
  // A relative `location` is resolved against the address that sent it.
  return fetchSecurely(fetch, new URL(next, address).href, init, redirects - 1)
}
