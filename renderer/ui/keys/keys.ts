/**
 * The table of all shortcuts of the pages. It says where a key works, how it is pressed, and how the list of shortcuts
 * describes it.
 */
import type { ParseKeys, TFunction } from 'i18next'
import { withOwnKeys } from './own-keys.ts'

type Text = ParseKeys<'viewer'>

type Key = {
  /**
   * A letter or a sign means what the key types, not where it lies on the keyboard. "Ctrl" also stands for the Command
   * key. Examples: "P", "Ctrl+Z", "Alt+ArrowLeft", "?".
   */
  readonly presses: readonly string[]
  /** What the key does, for the list of shortcuts. A key without this text is not listed there. */
  readonly text?: Text
  /** The name of the key in the list of shortcuts. Without it the name of its first press is shown. */
  readonly label?: Text
  /** Whether the action repeats while the key is held down. */
  readonly repeats?: true
  /** Whether other shortcuts and the page get the press as well. */
  readonly passes?: true
  /**
   * Whether the key also works while a dialog is open or a field has the focus, to which it means nothing. Otherwise it belongs to the
   * page or dialog that its component stands in.
   */
  readonly everywhere?: true
}

export const KEYS = {
  /** These keys work in the active cell while it shows images. */
  cell: {
    probe: { presses: ['P'], text: 'shortcuts.probe' },
    bidirectional: { presses: ['B'], text: 'shortcuts.bidirectional' },
    windowLevelRegion: { presses: ['R'], text: 'shortcuts.windowLevelRegion' },
    // Many keyboards have these signs on other keys, so the keys in their usual places work too.
    smallerBrush: { presses: ['[', 'BracketLeft'], repeats: true },
    largerBrush: { presses: [']', 'BracketRight'], repeats: true },
    cine: { presses: ['Space', 'Shift+Space'], text: 'shortcuts.cine' },
    // The second press is where most keyboards have the question mark.
    help: { presses: ['?', 'Shift+Slash'], text: 'shortcuts.help' },
    phase: { presses: ['Alt+ArrowLeft', 'Alt+ArrowRight'], text: 'shortcuts.phase', label: 'shortcuts.phaseKey', repeats: true },
    slice: { presses: ['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End'] },
    /** Scrolling by hand ends the playback. */
    takeOver: { presses: ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'PageUp', 'PageDown'], passes: true },
  },
  /** This key works while a range of values is chosen for a lesion. It hides the preview as long as it is held down. */
  lesionRange: { hide: { presses: ['H'] } },
  /** These keys work in the active cell while it shows a document. Here and in the next three, Shift makes no difference. */
  document: {
    previousPage: { presses: ['PageUp', 'ArrowUp', 'Shift+PageUp', 'Shift+ArrowUp'], repeats: true },
    nextPage: { presses: ['PageDown', 'ArrowDown', 'Shift+PageDown', 'Shift+ArrowDown'], repeats: true },
    fit: { presses: ['0'] },
    zoomIn: { presses: ['Ctrl++', 'Ctrl+='], repeats: true },
    zoomOut: { presses: ['Ctrl+-', 'Ctrl+_'], repeats: true },
  },
  /** These keys work in the active cell while it shows an ECG. */
  ecg: {
    panLeft: { presses: ['ArrowLeft', 'Shift+ArrowLeft'], repeats: true },
    panRight: { presses: ['ArrowRight', 'Shift+ArrowRight'], repeats: true },
    fit: { presses: ['0'] },
    zoomIn: { presses: ['Ctrl++', 'Ctrl+='], repeats: true },
    zoomOut: { presses: ['Ctrl+-', 'Ctrl+_'], repeats: true },
  },
  /** These keys work in the active cell while it shows a report. */
  report: {
    up: { presses: ['ArrowUp', 'Shift+ArrowUp'], repeats: true },
    down: { presses: ['ArrowDown', 'Space', 'Shift+ArrowDown', 'Shift+Space'], repeats: true },
    left: { presses: ['ArrowLeft', 'Shift+ArrowLeft'], repeats: true },
    right: { presses: ['ArrowRight', 'Shift+ArrowRight'], repeats: true },
  },
  /** These keys work in the active cell while it shows a video. */
  video: {
    play: { presses: ['Space', 'Shift+Space'] },
    back: { presses: ['ArrowLeft', 'Shift+ArrowLeft'], repeats: true },
    forward: { presses: ['ArrowRight', 'Shift+ArrowRight'], repeats: true },
    mute: { presses: ['M', 'Shift+M'] },
  },
  /** These keys work in the window with three planes of a volume. */
  mpr: {
    maximize: { presses: ['Enter', 'F4'] },
  },
  /** These keys work everywhere in a window. */
  window: {
    undo: { presses: ['Ctrl+Z'], repeats: true },
    redo: { presses: ['Ctrl+Y', 'Ctrl+Shift+Z', 'Ctrl+Shift+Y'], repeats: true },
    copyImage: { presses: ['Ctrl+Shift+C'], everywhere: true },
    snapshot: { presses: ['Ctrl+Shift+S'], everywhere: true },
  },
} as const satisfies Record<string, Record<string, Key>>

export type KeyScope = keyof typeof KEYS
export type KeyName<Scope extends KeyScope = KeyScope> = keyof (typeof KEYS)[Scope]

/** The keys of a scope as records of the type `Key`. The table itself has narrower types. */
export const keysOf = <Scope extends KeyScope>(scope: Scope) => Object.entries(KEYS[scope]) as [KeyName<Scope>, Key][]

const NAMES: Readonly<Record<string, Text | '←' | '→'>> = {
  Space: 'shortcuts.cineKey',
  ArrowUp: 'shortcuts.slicePrevKey',
  ArrowDown: 'shortcuts.sliceNextKey',
  ArrowLeft: '←',
  ArrowRight: '→',
}

/** The press as tooltips and menus show it, such as "Alt+←". */
export function pressLabel(press: string, t: TFunction<'viewer'>): string {
  const name = press.slice(press.lastIndexOf('+', press.length - 2) + 1)
  const text = NAMES[name]
  return withOwnKeys(press.slice(0, -name.length)) + (text?.startsWith('shortcuts.') ? t(text as Text) : (text ?? name))
}
