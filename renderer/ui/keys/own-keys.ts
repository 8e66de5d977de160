/**
 * All texts call the key for commands "Ctrl". On a Mac that is the Command key, and Ctrl with the mouse would open a menu instead.
 */
export const keysForSystem = (text: string, isMac: boolean): string => (isMac ? text.replace(/\bCtrl\b/g, 'Cmd') : text)

// Tests without a browser have no navigator.
const IS_MAC = globalThis.navigator?.platform?.startsWith('Mac') === true

/** The text with the names that the keys have on this computer. */
export const withOwnKeys = (text: string): string => keysForSystem(text, IS_MAC)
