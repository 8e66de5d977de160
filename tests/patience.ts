/**
 * How long a test waits for one thing: far more than any takes on a busy machine without a graphics card, so that only what
 * never comes fails it. No test has a limit of its own. Speed is measured in bench/.
 */
export const PATIENCE_MS = 120_000
