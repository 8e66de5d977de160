import { ChevronDown } from 'lucide-react'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { IconButton } from '../../ui/index.ts'
import styles from './toolbar.module.css'

/** Joins a button with the narrow one beside it, which opens more choices. */
export function SplitButton({ children }: { readonly children: ReactNode }) {
  return <div className={styles.split}>{children}</div>
}

type MoreButtonProps = Omit<ComponentProps<typeof IconButton>, 'icon'> & {
  /** A colour that the narrow button shows, such as that of the tool. */
  readonly mark?: string
}

export function MoreButton({ mark, ...rest }: MoreButtonProps) {
  return <IconButton {...rest} icon={<ChevronDown />} className={styles.more} style={{ '--mark': mark } as CSSProperties} />
}
