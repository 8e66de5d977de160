// Runs before the first paint, so that the window never flashes in the other theme, or with another window's greeting.
if (location.hash) document.documentElement.classList.add('advanced')
try {
  if (localStorage.getItem('orvelle-theme') !== 'light') document.documentElement.classList.add('dark')
} catch {
  // Without storage the page starts light.
}

// Holds what the user drops on the greeting, while the part of the page that takes drops is still loading. The browser
// alone would refuse the files.
if (!location.hash) {
  const early = { files: [], listening: new AbortController() }
  const { signal } = early.listening
  const onFiles = (type, take) =>
    addEventListener(type, (event) => {
      if (!event.dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      take(event.dataTransfer)
    }, { signal })
  for (const type of ['dragenter', 'dragover']) onFiles(type, (data) => void (data.dropEffect = 'copy'))
  onFiles('drop', (data) => void (early.files = [...data.files]))
  globalThis.earlyDrop = early
}
