/** Far more than anything takes, so that no test fails on a busy machine. Speed is measured in bench/. */
export const PATIENCE_MS = 60_000
