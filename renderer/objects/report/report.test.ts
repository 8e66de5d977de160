/*
 * Checks the text copied from a report and the folding of its sections, both on one small report
 * with nested, unnamed and empty items.
 */
import { expect, test } from 'vitest'
import type { ReportNode } from '#shared/dicom/object-records.ts'
import { collectContainers, isOpen, OPEN_AT_FIRST, toggled } from './open-sections.ts'
import { reportPlainText } from './report-plain-text.ts'

const common = { relationship: null, children: [] as readonly ReportNode[] }
const section = (label: string | null, ...children: ReportNode[]): ReportNode => ({ ...common, type: 'container', continuity: null, label, children })
const text = (label: string | null, value: string, ...children: ReportNode[]): ReportNode => ({ ...common, type: 'text', label, text: value, children })

/**
 * Values count in the paths too: the unnamed section comes after two texts and has the path 0.2,
 * and "Old" inside it has 0.2.1.
 */
const REPORT = [
  section(
    'Impression',
    text('Summary', 'Normal'),
    text('Comment', ''),
    section(null, { ...common, type: 'num', label: 'Size', value: '12.5', unit: 'mm', children: [text('Side', 'Left')] }, section('Old', text(null, 'same'))),
  ),
  { ...common, type: 'reference', label: null, refKind: 'image' } as const,
]

// The unnamed section writes no line but still takes up a level, so "Size" stands four blanks in,
// not two. The translation function returns its key, which is why the reference appears as one.
test('the copied text holds all, two blanks further in at each level', () => {
  expect(reportPlainText('Findings', REPORT, (key) => key).split('\n')).toEqual([
    'Findings', 'Impression', '  Summary: Normal', '  Comment: ', '    Size: 12.5 mm', '      Side: Left', '    Old', '      same', 'report.imageReference',
  ])
})

// U+2068 and U+2069 enclose a label so that its direction cannot reorder the figures after it. The
// override character U+202E in the second label is dropped.
test('a label in another direction leaves the figures beside it in their places', () => {
  const report = [text('מידות', '0.7 x 7.0 mm, 3 of 5'), text('Size\u202e', '0.7 x 7.1 mm')]
  expect(reportPlainText(null, report, (key) => key)).toBe('\u2068מידות\u2069: 0.7 x 7.0 mm, 3 of 5\n\u2068Size\u2069: 0.7 x 7.1 mm')
})

test('two levels are open at first, and each section can be toggled', () => {
  const paths = collectContainers(REPORT)
  expect(paths).toEqual(['0', '0.2', '0.2.1'])
  const openOf = (sections: typeof OPEN_AT_FIRST) => paths.map((path) => isOpen(sections, path))
  expect(openOf(OPEN_AT_FIRST)).toEqual([true, true, false])
  // Closing section 0 leaves 0.2 open, because the answer for a path does not depend on the
  // sections around it.
  expect(openOf(toggled(toggled(OPEN_AT_FIRST, '0'), '0.2.1'))).toEqual([false, true, true])
  expect(openOf(toggled({ mode: 'all-open', toggles: new Map() }, '0'))).toEqual([false, true, true])
})
