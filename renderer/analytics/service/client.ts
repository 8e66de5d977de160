/** Starts the client of the statistics service. Everything that it would collect by itself is switched off. */
import { posthog } from 'posthog-js/dist/module.slim.no-external'
import { ANALYTICS_PROJECT_KEY, DESKTOP_ANALYTICS_RELAY } from '#shared/settings/build-settings.ts'
import { onlyWhatIsListed } from './exit.ts'
import { SESSION_EVENT_CAP } from './session-event-cap.ts'

type AboutProgram = { readonly app_version: string; readonly platform: string; readonly app_locale: string; readonly distribution: string }

export function startClient(installId: string, about: AboutProgram) {
  posthog.init(ANALYTICS_PROJECT_KEY, {
    api_host: DESKTOP_ANALYTICS_RELAY,
    before_send: onlyWhatIsListed,
    autocapture: false,
    rageclick: false,
    capture_pageview: false,
    capture_pageleave: false,
    capture_performance: false,
    capture_exceptions: false,
    capture_dead_clicks: false,
    capture_heatmaps: false,
    disable_session_recording: true,
    disable_surveys: true,
    disable_product_tours: true,
    disable_conversations: true,
    disable_web_experiments: true,
    // This keeps the service from switching anything on later.
    disable_external_dependency_loading: true,
    advanced_disable_flags: true,
    save_referrer: false,
    save_campaign_params: false,
    ip: false,
    person_profiles: 'identified_only',
    persistence: 'localStorage',
    // The default name of the storage would contain the key. With this name, the stored data is dropped together with
    // the number of the installation.
    persistence_name: `orvelle.analytics.${installId}`,
    // This filter is meant for visitors of web sites.
    opt_out_useragent_filter: true,
    rate_limiting: { events_burst_limit: SESSION_EVENT_CAP },
    loaded: (client) => {
      client.identify(installId)
      client.register(about)
    },
  })
  return posthog
}
