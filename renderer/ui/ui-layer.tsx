import { useEffect } from 'react'
import { followTheme } from './theme.ts'
import { TooltipLayer } from './controls/tooltip.tsx'

/** Once per page, beside the page's root component. */
export function UiLayer() {
  useEffect(followTheme, [])
  return <TooltipLayer />
}
