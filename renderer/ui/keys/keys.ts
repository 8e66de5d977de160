/** Every shortcut of the pages, once: where it holds, how it is pressed, and what the list of shortcuts says of it. */
import type { ParseKeys, TFunction } from 'i18next'

type Text = ParseKeys<'viewer'>

type Key = {
  /** A letter stands for what the key types, with Ctrl or Command in front alike: "P", "Ctrl+Z", "Alt+ArrowLeft", "?". */
  readonly presses: readonly string[]
  /** What it does. A key without this text is not in the list of shortcuts. */
  readonly text?: Text
  /** In place of the name of its first press. */
  readonly label?: Text
  /** A key that is held acts again and again. */
  readonly repeats?: true
  /** The press is left to other keys and to the page as well. */
  readonly passes?: true
}

export const KEYS = {
  /** The active cell, while it shows images. */
  cell: {
    probe: { presses: ['P'], text: 'shortcuts.probe' },
    bidirectional: { presses: ['B'], text: 'shortcuts.bidirectional' },
    windowLevelRegion: { presses: ['R'], text: 'shortcuts.windowLevelRegion' },
    // Their places too: many keyboards write these signs elsewhere.
    smallerBrush: { presses: ['[', 'BracketLeft'], repeats: true },
    largerBrush: { presses: [']', 'BracketRight'], repeats: true },
    cine: { presses: ['Space'], text: 'shortcuts.cine' },
    // The second one is the place of "?" on most keyboards.
    help: { presses: ['?', 'Shift+Slash'], text: 'shortcuts.help' },
    phase: { presses: ['Alt+ArrowLeft', 'Alt+ArrowRight'], text: 'shortcuts.phase', label: 'shortcuts.phaseKey', repeats: true },
    slice: { presses: ['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End'] },
    /** Whoever scrolls by hand takes over from playback. */
    takeOver: { presses: ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'PageUp', 'PageDown'], passes: true },
  },
  /** While a range of values is chosen for a lesion. Held down. */
  lesionRange: { hide: { presses: ['H'] } },
  /** The active cell, while it shows a document, */
  document: {
    previousPage: { presses: ['PageUp', 'ArrowUp'], repeats: true },
    nextPage: { presses: ['PageDown', 'ArrowDown'], repeats: true },
    fit: { presses: ['0'] },
    zoomIn: { presses: ['Ctrl++', 'Ctrl+='], repeats: true },
    zoomOut: { presses: ['Ctrl+-', 'Ctrl+_'], repeats: true },
  },
  /** an ECG, */
  ecg: {
    panLeft: { presses: ['ArrowLeft'], repeats: true },
    panRight: { presses: ['ArrowRight'], repeats: true },
    fit: { presses: ['0'] },
    zoomIn: { presses: ['Ctrl++', 'Ctrl+='], repeats: true },
    zoomOut: { presses: ['Ctrl+-', 'Ctrl+_'], repeats: true },
  },
  /** a report */
  report: {
    scroll: { presses: ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Space'], repeats: true },
  },
  /** or a video. */
  video: {
    play: { presses: ['Space'] },
    back: { presses: ['ArrowLeft'], repeats: true },
    forward: { presses: ['ArrowRight'], repeats: true },
    mute: { presses: ['M'] },
  },
  /** The three planes of a volume. */
  mpr: {
    maximize: { presses: ['Enter', 'F4'] },
  },
  /** All of the window. */
  window: {
    undo: { presses: ['Ctrl+Z'], repeats: true },
    redo: { presses: ['Ctrl+Y', 'Ctrl+Shift+Z', 'Ctrl+Shift+Y'], repeats: true },
    copyImage: { presses: ['Ctrl+Shift+C'] },
    snapshot: { presses: ['Ctrl+Shift+S'] },
  },
} as const satisfies Record<string, Record<string, Key>>

export type KeyScope = keyof typeof KEYS
export type KeyName<Scope extends KeyScope = KeyScope> = keyof (typeof KEYS)[Scope]

/** The scope's keys with the common type that the table's literal types hide. */
export const keysOf = <Scope extends KeyScope>(scope: Scope) => Object.entries(KEYS[scope]) as [KeyName<Scope>, Key][]

const NAMES: Readonly<Record<string, Text | '←' | '→'>> = {
  Space: 'shortcuts.cineKey',
  ArrowUp: 'shortcuts.slicePrevKey',
  ArrowDown: 'shortcuts.sliceNextKey',
  ArrowLeft: '←',
  ArrowRight: '→',
}

/** As tooltips and menus show it: "Alt+←". */
export function pressLabel(press: string, t: TFunction<'viewer'>): string {
  const name = press.slice(press.lastIndexOf('+', press.length - 2) + 1)
  const text = NAMES[name]
  return press.slice(0, -name.length) + (text?.startsWith('shortcuts.') ? t(text as Text) : (text ?? name))
}
