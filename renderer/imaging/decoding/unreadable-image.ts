/** The file arrived, but there is no picture to be had from it. Asking again will not help. */
export class UnreadableImageError extends Error {
  override name = 'UnreadableImageError'
  /** 'unsupported': whole, but stored in a way that cannot be shown. */
  readonly reason: 'noPixels' | 'damaged' | 'unsupported'

  constructor(reason: UnreadableImageError['reason'], cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
    this.reason = reason
  }
}
