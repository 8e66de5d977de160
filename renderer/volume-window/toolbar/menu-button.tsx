import { ChevronDown } from 'lucide-react'
import type { ComponentProps } from 'react'
import { IconButton } from '../../ui/index.ts'
import styles from './toolbar.module.css'

/** A button that opens a menu, and says so with a small arrow. */
export function MenuButton({ icon, pressed, ...rest }: ComponentProps<typeof IconButton>) {
  return <IconButton {...rest} pressed={pressed || undefined} className={styles.menuButton} icon={<>{icon}<ChevronDown /></>} />
}
