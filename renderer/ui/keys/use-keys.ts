/** The only listener for the shortcuts of a page. Escape is not among them; see escape-stack.ts. */
import { use, useEffect, useEffectEvent } from 'react'
import { OwnDialog, topDialog } from './top-dialog.ts'
import type { KeyName, KeyScope } from './keys.ts'
import { isUsedByControl, matchKeys, pressNames } from './match-key.ts'

/** Gets the press as the table of keys writes it. May answer a function that is called once the key is let go. */
type KeyAction = (press: string) => void | (() => void)
type KeyActions<Scope extends KeyScope> = { readonly [Name in KeyName<Scope>]?: KeyAction }

type Listener = {
  readonly scope: KeyScope
  readonly dialog: () => HTMLDialogElement | null
  readonly actions: () => Partial<Record<string, KeyAction>>
}

/** The listener that came last is asked first. */
const listeners: Listener[] = []
/** The actions that end once their key is let go, by the code of the key. */
const held = new Map<string, { readonly by: Listener; readonly release: () => void }>()

function letGo(code: string): void {
  const action = held.get(code)
  held.delete(code)
  action?.release()
}

function letAllGo(by?: Listener): void {
  for (const [code, action] of held) if (!by || action.by === by) letGo(code)
}

function hear(event: KeyboardEvent): void {
  const names = pressNames(event)
  if (event.isComposing) return
  const isUsed = names.some((name) => isUsedByControl(event.target, name))
  const dialog = topDialog()
  for (const listener of listeners.toReversed()) {
    const isMeant = !isUsed && listener.dialog() === dialog
    for (const { name, press, repeats, passes, everywhere } of matchKeys(listener.scope, names)) {
      const act = isMeant || everywhere ? listener.actions()[name] : undefined
      if (!act) continue
      if (!event.repeat || repeats) {
        letGo(event.code)
        const release = act(press)
        if (release) held.set(event.code, { by: listener, release })
      }
      if (passes) continue
      event.preventDefault()
      return
    }
  }
}

function hearRelease(event: KeyboardEvent): void {
  letGo(event.code)
}

function hearBlur(): void {
  letAllGo()
}

function follow(listener: Listener): () => void {
  window.addEventListener('keydown', hear)
  window.addEventListener('keyup', hearRelease)
  window.addEventListener('blur', hearBlur)
  listeners.push(listener)
  return () => {
    listeners.splice(listeners.indexOf(listener), 1)
    letAllGo(listener)
  }
}

/** Binds shortcuts from the table to actions, for as long as the component lives and `isOn` is true. */
export function useKeys<Scope extends KeyScope>(scope: Scope, actions: KeyActions<Scope>, isOn = true): void {
  const dialog = use(OwnDialog)
  const current = useEffectEvent(() => actions)
  useEffect(() => {
    if (!isOn) return undefined
    return follow({ scope, dialog: () => dialog?.current ?? null, actions: () => current() })
  }, [scope, dialog, isOn])
}
