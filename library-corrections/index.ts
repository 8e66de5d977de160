/**
 * Faults of the libraries that nobody can put right from outside. Each has a file of its own, which says what goes wrong
 * without it, and is corrected in the library's text while the pages are built.
 */
import path from 'node:path'
import type { Plugin } from 'vite'
import { damagedImageShowsTheOneBefore } from './decoders/damaged-image-shows-the-one-before.ts'
import { halfALosslessJpegPassesForWhole } from './decoders/half-a-lossless-jpeg-passes-for-whole.ts'
import { losslessJpegAddsHalves } from './decoders/lossless-jpeg-adds-halves.ts'
import { losslessJpegLosesDeepColour } from './decoders/lossless-jpeg-loses-deep-colour.ts'
import { twelveBitJpegIsTooBright } from './decoders/twelve-bit-jpeg-is-too-bright.ts'
import { twelveBitJpegRefusesColour } from './decoders/twelve-bit-jpeg-refuses-colour.ts'
import { twelveBitJpegStrays } from './decoders/twelve-bit-jpeg-strays.ts'
import { brightestPixelsAreAlike } from './drawing/brightest-pixels-are-alike.ts'
import { closedViewLeavesItsSize } from './drawing/closed-view-leaves-its-size.ts'
import { eachVolumeWaitsForItsOwnShaders } from './drawing/each-volume-waits-for-its-own-shaders.ts'
import { handsTakeTurns } from './drawing/hands-take-turns.ts'
import { heldKeyStopsDrawing } from './drawing/held-key-stops-drawing.ts'
import { oneFailureEndsAllDrawing } from './drawing/one-failure-ends-all-drawing.ts'
import { pictureHasAnEarlierSize } from './drawing/picture-has-an-earlier-size.ts'
import { signedPixelsAreTooDark } from './drawing/signed-pixels-are-too-dark.ts'
import { thickSliceHasTheWrongMean } from './drawing/thick-slice-has-the-wrong-mean.ts'
import { thinLinesBreakUp } from './drawing/thin-lines-break-up.ts'
import { undrawnViewCannotEnd } from './drawing/undrawn-view-cannot-end.ts'
import { decimalCommaIsDropped } from './headers/decimal-comma-is-dropped.ts'
import { halfANumberShiftsTheRest } from './headers/half-a-number-shifts-the-rest.ts'
import { paddingMakesTheRestUnreadable } from './headers/padding-makes-the-rest-unreadable.ts'
import { unknownCharacterSetRefusesTheImage } from './headers/unknown-character-set-refuses-the-image.ts'
import { zeroBytesStayInTexts } from './headers/zero-bytes-stay-in-texts.ts'
import { droppedImageSpoilsTheNext } from './memory/dropped-image-spoils-the-next.ts'
import { tapOnImageClosesNothing } from './popups/tap-on-image-closes-nothing.ts'
import { loggersWaitForCookies } from './start/loggers-wait-for-cookies.ts'
import { unusedRulesAreCompiled } from './start/unused-rules-are-compiled.ts'
import { unusedWayOfDrawingIsLoaded } from './start/unused-way-of-drawing-is-loaded.ts'

const CORRECTIONS = [
  damagedImageShowsTheOneBefore, halfALosslessJpegPassesForWhole, losslessJpegAddsHalves, losslessJpegLosesDeepColour,
  twelveBitJpegIsTooBright, twelveBitJpegRefusesColour, twelveBitJpegStrays,
  brightestPixelsAreAlike, closedViewLeavesItsSize, eachVolumeWaitsForItsOwnShaders, handsTakeTurns, heldKeyStopsDrawing, oneFailureEndsAllDrawing, pictureHasAnEarlierSize,
  signedPixelsAreTooDark, thickSliceHasTheWrongMean, thinLinesBreakUp, undrawnViewCannotEnd,
  decimalCommaIsDropped, halfANumberShiftsTheRest, paddingMakesTheRestUnreadable, unknownCharacterSetRefusesTheImage, zeroBytesStayInTexts,
  droppedImageSpoilsTheNext,
  tapOnImageClosesNothing,
  loggersWaitForCookies, unusedRulesAreCompiled, unusedWayOfDrawingIsLoaded,
].flatMap((correction) => Object.entries(correction))

const corrected = new Set<string>()

export const correctedLibraries: Plugin = {
  name: 'corrected-libraries',
  transform(code, id) {
    const own = CORRECTIONS.filter(([file]) => id.endsWith(file))
    if (own.length === 0) return undefined
    return own.reduce((text, [file, replacements]) => {
      corrected.add(file)
      return replacements.reduce((text, [wrong, right]) => {
        if (!text.includes(wrong)) this.error(`The text "${wrong}" is gone; see whether the library still needs its correction.`)
        return text.replaceAll(wrong, right)
      }, text)
    }, code)
  },
}

/** The whole program holds every file that has a correction. One that is not met has moved, and would go uncorrected. */
export const everyCorrectionMade: Plugin = {
  name: 'every-correction-made',
  apply: ({ root }) => root === path.resolve(import.meta.dirname, '..'),
  generateBundle() {
    const missing = CORRECTIONS.map(([file]) => file).filter((file) => !corrected.has(file))
    if (missing.length > 0) this.error(`Not found, so not corrected: ${missing.join(', ')}`)
  },
}
