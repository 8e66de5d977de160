/** The work's answer, or `tooLate` once the time is over; the work itself goes on. */
export async function withinTime<T>(limitMs: number, work: Promise<T>, tooLate: T): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise<T>((resolve) => {
    timer = setTimeout(resolve, limitMs, tooLate)
  })
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}
