import { dialog } from './main/dialog.ts'
import { exportErrors } from './main/export-errors.ts'
import { windowTitle } from './main/window-title.ts'

export const enMain = {
  dialog,
  exportErrors,
  windowTitle,
} as const
