const endTouch = (touch: Event) => touch.stopPropagation()
const forget = ({ currentTarget }: Event) => currentTarget?.removeEventListener('touchstart', endTouch, true)

/**
 * Gives a press on an image to an element that lies there, which then also hears of the pointer outside of itself. The tools of the image
 * do nothing: the browser sends no mouse events after such a press, and the touch of the finger ends here. That of a second finger does not,
 * since two zoom.
 */
export function takePress(press: Pick<PointerEvent, 'pointerId' | 'preventDefault'>, by: Element): void {
  press.preventDefault()
  by.setPointerCapture(press.pointerId)
  by.addEventListener('touchstart', endTouch, { capture: true, once: true })
  by.addEventListener('lostpointercapture', forget, { once: true })
}
