/*
 * Checks the wording of the spacing card and the three labels by rendering them to static markup
 * and comparing their texts. The expected texts come from the real translations, so a change of
 * wording there can fail these tests.
 */
import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, test } from 'vitest'
import { i18n } from '../../ui/index.ts'
import type { SliceSpacing } from '../measured/spacing-analysis.ts'
import { SpacingCard } from './spacing-card.tsx'
import { SpacingDeltaLabel, SpacingGradeChip, SpacingGradeOnlyChip } from './spacing-chips.tsx'

/**
 * A series without warnings, from which the tests derive the others. The tilt has an angle
 * although its flag is off, so switching on the flag is enough to see it rounded.
 */
const spacing: SliceSpacing = {
  ok: true, spacingMm: 1.25, thicknessMm: 2, grade: 'good', uneven: false, hasGaps: false, missingSlices: false, gantryTilt: false, gantryTiltDeg: 2.04,
}

/**
 * Turns each tag into a bar and splits there, which leaves the visible texts in their order.
 * Attributes such as aria-label vanish with their tags.
 */
const textOf = (node: ReactNode) => renderToStaticMarkup(node).replaceAll(/<[^>]*>/g, '|').split('|').filter(Boolean)

// The language belongs to the shared i18n instance, so a test that leaves it on Turkish would
// break the English texts of the next.
afterEach(async () => void (await i18n.changeLanguage('en')))

test('the spacing is written as the language does, and on the card with a point', async () => {
  expect(textOf(<SpacingGradeChip analysis={spacing} />)).toEqual(['Good · 1.25 mm'])
  await i18n.changeLanguage('tr')
  expect(textOf(<SpacingGradeChip analysis={spacing} />)[0]).toContain('1,25')
  expect(textOf(<SpacingDeltaLabel analysis={spacing} />)[0]).toContain('1,25')
  // The headline comes first, so the spacing is at index 1.
  expect(textOf(<SpacingCard analysis={spacing} />)[1]).toContain('1.25')
})

test('the card lists what applies, in its order', () => {
  expect(textOf(<SpacingCard analysis={{ ...spacing, thicknessMm: null }} />)).toEqual([
    'Slice thickness is good for volume measurement', 'Slice spacing 1.25 mm',
  ])
  // The texts are joined so that one pattern can check their order as well.
  const warned = textOf(<SpacingCard analysis={{ ...spacing, uneven: true, hasGaps: true, missingSlices: true, gantryTilt: true }} />).join(' ')
  expect(warned).toMatch(/thickness is good.*Uneven.*Inter-slice gap.*missing slices.*~2\.0°/)
})

test('without figures only the card speaks', () => {
  const failed = { ok: false, reason: 'single_slice' } as const
  expect(textOf(<SpacingCard analysis={undefined} />)).toEqual(['Checking slice spacing…'])
  expect(textOf(<SpacingCard analysis={failed} />)[0]).toMatch(/only one slice/)
  for (const Label of [SpacingGradeChip, SpacingGradeOnlyChip, SpacingDeltaLabel]) {
    for (const analysis of [undefined, failed]) expect(textOf(<Label analysis={analysis} />)).toEqual([])
  }
})
