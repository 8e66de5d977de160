import { expect, it } from 'vitest'
import { isMeant, matchingPresentations, type LoadedPresentation } from './presentations.ts'

it('finds what was saved of single frames on these alone', () => {
  const film = { sopInstanceUIDs: ['film', 'slice'], frames: { film: [2, 5] } }
  const images = [['film', 1], ['film', 5], ['slice', 1], ['other', 2]] as const
  expect(images.map(([sopInstanceUID, frame]) => isMeant(film, { sopInstanceUID, frame }))).toEqual([false, true, true, false])
})

const whole = { sopInstanceUIDs: [], from: [1, 1], to: [20, 10] } as const
it.each<[string, Partial<LoadedPresentation>, isInverted: boolean, isPartial: boolean]>([
  ['the whole image in its own greys', { displayedAreas: [whole], isInverted: false }, false, false],
  ['its lower part', { displayedAreas: [{ ...whole, from: [1, 5] }] }, false, true],
  ['a part of another image', { displayedAreas: [whole, { ...whole, sopInstanceUIDs: ['other'], to: [5, 5] }] }, false, false],
  ['white for its lowest values', { isInverted: true }, false, true],
  ['white for its lowest values, as it has them itself', { isInverted: true }, true, false],
  ['black for its lowest values, unlike itself', { isInverted: false }, true, true],
  ['no greys of its own', {}, true, false],
])('tells whether an image is shown as it was saved: %s', (_, asked, isInverted, isPartial) => {
  const saved = { references: [{ seriesInstanceUID: 'series', sopInstanceUIDs: [] }], displayedAreas: [], partial: false, ...asked } as unknown as LoadedPresentation
  const image = { seriesInstanceUID: 'series', sopInstanceUID: 'image', frame: 1, columns: 20, rows: 10, isInverted }
  expect(matchingPresentations([saved], image).map(({ partial }) => partial)).toEqual([isPartial])
})
