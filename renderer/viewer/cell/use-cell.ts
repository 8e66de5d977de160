/** Hooks for what components ask most often about a cell. */
import { useStore } from 'zustand'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { patientTextsOf, type ListedSeries, type PatientTexts } from '../state/listed-series.ts'
import type { Cell } from './cell.ts'

export const useIsActive = ({ grid, slot }: Cell): boolean => useStore(grid, ({ activeSlot }) => activeSlot === slot)

/** The images of the series. The list is a new one each time that the scan adds to it. */
export const useInstances = ({ listed }: Cell): readonly InstanceRecord[] => useStore(listed, ({ series }) => series.instances)

/** The series of the picture on screen. */
export const useShownSeries = ({ state, listed }: Cell): ListedSeries => useStore(useStore(state, ({ pictured }) => pictured) ?? listed)

/** What can be written beside the picture on screen about its series. */
export const usePatientTexts = (cell: Cell): PatientTexts => patientTextsOf(useShownSeries(cell))
