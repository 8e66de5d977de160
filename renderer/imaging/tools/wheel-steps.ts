/** A gesture on a touchpad, or with a wheel that turns without notches, ends with a pause as long as this. */
const PAUSE_MS = 200

/**
 * Turns of the wheel, in notches, into slices. While the page is busy, the browser hands it many notches as one; a
 * touchpad sends a stream of small parts of one, of which the first already counts, so that every touch is answered.
 */
export function createWheelSteps(): (notches: number, now: number) => number {
  let part = 0
  let last = -Infinity
  return (notches, now) => {
    const isNewGesture = now - last > PAUSE_MS || notches * part < 0
    last = now
    const steps = Math.round(notches)
    if (steps !== 0 || isNewGesture) {
      part = 0
      return steps || Math.sign(notches)
    }
    part += notches
    const whole = Math.trunc(part)
    part -= whole
    return whole
  }
}
