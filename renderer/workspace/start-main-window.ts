/** What the main window listens to for as long as it lives. Answers the function that ends it. */
import { followAdvancedWindow } from './advanced-windows.ts'
import { openDropped } from './dropped-files.ts'
import { followLayoutWithPanels } from './panel-state.ts'
import { followScan } from './scan-session.ts'
import { followAutofill } from './viewport-autofill.ts'

async function openHandedPath(path: string | undefined): Promise<void> {
  if (!path) return
  const found = await vexa.resolveDropPath(path)
  if (found.ok) await openDropped([found])
}

export function startMainWindow(): () => void {
  const stops = [followScan(), followAutofill(), followAdvancedWindow(), followLayoutWithPanels(), vexa.onShellOpenPath((path) => void openHandedPath(path))]
  // The host hands it out once, so a second start of the page opens nothing.
  void vexa.takePendingShellOpen().then(openHandedPath)
  return () => {
    for (const stop of stops) stop()
  }
}
