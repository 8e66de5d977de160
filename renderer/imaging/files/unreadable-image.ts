/** The file arrived, but there is no picture to be had from it. Asking again will not help. */
export class UnreadableImageError extends Error {
  override name = 'UnreadableImageError'
  readonly reason: 'noPixels' | 'damaged'

  constructor(reason: UnreadableImageError['reason'], cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
    this.reason = reason
  }
}
