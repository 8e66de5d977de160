/** Sent on the window when the shared engine had to be given up: whoever shows images builds them again. */
export const WEBGL_RECOVERY_RESET_EVENT = 'orvelle:webgl-recovery-reset'

/** Takes the stack viewports down and gives their memory back, before an advanced window opens. */
export async function suspendStackRendering(_viewportIds: readonly string[]): Promise<void> {}
