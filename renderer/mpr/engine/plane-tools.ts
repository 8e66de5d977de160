/** The tools that the planes have besides those of every cell. */
import { PlanarRotateTool } from '@cornerstonejs/tools'
import { provideTool } from '../../imaging/index.ts'
import { CrosshairsTool } from './crosshairs-tool.ts'

for (const tool of [CrosshairsTool, PlanarRotateTool]) provideTool({ tool: tool as unknown as Parameters<typeof provideTool>[0]['tool'] })
