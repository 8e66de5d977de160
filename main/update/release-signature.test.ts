/*
 * Signs releases with a key pair made for this run and checks which of them `requirePublisher`
 * accepts. Signatures that differ from the expected one in a single respect must be refused as
 * `publisher`, whereas a key that cannot be read gives `verify_failed`.
 */
import { generateKeyPairSync, sign, type KeyObject } from 'node:crypto'
import { expect, it } from 'vitest'
import { requirePublisher, signRelease } from './release-signature.ts'

const { platform, arch } = process
const publisher = generateKeyPairSync('ed25519')
const PUBLIC_KEY = publisher.publicKey.export({ format: 'der', type: 'spki' }).toString('base64')
const foreignKey = generateKeyPairSync('ed25519').privateKey

/**
 * Builds the signed text by hand instead of through `signRelease`. A change to its order or
 * prefix, which would make programs already installed refuse new releases, therefore fails here.
 */
const signed = (text: readonly string[], key: KeyObject = publisher.privateKey) =>
  sign(null, Buffer.from(JSON.stringify(['orvelle-release', ...text])), key).toString('base64')
const published = signed(['2.0.0', platform, arch, 'digest'])

// The altered signature swaps its first character for another of the base64 alphabet, so it still
// decodes to the full length and only its content is wrong.
it.each([
  ['without a signature', ''],
  ['signed by somebody else', signed(['2.0.0', platform, arch, 'digest'], foreignKey)],
  ['with an altered signature', published.replace(/^./, (first) => (first === 'A' ? 'B' : 'A'))],
  ['with the signature of an older version', signed(['1.9.0', platform, arch, 'digest'])],
  ['with the signature of another system', signed(['2.0.0', 'aix', arch, 'digest'])],
  ['with the signature for another processor', signed(['2.0.0', platform, 'mips', 'digest'])],
  ['with the signature of another archive', signed(['2.0.0', platform, arch, 'other'])],
])('refuses a release %s', (_, signature) => {
  expect(() => requirePublisher(PUBLIC_KEY, '2.0.0', { sha512: 'digest', signature })).toThrow(expect.objectContaining({ kind: 'publisher' }))
})

it('takes what the publisher has signed, unless the build has a damaged key', () => {
  // Ed25519 signatures are deterministic, so the same key and text can be compared as equal texts.
  expect(signRelease(publisher.privateKey, '2.0.0', 'digest')).toBe(published)
  const file = { sha512: 'digest', signature: published }
  expect(() => requirePublisher(PUBLIC_KEY, '2.0.0', file)).not.toThrow()
  expect(() => requirePublisher('damaged', '2.0.0', file)).toThrow(expect.objectContaining({ kind: 'verify_failed' }))
})
