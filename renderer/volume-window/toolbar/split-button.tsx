import { ChevronDown } from 'lucide-react'
import type { ComponentProps, CSSProperties, ReactNode, Ref } from 'react'
import { IconButton } from '../../ui/index.ts'
import styles from './toolbar.module.css'

/** Joins a button with the narrow one beside it, which opens more choices. */
export function SplitButton({ ref, children }: { readonly ref?: Ref<HTMLDivElement>; readonly children: ReactNode }) {
  return <div ref={ref} className={styles.split}>{children}</div>
}

type MoreButtonProps = Omit<ComponentProps<typeof IconButton>, 'icon'> & {
  /** The colour of a dot under the arrow, such as that of the tool. */
  readonly mark?: string
}

export function MoreButton({ mark, ...rest }: MoreButtonProps) {
  return <IconButton {...rest} icon={<ChevronDown />} className={styles.more} style={{ '--mark': mark } as CSSProperties} />
}
