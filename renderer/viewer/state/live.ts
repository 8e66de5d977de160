import type { StoreApi } from 'zustand/vanilla'

/** A store that can be read and followed but not changed. */
export type Live<T> = Pick<StoreApi<T>, 'getState' | 'getInitialState' | 'subscribe'>
