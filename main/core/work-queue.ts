export type WorkQueue = <T>(task: () => Promise<T>) => Promise<T>

/** Runs tasks one after another, each after the one before has settled, whatever its outcome. */
export function createWorkQueue(): WorkQueue {
  let last: Promise<unknown> = Promise.resolve()
  // Whoever asked for the task hears of its outcome; the queue keeps none, which may be a large file.
  const forget = () => {}
  return (task) => {
    const turn = last.then(task)
    last = turn.then(forget, forget)
    return turn
  }
}
