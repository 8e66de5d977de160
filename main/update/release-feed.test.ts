/*
 * Feeds written in several YAML styles go through `parseReleaseFeed`, and each must give the same
 * plain record, with gaps filled by empty texts and 0.
 */
import { expect, it } from 'vitest'
import { parseReleaseFeed } from './release-feed.ts'

const DIGEST = 'Hk3bVn0cT1yq9w5sZ8dQ2xLr7mP4uE6jG0aF1oI3tYbN5vC7zX9hS2kD4gJ6lW8eR0pU1iO3qAaTfBnMvKcLxQ=='
const file = { url: 'orvelle-2.0.0.zip', sha512: DIGEST, size: 1200, signature: 'c2lnbmVk' }
const feedWith = (digest: string) => `version: 2.0.0\nfiles:\n  - url: orvelle-2.0.0.zip\n    sha512: ${digest}\n    size: 1200\n    signature: c2lnbmVk\n`

// In the row without what a file needs, 7 is dropped because it is no record. The list given as
// `url` becomes an empty text, and the size of -1 is raised to 0.
it.each([
  ['plain', feedWith(DIGEST), [file]],
  ['quoted, with a remark', feedWith(`"${DIGEST}" # base64`), [file]],
  ['folded, as most tools write a long text', feedWith(`>-\n      ${DIGEST}`), [file]],
  ['of a single file', `version: 2.0.0\npath: orvelle-2.0.0.zip\nsha512: ${DIGEST}\nsignature: c2lnbmVk\n`, [{ ...file, size: 0 }]],
  ['without what a file needs', 'version: 2.0.0\nfiles: [7, { url: [a.zip], size: -1 }]\n', [{ url: '', sha512: '', size: 0, signature: '' }]],
  ['without files', 'version: 2.0.0\nfiles: none\n', []],
])('reads a feed %s', (_, text, files) => {
  expect(parseReleaseFeed(text)).toEqual({ version: '2.0.0', files })
})

// Broken YAML throws within the parser, "newest" is no semantic version, and a list has no
// `version` of its own. All must end as undefined, not as an error.
it.each(['', '<!doctype html>', 'version: [', 'version: newest', '- version: 2.0.0'])('finds no release in %j', (text) => {
  expect(parseReleaseFeed(text)).toBeUndefined()
})
