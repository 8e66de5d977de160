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
  /** Call when somebody asks for the page itself. */
  arrived(hasCookie: boolean): void
}

function outcome<T = void>() {
  let settle!: (value: T) => void
  const settled = new Promise<T>((resolve) => (settle = resolve))
  return { settle, settled }
}

export function createReception(): Reception {
  const expect = () => ({ asked: outcome(), sentOn: outcome(), arrived: outcome<boolean>() })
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
    arrived: (hasCookie) => expected.arrived.settle(hasCookie),
  }
}
