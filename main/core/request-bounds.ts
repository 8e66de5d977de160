/** Refuses requests that are too large, so that no handler meets a size that it cannot bear. Each handler still checks what the values mean. */
import { REQUEST_LIMITS, USUAL_LIMITS, type RequestChannel } from '#bridge/channels.ts'

export function assertWithinBounds(channel: string, args: readonly unknown[]): void {
  const { textChars, values, bytes } = { ...USUAL_LIMITS, ...REQUEST_LIMITS[channel as RequestChannel] }
  const refuse = () => {
    throw new Error('REQUEST_TOO_LARGE')
  }
  const holders: object[] = [args]
  let count = 0
  // The list grows while it is gone through. Recursion would fail on a request that nests very deeply.
  for (const holder of holders) {
    const members: readonly unknown[] = Array.isArray(holder) ? holder : Object.values(holder)
    count += members.length
    if (count > values) refuse()
    for (const member of members) {
      if (typeof member === 'string' && member.length > textChars) refuse()
      if (typeof member !== 'object' || member === null) continue
      if (!(member instanceof Uint8Array)) holders.push(member)
      else if (!bytes) refuse()
    }
  }
}
