import { writeFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { makeDicomdir, type DicomdirFile } from '../../tests/dicom/make-dicomdir.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { readDicomdir } from './dicomdir.ts'
import { findDicomdir } from './find-dicomdir.ts'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'disc-'))
})
afterEach(() => rm(folder, { recursive: true }))

const ofPatient = (name: string, file: string): DicomdirFile => ({
  path: file,
  attributes: { PatientName: name, PatientID: name, StudyInstanceUID: `1.2.${name.length}` },
})

test.each([
  ['in order', {}],
  ['reversed', { reversed: true }],
  ['big endian', { transferSyntax: 'bigEndian' }],
  ['implicit', { transferSyntax: 'implicit' }],
] as const)('images belong to the patient whose record links to them: %s', async (_, options) => {
  const dicomdir = makeDicomdir([ofPatient('ANN', 'A/IM1'), ofPatient('ANN', 'A/IM2'), ofPatient('ROBERT', 'B/IM1')], options)
  await writeFiles(folder, { DICOMDIR: dicomdir, 'A/IM1': '', 'A/IM2': '', 'B/IM1': '' })
  const { records } = await readDicomdir(path.join(folder, 'DICOMDIR'), folder)
  expect(records.map(({ filePath, patientName }) => [path.relative(folder, filePath), patientName]).toSorted()).toEqual([
    ['A/IM1', 'ANN'],
    ['A/IM2', 'ANN'],
    ['B/IM1', 'ROBERT'],
  ])
})

test('a series that states no modality has that of its study, unless the study has several', async () => {
  const series = (SeriesNumber: number, ModalitiesInStudy: string[], Modality?: string) =>
    ({ path: `${SeriesNumber}`, attributes: { SeriesNumber, Modality, ModalitiesInStudy, StudyInstanceUID: `1.2.${ModalitiesInStudy.length}` } })
  await writeFiles(folder, { DICOMDIR: makeDicomdir([series(1, ['MR']), series(2, ['MR'], 'PT'), series(3, ['MR', 'SR'])]), 1: '', 2: '', 3: '' })
  const { records } = await readDicomdir(path.join(folder, 'DICOMDIR'), folder)
  expect(records.map(({ modality }) => modality)).toEqual(['MR', 'PT', undefined])
})

test('only files that lie in the disc are listed, by the names that they have there', async () => {
  const names = ['images/im1', '../secret', 'D:/images/im2', 'images/gone', 'images']
  const dicomdir = makeDicomdir(names.map((name) => ({ path: name.toUpperCase() })))
  await writeFiles(folder, { secret: '', 'disc/DICOMDIR': dicomdir, 'disc/images/im1': '', 'disc/images/im2': '' })
  const { records, missingFiles } = await readDicomdir(path.join(folder, 'disc/DICOMDIR'), folder)
  expect(records.map(({ filePath }) => path.relative(folder, filePath))).toEqual(['disc/images/im1', 'disc/images/im2'])
  expect(missingFiles).toHaveLength(3)
})

test.each([
  [['DICOMDIR', 'a/DICOMDIR'], 'DICOMDIR'],
  [['a/b/dicomdir', 'c/x'], 'a/b/dicomdir'],
  [['a/DICOMDIR', 'b/DICOMDIR'], undefined],
  [['a/b/c/DICOMDIR'], undefined],
])('of %j the directory is %s', async (files, expected) => {
  await writeFiles(folder, Object.fromEntries(files.map((file) => [file, ''])))
  const found = await findDicomdir(folder)
  expect(found && path.relative(folder, found)).toBe(expected)
})

test('the directory at the top is found among any number of files', async () => {
  for (let at = 0; at <= 20_000; at++) writeFileSync(path.join(folder, `${at}`), '')
  await writeFiles(folder, { DICOMDIR: '' })
  expect(await findDicomdir(folder)).toBe(path.join(folder, 'DICOMDIR'))
})
