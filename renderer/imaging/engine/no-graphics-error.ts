/** The browser gives the page no graphics, so that no image can be drawn. */
export class NoGraphicsError extends Error {
  override name = 'NoGraphicsError'
  override message = 'There is no WebGL to draw with'
}
