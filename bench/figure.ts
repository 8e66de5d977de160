/** What was measured, and what the machine can do at best or others do, measured in the same run. */
export type Figure = {
  readonly name: string
  readonly unit: string
  readonly value: number
  readonly baseline?: { readonly name: string; readonly value: number }
}
