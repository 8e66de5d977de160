export const multiViewportTips = {
  title: 'Link your viewports',
  intro: 'With more than one viewport open, these layout-toolbar toggles keep series moving and marked together:',
  linkedScroll: {
    what: 'Scrolling the active cell moves peer cells to the anatomically matching slice.',
    when: 'Use when comparing parallel stacks (for example pre- and post-contrast axial).',
    eligibility: 'Needs parallel (same-orientation) series.',
  },
  referenceLines: {
    what: 'Draws a yellow crosshair on inactive panes showing where the active slice cuts through.',
    when: 'Use to orient yourself across planes while only the active pane scrolls.',
    eligibility: 'Needs series in the same frame of reference (e.g. axial + coronal).',
  },
  linked3DCursor: {
    what: 'Click or drag a point on the active image; peers jump to the same patient point.',
    when: 'Use to pinpoint the same anatomy across orthogonal planes.',
    eligibility: 'Needs series in the same frame of reference (e.g. axial + coronal).',
  },
  notes: 'Turning on the 3D cursor also turns on linked scroll. Reference lines and the 3D cursor cannot be on together.',
  doNotShowAgain: 'Do not show again',
  ok: 'OK',
} as const
