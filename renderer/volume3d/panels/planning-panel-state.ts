/*
 * Keeps outside React whether the planning panel is open; it starts closed.
 */
import { createStore } from 'zustand/vanilla'

export const planningPanel = createStore<{ readonly isOpen: boolean }>(() => ({ isOpen: false }))
