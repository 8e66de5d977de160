/** Hooks for what components ask most often about a cell. */
import { useStore } from 'zustand'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Cell } from './cell.ts'

export const useIsActive = ({ grid, slot }: Cell): boolean => useStore(grid, ({ activeSlot }) => activeSlot === slot)

/** The images of the series. The list is a new one each time that the scan adds to it. */
export const useInstances = ({ listed }: Cell): readonly InstanceRecord[] => useStore(listed, ({ series }) => series.instances)
