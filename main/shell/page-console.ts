/** The pages' console lines in the host's own, without the way to a user's files. */
import { redactLogText } from '#shared/errors/log-text.ts'
import { advancedWindowKind } from './advanced-windows.ts'

/** Only warnings and errors; what a page merely tells is for its own developer tools. */
export function forwardPageConsole(pageId: number, level: 'log' | 'warn' | 'error', text: string): void {
  if (level !== 'log') console[level](`[${advancedWindowKind(pageId) ?? 'renderer'}] ${redactLogText(text)}`)
}
