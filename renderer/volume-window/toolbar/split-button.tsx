import { ChevronDown } from 'lucide-react'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { IconButton } from '../../ui/index.ts'
import styles from './toolbar.module.css'

/** A button, and beside it the narrow one that opens what belongs to it. */
export function SplitButton({ children }: { readonly children: ReactNode }) {
  return <div className={styles.split}>{children}</div>
}

type MoreButtonProps = Omit<ComponentProps<typeof IconButton>, 'icon'> & {
  /** A colour that it is about. */
  readonly mark?: string
}

export function MoreButton({ mark, ...rest }: MoreButtonProps) {
  return <IconButton {...rest} icon={<ChevronDown />} className={styles.more} style={{ '--mark': mark } as CSSProperties} />
}
