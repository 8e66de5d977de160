/*
 * A button with an open or crossed-out eye, which keeps no state and hands `onToggle` the opposite
 * of `isOn`.
 */
import { Eye, EyeOff } from 'lucide-react'
import { IconButton } from '../../ui/index.ts'

type EyeToggleProps = { readonly isOn: boolean; readonly label: string; readonly onToggle: (isOn: boolean) => void }

export function EyeToggle({ isOn, label, onToggle }: EyeToggleProps) {
  return <IconButton label={label} icon={isOn ? <Eye /> : <EyeOff />} pressed={isOn} onClick={() => onToggle(!isOn)} />
}
