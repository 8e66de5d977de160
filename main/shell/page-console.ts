/** Writes the pages' warnings and errors to the host's console, without the paths of the user's files. */
import { redactLogText } from '#shared/errors/log-text.ts'
import { advancedWindowKind } from './advanced-windows.ts'

export function forwardPageConsole(pageId: number, level: 'log' | 'warn' | 'error', text: string): void {
  if (level !== 'log') console[level](`[${advancedWindowKind(pageId) ?? 'renderer'}] ${redactLogText(text)}`)
}
