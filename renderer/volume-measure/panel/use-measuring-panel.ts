import { useEffect, useState } from 'react'
import { reportUsage } from '../../analytics/index.ts'
import { activeLesion, changeLesion, chooseLesionMethod } from '../../lesions/index.ts'
import { noteShownImages } from '../../tools/index.ts'
import { leaveLesions } from '../leaving/lesions-to-save.tsx'
import { isLeaveDirty } from '../leaving/unsaved-in.ts'
import { spacingIn } from '../measured/measured-cell.ts'
import { useMeasuredCell, useMeasuredSeries } from '../measured/use-measured-cell.ts'
import { noteMeasuringBegun } from '../saving/save-lesions.ts'

type MeasuringPanel = {
  readonly isOpen: boolean
  readonly open: () => void
  /** Closes the panel, after the user was asked about unsaved lesions. */
  readonly close: () => void
  /** Goes back from a method to the choice of methods, after the user was asked about the active lesion. */
  readonly back: () => void
}

export function useMeasuringPanel(): MeasuringPanel {
  const cell = useMeasuredCell()
  const { modality } = useMeasuredSeries()
  // The cells are removed while another window has their images. Afterwards the panel of a cell with unsaved lesions is open
  // again.
  const [isOpen, setOpen] = useState(() => isLeaveDirty([cell]))
  useLentTools(isOpen)
  return {
    isOpen,
    open() {
      setOpen(true)
      noteMeasuringBegun(cell)
      reportUsage({ type: 'featureUsed', feature: 'volume_measure' })
      const spacing = spacingIn(cell)
      reportUsage({ type: 'volumeMeasured', step: 'panel_open', modality, ...(spacing?.ok && { spacingGrade: spacing.grade }) })
    },
    close: () => leaveLesions({ cells: [cell], scope: 'all' }, () => setOpen(false)),
    back: () => leaveLesions({ cells: [cell], scope: 'active' }, () =>
      cell.lesions.setState((list) => changeLesion(list, activeLesion(list).id, (lesion) => chooseLesionMethod(lesion, null)))),
  }
}

/** The left mouse button belongs to the panel while it is open. Undo then reaches saved lesions, too. */
function useLentTools(isOpen: boolean): void {
  const { lend } = useMeasuredCell().tools
  useEffect(() => {
    if (!isOpen) return undefined
    const change = (isLent: boolean) => {
      lend(isLent)
      noteShownImages()
    }
    change(true)
    return () => change(false)
  }, [isOpen, lend])
}
