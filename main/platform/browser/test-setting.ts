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

/**
 * Tests start the program more than a hundred times, and a quarter of that work is for processes that a browser starts in advance
 * or keeps apart for safety. Measurements do without this setting, so that they find what users get.
 */
export const testsWithFewProcesses = (): boolean => testSetting() !== undefined && process.env.ORVELLE_TEST_FEW_PROCESSES === '1'
