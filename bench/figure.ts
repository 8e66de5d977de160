/** A measured value. The baseline is what the machine can do at best, or what another program does, measured in the same run. */
export type Figure = {
  readonly name: string
  readonly unit: string
  readonly value: number
  readonly baseline?: { readonly name: string; readonly value: number }
}

/** Node's own `import`. These files are loaded by a runner that replaces `import`, and that has ended by the time they use it. */
export type ImportBuilt = (file: string) => Promise<unknown>
