import { expect, it } from 'vitest'
import { isMeant } from './presentations.ts'

it('finds what was saved of single frames on these alone', () => {
  const film = { sopInstanceUIDs: ['film', 'slice'], frames: { film: [2, 5] } }
  const images = [['film', 1], ['film', 5], ['slice', 1], ['other', 2]] as const
  expect(images.map(([sopInstanceUID, frame]) => isMeant(film, { sopInstanceUID, frame }))).toEqual([false, true, true, false])
})
