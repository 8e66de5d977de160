/** Why the program cannot start, in the user's language. */
import type { enMain } from '#resources/locales/en/main.ts'

type Reason = keyof (typeof enMain)['start']

/** The texts are loaded only here, because a start that succeeds does without them until its window is there. */
export async function startFailure(reason: Reason, values?: Readonly<Record<string, string>>): Promise<Error> {
  const { tMain } = await import('./host-texts.ts')
  return new Error(tMain(`start.${reason}`, values))
}
