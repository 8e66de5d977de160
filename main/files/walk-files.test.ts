import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { walkFiles } from './walk-files.ts'

test('a listing made a moment ago is used; one that has grown old hides no file that came later', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'walk-'))
  try {
    await writeFile(path.join(folder, 'later'), '')
    const first = (listedAt: number) => walkFiles(folder, () => {}, new Map([[folder, { entries: [], listedAt }]])).next()
    expect(await first(performance.now())).toMatchObject({ done: true })
    expect(await first(performance.now() - 2000)).toMatchObject({ value: [path.join(folder, 'later')] })
  } finally {
    await rm(folder, { recursive: true })
  }
})
