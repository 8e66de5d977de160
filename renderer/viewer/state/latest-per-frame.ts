export type LatestPerFrame<T> = { request(value: T): void; cancel(): void }

/** Calls `deliver` at most once for each displayed frame, with the latest value that was requested. */
export function latestPerFrame<T>(deliver: (value: T) => void): LatestPerFrame<T> {
  let frame: number | undefined
  let latest: T
  return {
    request(value) {
      latest = value
      frame ??= requestAnimationFrame(() => {
        frame = undefined
        deliver(latest)
      })
    },
    cancel() {
      if (frame !== undefined) cancelAnimationFrame(frame)
      frame = undefined
    },
  }
}
