/**
 * For whole-program tests only: ORVELLE_TEST=headless (no display needed) or ORVELLE_TEST=window opens the
 * browser's debugging port, through which a test acts as the user. Never set it otherwise.
 */
type TestSetting = 'headless' | 'window'

export function testSetting(): TestSetting | undefined {
  const value = process.env.ORVELLE_TEST
  return value === 'headless' || value === 'window' ? value : undefined
}

/** How large the screen is that a headless browser believes in. Windows fill it. */
export const testScreen = (): string => process.env.ORVELLE_TEST_SCREEN ?? '1600x1000'
