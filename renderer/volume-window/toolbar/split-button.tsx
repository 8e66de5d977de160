import { ChevronDown } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { IconButton } from '../../ui/index.ts'
import styles from './toolbar.module.css'

/** A button, and beside it the narrow one that opens what belongs to it. */
export function SplitButton({ children }: { readonly children: ReactNode }) {
  return <div className={styles.split}>{children}</div>
}

export function MoreButton(props: Omit<ComponentProps<typeof IconButton>, 'icon'>) {
  return <IconButton {...props} icon={<ChevronDown />} className={styles.more} />
}
