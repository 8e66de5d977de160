/** A pause as long as this ends a gesture on a touchpad, or with a wheel that turns without notches. */
const PAUSE_MS = 200

/** A finger that rests or clicks on a mouse whose surface scrolls, such as Apple's, turns it by less than this part of a notch. */
const TREMBLE = 0.08

/** What browsers count for one notch of the wheel. How many pixels they scroll for it differs from system to system. */
const NOTCH = 120

/** How many notches the wheel was turned down. With Shift held it scrolls sideways, and this tells of it all the same. */
export const notchesOf = (event: WheelEvent & { readonly wheelDelta?: number }): number => -(event.wheelDelta ?? 0) / NOTCH

/**
 * Converts turns of the wheel, in notches, into slices. While the page is busy, the browser hands over many notches as
 * one event. A touchpad sends a stream of small fractions, of which the first ones already count as a slice, so that every
 * stroke is answered. All others add up, since a quick stroke sends larger fractions and must lead no further than a slow one.
 */
export function createWheelSteps(): (notches: number, now: number) => number {
  let part = 0
  let last = -Infinity
  let isStream = false
  return (notches, now) => {
    if (now - last > PAUSE_MS || notches * part < 0) {
      part = Math.sign(notches) * (1 - TREMBLE)
      isStream = false
    }
    last = now
    isStream ||= Math.abs(notches) < 1
    // Some desktops count one notch as one and a half.
    part = isStream ? part + notches : Math.trunc(notches)
    const whole = Math.trunc(part)
    part -= whole
    return whole
  }
}
