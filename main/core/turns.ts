/** Long loops give the host's other work a turn now and then. */
const TURN_MS = 10

/** `if (turn.isOver()) await turn.next()` inside the loop. */
export function startTurn(): { isOver(): boolean; next(): Promise<void> } {
  let started = performance.now()
  return {
    isOver: () => performance.now() - started > TURN_MS,
    async next() {
      await new Promise((resolve) => setImmediate(resolve))
      started = performance.now()
    },
  }
}
