import type { ComponentProps } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '../../ui/index.ts'
import { choosePrimaryTool } from '../scene/actions.ts'
import { volumeScene, type PrimaryTool } from '../scene/volume-scene.ts'

type ToolButtonProps = Omit<ComponentProps<typeof IconButton>, 'pressed'> & { readonly tool: PrimaryTool }

/** A button that gives the left mouse button to a tool. */
export function ToolButton({ tool, ...button }: ToolButtonProps) {
  const isPrimary = useStore(volumeScene, ({ scene }) => scene?.tool === tool)
  return <IconButton onClick={() => choosePrimaryTool(tool)} {...button} pressed={isPrimary} />
}
