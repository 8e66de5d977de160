/** For each file of a library, named from its package on, what stands there and what shall stand there instead. */
export type Correction = Readonly<Record<string, readonly (readonly [wrong: string, right: string])[]>>
