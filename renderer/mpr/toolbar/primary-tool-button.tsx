import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '../../ui/index.ts'
import { mprControls, setMprPrimaryTool } from '../engine/controls.ts'
import type { MprTool } from '../planes/mpr-tools.ts'

type PrimaryToolButtonProps = { readonly tool: MprTool; readonly label: string; readonly icon: ReactNode }

/** Gives the left button to a tool; pressed once more, back to the crosshairs. */
export function PrimaryToolButton({ tool, label, icon }: PrimaryToolButtonProps) {
  const isPrimary = useStore(mprControls, (controls) => controls.tool === tool)
  const choose = () => {
    const { areCrosshairsShown } = mprControls.getState()
    setMprPrimaryTool(isPrimary && areCrosshairsShown ? 'crosshairs' : tool)
  }
  return <IconButton label={label} icon={icon} pressed={isPrimary} onClick={choose} />
}
