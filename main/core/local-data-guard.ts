/** Keeps work that meets a clearing of local data from granting or storing anything afterwards. */
let runningClearings = 0
let localDataEpoch = 0

/** Take the guard before waiting. It answers false once a clearing has begun, and always when one was running. */
export function localDataGuard(): () => boolean {
  const takenAt = runningClearings > 0 ? undefined : localDataEpoch
  return () => takenAt === localDataEpoch
}

export async function whileClearingLocalData<T>(clear: () => Promise<T>): Promise<T> {
  runningClearings += 1
  localDataEpoch += 1
  try {
    return await clear()
  } finally {
    runningClearings -= 1
  }
}
