import type { enMain } from '../en/main.ts'
import type { Translation } from '../../translation.ts'
import { dialog } from './main/dialog.ts'
import { exportErrors } from './main/export-errors.ts'
import { start } from './main/start.ts'
import { windowTitle } from './main/window-title.ts'

export const trMain: Translation<typeof enMain> = {
  dialog,
  exportErrors,
  start,
  windowTitle,
}
