// Runs before the first paint, so that the window never flashes in the other theme, or with another window's greeting
// or another system's title.
if (!navigator.platform.startsWith('Win')) document.title = document.title.replace(' for Windows', '')
if (location.hash) document.documentElement.classList.add('advanced')
try {
  if (localStorage.getItem('orvelle-theme') !== 'light') document.documentElement.classList.add('dark')
} catch {
  // Without storage the page starts light.
}
