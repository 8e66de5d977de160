/*
 * Draws a list of tools either as a button each or as one menu. Both forms are made from the same
 * entries, so a tool keeps its name, icon and action when the toolbar folds. Which tool is active
 * comes from the `mprControls` store.
 */
import type { ParseKeys } from 'i18next'
import type { LucideIcon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, Menu, MenuItem } from '../../ui/index.ts'
import { MenuButton } from '../../volume-window/index.ts'
import { mprControls, chooseMprTool } from '../engine/controls.ts'
import type { MprTool } from '../planes/mpr-tools.ts'

/** Either chooses what the left mouse button does in the planes, or acts at once. */
type Tool = { readonly label: ParseKeys<'viewer'>; readonly icon: LucideIcon } & ({ readonly tool: MprTool } | { readonly act: () => void })

/**
 * The translated labels serve as React keys, so they must differ within one list.
 */
type ToolsProps = {
  readonly tools: readonly Tool[]
  /** The menu that holds the tools where there is no room for a button each. */
  readonly menu?: { readonly label: ParseKeys<'viewer'>; readonly icon: LucideIcon; readonly isFolded: boolean }
}

export function Tools({ tools, menu }: ToolsProps) {
  const { t } = useTranslation('viewer')
  const primary = useStore(mprControls, ({ tool }) => tool)
  // `isActive` has three values: true or false for a tool that can be chosen, and undefined for
  // one that acts at once and so has no state to show.
  const entries = tools.map((each) => ({
    name: t(each.label),
    icon: <each.icon />,
    isActive: 'tool' in each ? each.tool === primary : undefined,
    act: 'tool' in each ? () => chooseMprTool(each.tool) : each.act,
  }))
  // Without a `menu` the tools are buttons at any width.
  if (!menu?.isFolded) {
    return entries.map(({ name, icon, isActive, act }) => (
      <IconButton key={name} label={name} icon={icon} pressed={isActive || undefined} onClick={act} />
    ))
  }
  // Keeps the chosen tool noticeable when it is hidden in the menu: with `magnify` chosen, the
  // folded navigation button looks pressed.
  const isAnyActive = entries.some(({ isActive }) => isActive)
  return (
    <Menu
      label={t(menu.label)}
      width={268}
      trigger={<MenuButton label={t(menu.label)} icon={<menu.icon />} pressed={isAnyActive} />}
    >
      {entries.map(({ name, icon, isActive, act }) => (
        <MenuItem key={name} icon={icon} checked={isActive} onSelect={act}>
          {name}
        </MenuItem>
      ))}
    </Menu>
  )
}
