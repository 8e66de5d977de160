/** An event that is to be sent. The compiler checks its properties against the table of events. */
import type { EventName, EventProperties } from '../events/event-table.ts'
import type { Limit } from './event-limits.ts'

export type Outgoing = { readonly name: EventName; readonly properties: Readonly<Record<string, unknown>>; readonly limits: readonly Limit[] }

export const event = <Name extends EventName>(name: Name, properties: EventProperties<Name>, ...limits: readonly Limit[]): Outgoing => ({
  name, properties, limits,
})

export const once = (...parts: readonly string[]): Limit => ({ key: parts.join(':'), times: 1 })

export const ifGiven = <T, R>(value: T | undefined, convert: (value: T) => R): R | undefined => (value === undefined ? undefined : convert(value))
