/** A pause as long as this ends a gesture on a touchpad, or with a wheel that turns without notches. */
const PAUSE_MS = 200

/**
 * Converts turns of the wheel, in notches, into slices. While the page is busy, the browser hands over many notches as
 * one event. A touchpad sends a stream of small fractions, of which the first already counts as a slice, so that every
 * touch is answered. All others add up, since a quick stroke sends larger fractions and must lead no further than a slow one.
 */
export function createWheelSteps(): (notches: number, now: number) => number {
  let part = 0
  let last = -Infinity
  return (notches, now) => {
    const isNewGesture = now - last > PAUSE_MS || notches * part < 0
    last = now
    if (isNewGesture) {
      part = 0
      return Math.round(notches) || Math.sign(notches)
    }
    part += notches
    const whole = Math.trunc(part)
    part -= whole
    return whole
  }
}
