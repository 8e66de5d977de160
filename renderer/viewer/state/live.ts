import type { StoreApi } from 'zustand/vanilla'

/** A store that is only read; a store with more fields serves as well. */
export type Live<T> = Pick<StoreApi<T>, 'getState' | 'getInitialState' | 'subscribe'>
