/**
 * Tells who has published a release. The version and the system are signed together with the archive's digest, so that
 * nobody can offer an old archive as a new version, or that of another system.
 */
import { createPublicKey, sign, verify, type KeyObject } from 'node:crypto'
import { UpdateError } from './update-error.ts'

const signedText = (version: string, sha512: string) =>
  Buffer.from(JSON.stringify(['orvelle-release', version, process.platform, process.arch, sha512]))

/** Signs a release for the system on which this runs. */
export const signRelease = (privateKey: KeyObject, version: string, sha512: string): string =>
  sign(null, signedText(version, sha512), privateKey).toString('base64')

/** @param publicKey as the build settings hold it */
export function requirePublisher(publicKey: string, version: string, { sha512, signature }: { sha512: string; signature: string }): void {
  let isSigned: boolean
  try {
    const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
    isSigned = verify(null, signedText(version, sha512), key, Buffer.from(signature, 'base64'))
  } catch (error) {
    throw new UpdateError('verify_failed', `The signature of the update cannot be checked: ${(error as Error).message}`)
  }
  if (!isSigned) throw new UpdateError('publisher', 'The update is not signed by its publisher')
}
