/*
 * Checks that saving a picture is held as unfinished work until the host replies.
 */
import { answerLater, installHost, settle } from '../../../tests/host-stub.ts'
import { expect, it } from 'vitest'
import type { SaveExportReply } from '#bridge/channels.ts'
import { losesWithStudy } from '../../leaving/index.ts'
import { savePicture } from './save-picture.ts'

it('counts as work until the file is written', async () => {
  const { promise, answer } = answerLater<SaveExportReply>()
  installHost({ saveExportFile: () => promise })
  const canvas = { toBlob: (take: BlobCallback) => take(new Blob()) } as HTMLCanvasElement
  const saving = savePicture(canvas, 'planes')
  // Lets the saving get as far as the host's reply, which is still pending, so that `before` is
  // read while the work is held.
  await settle()
  const before = losesWithStudy()
  answer({ ok: true, filePath: '/planes.png' })
  await saving
  expect([before, losesWithStudy()]).toEqual([true, false])
})
