import { dialog } from './main/dialog.ts'
import { exportErrors } from './main/export-errors.ts'

export const enMain = {
  dialog,
  exportErrors,
} as const
