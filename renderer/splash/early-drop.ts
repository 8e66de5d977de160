/**
 * Holds what the user drops on the window while the greeting covers it, since the part of the page that takes drops is still loading.
 * The browser alone would refuse the files.
 */
let dropped: readonly File[] = []
let listening: AbortController | undefined

const carriesFiles = (data: DataTransfer | null): data is DataTransfer => data?.types.includes('Files') ?? false

export function holdEarlyDrops(): void {
  listening = new AbortController()
  const { signal } = listening
  for (const type of ['dragenter', 'dragover'] as const) {
    window.addEventListener(type, (event) => {
      if (!carriesFiles(event.dataTransfer)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
    }, { signal })
  }
  window.addEventListener('drop', (event) => {
    if (!carriesFiles(event.dataTransfer)) return
    event.preventDefault()
    dropped = [...event.dataTransfer.files]
  }, { signal })
}

/** Answers the files that were dropped last. From now on the caller has to listen himself. */
export function takeEarlyDrop(): readonly File[] {
  listening?.abort()
  const files = dropped
  dropped = []
  return files
}
