import { useEffect } from 'react'
import { followTheme } from './theme.ts'
import { TooltipLayer } from './controls/tooltip.tsx'

/** Each page has this once, beside its root component. */
export function UiLayer() {
  useEffect(followTheme, [])
  return <TooltipLayer />
}
