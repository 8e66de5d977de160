/** Real discs and damaged files. These tests are skipped on machines that do not have them. */
import { readdirSync } from 'node:fs'
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { describe, expect, test } from 'vitest'
import { hasSamples, sampleFolder } from '../../tests/dicom/sample-files.ts'
import { readDicomdir } from '../headers/dicomdir.ts'
import { parseHeaders } from '../headers/parse-pool.ts'
import { scanFolder, scanFolders } from './scan-folder.ts'

async function listed(scan: typeof scanFolder, folder: string): Promise<InstanceRecord[]> {
  const session = new AbortController()
  const records = new Map<string, InstanceRecord>()
  await new Promise<void>((resolve, reject) => {
    const onPartial: Parameters<typeof scan>[1]['onPartial'] = ({ instances, phase }) => {
      for (const record of instances) records.set(record.filePath, record)
      if (phase === 'complete') resolve()
    }
    scan(folder, { signal: session.signal, onPartial }).catch(reject)
  })
  session.abort()
  return [...records.values()]
}

/** The study list of the page, with each series' files in order. */
const tree = (records: InstanceRecord[]) =>
  buildDicomIndex(records).patients.map(({ studies, ...patient }) => ({
    ...patient,
    studies: studies.map((study) => ({
      ...study,
      series: study.series.map(({ instances, ...series }) => ({ ...series, files: instances.map(({ filePath }) => filePath) })),
    })),
  }))

const belonging = (record: InstanceRecord | undefined) => [record?.patientId, record?.studyInstanceUID, record?.seriesInstanceUID]

describe.runIf(hasSamples)('sample files', () => {
  const discs = path.join(sampleFolder, 'dicomdir-cases')

  test('a disc is the same through its DICOMDIR and without it', async () => {
    const disc = path.join(sampleFolder, 'ct-head-disc')
    const byDicomdir = tree(await listed(scanFolder, disc))
    expect(byDicomdir).toEqual(tree(await listed((folder, options) => scanFolders([folder], options), disc)))
    expect(byDicomdir.map(({ studies }) => studies.map(({ series }) => series.length))).toEqual([[1, 6]])
  })

  test.each(['', '-bigEnd', '-implicit', '-nooffset', '-nopatient', '-reordered'])(
    'DICOMDIR%s names every image, each under its own patient and series',
    async (variant) => {
      const { records, missingFiles } = await readDicomdir(path.join(discs, `DICOMDIR${variant}`), discs)
      expect([records.length, missingFiles]).toEqual([31, []])
      const headers = await parseHeaders(records.map(({ filePath }) => filePath))
      expect(records.map(belonging)).toEqual(headers.map(({ instance }) => belonging(instance)))
    },
  )

  test('each damaged or unusual file is listed or refused by name', async () => {
    const folder = path.join(sampleFolder, 'odd-files')
    const found: string[] = []
    const { refusals = [], ...result } = await scanFolder(folder, {
      signal: new AbortController().signal,
      onPartial: ({ instances }) => found.push(...instances.map(({ filePath }) => filePath)),
    })
    expect([...found, ...refusals.map(({ filePath }) => filePath)].toSorted()).toEqual(readdirSync(folder).map((name) => path.join(folder, name)).toSorted())
    expect(result.dicomFiles).toBe(24)
  })
})
