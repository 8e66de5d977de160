import { pause } from './pause.ts'

/**
 * Settles once nobody drags or writes in this part of the page, or once it has gone, maybe with a text still being written. Call before it is
 * replaced, or a drawing in hand would be cut short.
 */
export async function untilHandsRest(part: ParentNode): Promise<void> {
  while (part.isConnected && part.querySelector(':active, form')) await pause(200)
}
