/** What was measured, and what the machine can do at best or others do, measured in the same run. */
export type Figure = {
  readonly name: string
  readonly unit: string
  readonly value: number
  readonly baseline?: { readonly name: string; readonly value: number }
}

/** Node's own import. In these files the word belongs to their runner, which has ended once they work. */
export type ImportBuilt = (file: string) => Promise<unknown>
