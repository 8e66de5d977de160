import { image, installHost, sendPartial, settle } from '../../../tests/host-stub.ts'
import { registerDefaultProviders } from '@cornerstonejs/metadata'
import { beforeEach, expect, it, vi } from 'vitest'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { headerOfImage, imageIdsForInstance, imageIdsOfInstance } from '../../imaging/index.ts'
import { openFolderPath } from '../open/open-sources.ts'
import { followScan } from '../source/scan-session.ts'
import { selectSeries } from './change-series.ts'
import { applyLayoutPreset, emptyGrid, fillSlots } from './grid.ts'
import { advancedWindow } from './launch-advanced-window.ts'
import { followShownSeries } from './shown-series.ts'

registerDefaultProviders()

const images = ['1', '2', '3', '4', '5', '6'].map((uid) => image(uid))
const inMemory = () => images.filter((each) => headerOfImage(imageIdsOfInstance(each)[0]!)).map(({ seriesInstanceUID }) => seriesInstanceUID)
const readFile = vi.fn(async () => new Uint8Array(makeDicom()))

beforeEach(async () => {
  readFile.mockClear()
  installHost({ readFile })
  const stops = [followScan(), followShownSeries()]
  void openFolderPath('/exam')
  await settle()
  sendPartial(images)
  return () => stops.forEach((stop) => stop())
})

it('gives the memory of a series back once others have been shown for long enough', async () => {
  for (const each of images) {
    selectSeries(each.seriesInstanceUID!)
    await imageIdsForInstance(each)
  }
  expect(inMemory()).toEqual(['3', '4', '5', '6'])
})

it('keeps a series that was on screen a moment ago, also if its cell had only been hidden', async () => {
  applyLayoutPreset('2x1')
  fillSlots(['1', '2'])
  applyLayoutPreset('1x1')
  for (const uid of ['3', '4', '2', '5']) {
    selectSeries(uid)
    await imageIdsForInstance(images[Number(uid) - 1]!)
  }
  expect(inMemory()).toContain('2')
  emptyGrid()
})

it('leaves memory to another window that works on the study', () => {
  advancedWindow.setState({ session: {} as never })
  selectSeries('1')
  expect(readFile).not.toHaveBeenCalled()
  advancedWindow.setState({ session: null })
  selectSeries('2')
  expect(readFile).toHaveBeenCalledOnce()
})
