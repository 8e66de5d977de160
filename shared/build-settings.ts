/** What is fixed when the program is built. */
export const CURVED_MPR_ENABLED: boolean = true

/** Where this build is published. Empty leaves it to the environment. */
export const BUILD_DISTRIBUTION: string = 'web'

type DistributionChannel = 'web' | 'store'

/** The shop updates its own copies; everything else uses the program's own updates. */
export function resolveDistributionChannel(built: string | undefined, environment: string | undefined): DistributionChannel {
  return (built?.trim() || environment?.trim() || 'web').toLowerCase() === 'store' ? 'store' : 'web'
}

/** Empty where this build is not updated over the network. */
export const UPDATE_FEED_BASE_URL: string = ''
export const STORE_FEED_URL: string = ''
