/** The file arrived, but there is no picture to be had from it. Only where the reason is 'late' can it help to ask again. */
export class UnreadableImageError extends Error {
  override name = 'UnreadableImageError'
  /** 'unsupported': whole, but stored in a way that cannot be shown; 'late': no decoder has answered. */
  readonly reason: 'noPixels' | 'damaged' | 'unsupported' | 'late'

  constructor(reason: UnreadableImageError['reason'], cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
    this.reason = reason
  }
}
