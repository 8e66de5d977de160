/** The packaged program on a computer that has neither its sources nor Node. */
import { execFileSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

let folder: string
let program: RunningProgram | undefined
beforeAll(async () => void (folder = await mkdtemp(path.join(tmpdir(), 'orvelle-package-'))))
afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

test('starts by itself and shows a series', async () => {
  const packaged = path.join(folder, 'Orvelle é')
  execFileSync(process.execPath, [path.resolve(import.meta.dirname, '../scripts/package.mjs'), packaged])
  await writeDicomFiles(path.join(folder, 'images'), makeSeries({ slices: 5 }))
  await writeFile(path.join(folder, 'node'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })

  program = await startProgram({
    program: path.join(packaged, 'orvelle'),
    path: path.relative(tmpdir(), path.join(folder, 'images')),
    env: { HOME: folder, PATH: `${folder}:${process.env.PATH}` },
  })
  const scrollBar = program.page.getByRole('slider', { name: 'Slice scroller' })
  await eventually('all slices', async () => (await scrollBar.getAttribute('aria-valuemax')) === '5')
  expect(program.browser.contexts()[0]!.pages()).toHaveLength(1)
})
