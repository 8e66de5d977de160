import type { UpdateErrorCode } from '#shared/windows/window-records.ts'

/** A failure whose kind is known where it happens. */
export class UpdateError extends Error {
  constructor(
    readonly kind: UpdateErrorCode,
    message: string,
  ) {
    super(message)
  }
}

export function classifyUpdateError(error: unknown): UpdateErrorCode {
  if (error instanceof UpdateError) return error.kind
  // A failed `fetch` tells what went wrong only in the error's cause.
  const { message = '', cause } = error instanceof Error ? error : new Error(String(error))
  // Errors of the file system quote a path, in which a folder named "workspace" would be taken for the word "space".
  const text = `${message.replace(/'.*'/g, '')} ${cause instanceof Error ? `${(cause as NodeJS.ErrnoException).code} ${cause.message}` : ''}`.toLowerCase()
  const says = (...words: string[]) => words.some((word) => text.includes(word))
  if (says('cancel')) return 'cancelled'
  if (says('enospc', 'disk', 'space')) return 'disk'
  if (says('network', 'fetch failed', 'enet', 'econn', 'enotfound', 'timeout', 'dns', 'terminated')) return 'network'
  return 'other'
}
