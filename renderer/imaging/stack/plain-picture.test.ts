import type { Types } from '@cornerstonejs/core'
import { expect, it } from 'vitest'
import { coloursOf } from './plain-picture.ts'

const grey = { imageId: 'grey', color: false, invert: false } as Types.IImage
const colour = { imageId: 'colour', color: true, numberOfComponents: 3 } as Types.IImage

it.each([
  ['greys through the window, and what is outside it black or white', grey, [-200, 0, 50, 100, 900], [0, 0, 128, 255, 255]],
  ['the lowest values white where the file stores them so', { ...grey, invert: true }, [-200, 50, 900], [255, 128, 0]],
])('shows %s', (_, image, values, greys) => {
  expect([...coloursOf(values, image, { lower: 0, upper: 100 })]).toEqual(greys.flatMap((each) => [each, each, each, 255]))
})

it.each([
  ['leaves colours as they are', { lower: 0, upper: 255 }, [10, 20, 30, 255, 40, 50, 60, 255]],
  ['shows colours through a window that the user or the series gives them', { lower: 20, upper: 40 }, [0, 0, 128, 255, 255, 255, 255, 255]],
])('%s', (_, range, colours) => {
  expect([...coloursOf([10, 20, 30, 40, 50, 60], colour, range)]).toEqual(colours)
})
