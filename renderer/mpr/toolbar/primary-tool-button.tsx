/*
 * A button for one tool, shown as pressed while that tool is the one in the `mprControls` store. A
 * press chooses the tool.
 */
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '../../ui/index.ts'
import { mprControls, chooseMprTool } from '../engine/controls.ts'
import type { MprTool } from '../planes/mpr-tools.ts'

type PrimaryToolButtonProps = { readonly tool: MprTool; readonly label: string; readonly icon: ReactNode }

export function PrimaryToolButton({ tool, label, icon }: PrimaryToolButtonProps) {
  // Selects a boolean, so a change of tool redraws only the buttons whose state it changes.
  const isPrimary = useStore(mprControls, (controls) => controls.tool === tool)
  return <IconButton label={label} icon={icon} pressed={isPrimary} onClick={() => chooseMprTool(tool)} />
}
