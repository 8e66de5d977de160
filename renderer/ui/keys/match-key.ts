/** Which shortcut a key press means, and when it means none because the focused control uses the key itself. */
import { keysOf, type KeyName, type KeyScope } from './keys.ts'
import { isTypingTarget } from './typing-target.ts'

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** The names under which the table of keys may know the press. */
export function pressNames({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyPress): readonly string[] {
  const isCommand = ctrlKey || metaKey
  // Some layouts write signs with Ctrl and Alt together.
  const modifiers = (isCommand ? 'Ctrl+' : '') + (altKey && !isCommand ? 'Alt+' : '')
  const shifted = modifiers + (shiftKey ? 'Shift+' : '')
  if (key === ' ') return [`${shifted}Space`]
  if (key.length > 1) return [shifted + key]
  if (/^[a-z]$/i.test(key)) return [shifted + key.toUpperCase()]
  // A sign says by itself whether Shift is held. Where the keyboard writes another script, letters go by their place.
  return [modifiers + key, shifted + code.replace(/^Key/, '')]
}

/** What controls do with keys while they have the focus. Menus and lists also jump to what is typed. */
const USED_BY_CONTROLS: readonly (readonly [selector: string, keys: RegExp])[] = [
  ['[role="menu"], [role="listbox"], [role="combobox"]', /^(?!Ctrl\+)/],
  ['a, button, input:not([type="range"]), [role="button"], [role="treeitem"]', /^(Space|Enter)$/],
  ['[role="tree"], [role="grid"], [role="tablist"], [role="radio"], [role="slider"], input:not([type="checkbox"])', /^(Arrow|Page|Home|End)/],
]

export function isUsedByControl(target: EventTarget | null, press: string): boolean {
  if (isTypingTarget(target)) return true
  return target instanceof Element && USED_BY_CONTROLS.some(([selector, keys]) => keys.test(press) && target.closest(selector) !== null)
}

type Match<Scope extends KeyScope> = { readonly name: KeyName<Scope>; readonly press: string; readonly repeats: boolean; readonly passes: boolean }

/** Those that pass the press on come first. */
export function matchKeys<Scope extends KeyScope>(scope: Scope, names: readonly string[]): readonly Match<Scope>[] {
  const matches = keysOf(scope).flatMap(([name, { presses, repeats = false, passes = false }]) => {
    const press = presses.find((each) => names.includes(each))
    return press ? [{ name, press, repeats, passes }] : []
  })
  return matches.toSorted((a, b) => Number(b.passes) - Number(a.passes))
}
