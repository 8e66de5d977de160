import type { Correction } from '../correction.ts'

/**
 * A tap beside a menu closes it only with the mouse press that the browser makes of the tap. Images take taps for themselves, so none comes
 * there. Only a popup that shields the page has to wait, or what lies beneath it would get that press.
 */
export const tapOnImageClosesNothing: Correction = {
  '@base-ui/react/floating-ui-react/hooks/useDismiss.mjs': [
    ['if (touchStateRef.current.dismissOnTouchEnd)', "if (touchStateRef.current.dismissOnTouchEnd || !event.target.matches('[data-base-ui-inert]'))"],
  ],
}
