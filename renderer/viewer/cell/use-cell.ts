/** What components ask most of their cell. */
import { useStore } from 'zustand'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Cell } from './cell.ts'

export const useIsActive = ({ grid, slot }: Cell): boolean => useStore(grid, ({ activeSlot }) => activeSlot === slot)

/** A new list each time a scan adds records. */
export const useInstances = ({ listed }: Cell): readonly InstanceRecord[] => useStore(listed, ({ series }) => series.instances)
