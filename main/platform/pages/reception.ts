/**
 * Receives a browser that has just started. It first asks for an address that it needs no cookie for, and is sent on from there once it
 * should have one.
 */
import type { ExpectedBrowser } from '../browser/first-page.ts'

export type Reception = {
  /** Waits for another browser from now on. */
  expectBrowser(): ExpectedBrowser
  /** Call when somebody asks for the first address. Settles when he is to be sent on. */
  asked(): Promise<void>
  /** Call when the browser asks for the page itself. */
  arrived(): void
}

function outcome() {
  let settle!: () => void
  const settled = new Promise<void>((resolve) => (settle = resolve))
  return { settle, settled }
}

export function createReception(): Reception {
  const expect = () => ({ asked: outcome(), sentOn: outcome(), arrived: outcome() })
  let expected = expect()
  return {
    expectBrowser() {
      const { asked, sentOn, arrived } = (expected = expect())
      return {
        asked: asked.settled,
        sendOn() {
          sentOn.settle()
          return arrived.settled
        },
      }
    },
    asked() {
      expected.asked.settle()
      return expected.sentOn.settled
    },
    arrived: () => expected.arrived.settle(),
  }
}
