import type { KeyName } from '../../ui/index.ts'
import { toolOf, TOOLS, type ToolId } from './tools.ts'

/** The keys that choose a tool, in the form that `useKeys` takes. */
export function toolKeys(select: (tool: ToolId) => void): { readonly [Name in KeyName<'cell'>]?: () => void } {
  const tools = Object.keys(TOOLS) as ToolId[]
  return Object.fromEntries(tools.flatMap((id) => (toolOf(id).key ? [[toolOf(id).key, () => select(id)]] : [])))
}
