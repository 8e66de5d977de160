import type { ToolId } from '../records/tools.ts'
import type { StripCell } from './strip-cell.ts'

export type SectionProps = {
  readonly cell: StripCell
  readonly onSelect: (tool: ToolId) => void
}
