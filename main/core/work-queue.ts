export type WorkQueue = <T>(task: () => Promise<T>) => Promise<T>

/** Runs tasks one after another, each after the one before has settled, whatever its outcome. */
export function createWorkQueue(): WorkQueue {
  let last: Promise<unknown> = Promise.resolve()
  // The caller gets the outcome. The queue must not hold on to it until the next task, because it may be a large file.
  const forget = () => {}
  return (task) => {
    const outcome = last.then(task)
    last = outcome.then(forget, forget)
    return outcome
  }
}
