/** The file arrived, but no picture can be made from it. Trying again can help only where the reason is 'late'. */
export class UnreadableImageError extends Error {
  override name = 'UnreadableImageError'
  /**
   * 'unsupported': the image is sound but stored in a way that cannot be shown. 'tooLarge': it has more rows or columns than
   * can be drawn. 'late': no decoder has answered in time. 'forbidden': the browser may not run the decoder.
   */
  readonly reason: 'noPixels' | 'damaged' | 'unsupported' | 'tooLarge' | 'late' | 'forbidden'
  /** Set if the frame lies behind the end of the pixels, which hold only so many. */
  readonly framesHeld?: number

  constructor(reason: UnreadableImageError['reason'], cause: unknown, framesHeld?: number) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
    this.reason = reason
    if (framesHeld !== undefined) this.framesHeld = framesHeld
  }
}
