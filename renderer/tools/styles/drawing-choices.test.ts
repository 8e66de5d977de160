import { expect, test } from 'vitest'
import { DEFAULT_CHOICES, parseChoices, withChoice } from './drawing-choices.ts'

test('what is stored and cannot be true counts as not chosen, and so does that figures are hidden', () => {
  const stored = { measure: '#12ab9f', markup: 'red', thickness: 'huge', textSize: 'large', areTextsShown: false, tools: { Length: { colour: '#00ff00' }, Angle: null } }
  expect(parseChoices(JSON.stringify(stored))).toEqual({
    ...DEFAULT_CHOICES, measure: '#12AB9F', textSize: 'large', tools: { Length: { colour: '#00FF00' }, Angle: {} },
  })
  for (const broken of [null, '', '[', '7', 'null']) expect(parseChoices(broken)).toEqual(DEFAULT_CHOICES)
})

test('a colour for all measurements ends that of a single one, and leaves those of marks', () => {
  const tools = { Length: { colour: '#00FF00', thickness: 'thick' }, ArrowAnnotate: { colour: '#FF0000' } } as const
  const after = withChoice({ ...DEFAULT_CHOICES, tools }, { measure: '#FFFFFF' })
  expect(after).toMatchObject({ measure: '#FFFFFF', tools: { Length: { colour: undefined, thickness: 'thick' }, ArrowAnnotate: { colour: '#FF0000' } } })
  expect(withChoice(after, { thickness: 'thin' }).tools.Length).toEqual({})
})
