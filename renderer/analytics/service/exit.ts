/** The last check of every event before it is sent, whoever has made it. */
import type { CaptureResult } from 'posthog-js/dist/module.slim.no-external'
import { admit } from '../events/event-table.ts'

/** The properties that the service needs to sort events. All but the first and the last ones are random numbers. */
const NEEDED_BY_SERVICE = [
  'token', 'distinct_id', '$device_id', '$user_id', '$anon_distinct_id', '$session_id', '$window_id', '$insert_id', '$time',
  '$is_identified', '$process_person_profile', '$lib', '$lib_version',
]

export function onlyWhatIsListed(event: CaptureResult | null): CaptureResult | null {
  if (!event) return null
  const { uuid, event: name, properties, timestamp } = event
  const own = name === '$identify' ? {} : admit(name, properties)
  if (!own) return null
  const needed = NEEDED_BY_SERVICE.flatMap((key) => (key in properties ? [[key, properties[key]]] : []))
  return { uuid, event: name, properties: { ...Object.fromEntries(needed), ...own }, ...(timestamp && { timestamp }) }
}
