import { dialog } from './main/dialog.ts'
import { exportErrors } from './main/export-errors.ts'
import { start } from './main/start.ts'
import { windowTitle } from './main/window-title.ts'

export const enMain = {
  dialog,
  exportErrors,
  start,
  windowTitle,
} as const
