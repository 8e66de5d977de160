import type { MouseEvent } from 'react'

/** Lets a press reach the image beneath a text, which takes the pointer only for its tooltip. */
export function passPress({ nativeEvent }: MouseEvent<HTMLElement>, image: HTMLElement | null): void {
  const Press = nativeEvent.constructor as typeof globalThis.MouseEvent
  if (image?.dispatchEvent(new Press(nativeEvent.type, nativeEvent)) === false) nativeEvent.preventDefault()
}
