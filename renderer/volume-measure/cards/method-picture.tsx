import type { ReactNode } from 'react'
import type { Method } from '../../lesions/index.ts'

const LESION = 'M24 9c8-1 14 5 14 13s-5 16-14 16S10 31 10 23 16 10 24 9Z'

/** What stands for each method of measuring, drawn in a square of 48 by 48. */
const VOLUME_METHOD_ICON: Readonly<Record<Method, ReactNode>> = {
  abc: (
    <>
      <path d={LESION} fill="currentColor" fillOpacity={0.16} stroke="none" />
      <path d="M16 35 32 13" stroke="#f0a35e" />
      <path d="M16 19 33 30" stroke="#6cb0cf" />
      <path d="M43 10v27M41 10h4M41 37h4" stroke="#7fc297" strokeWidth={1.5} />
    </>
  ),
  slice: (
    <>
      <path d="M24 6c6 0 9 2 9 4.5s-3 4.5-9 4.5-9-2-9-4.5S18 6 24 6Z" />
      <path d="M24 15c9 0 14 3 14 6.5S33 28 24 28s-14-3-14-6.5S15 15 24 15Z" strokeDasharray="3 3" stroke="#5eead4" />
      <path d="M24 29c8 0 12 3 12 6.5S32 42 24 42s-12-3-12-6.5S16 29 24 29Z" />
    </>
  ),
  auto: (
    <>
      <path d={LESION} fill="#dc2626" fillOpacity={0.45} stroke="#f87171" />
      <path d="M6 5h36v38H6Z" strokeDasharray="4 4" strokeWidth={1.5} opacity={0.7} />
      <path d="M24 18v12M18 24h12" stroke="#fff" />
    </>
  ),
}

type MethodPictureProps = { readonly id: Method; readonly size?: number; readonly className?: string | undefined }

export function MethodPicture({ id, size = 48, className }: MethodPictureProps) {
  return (
    <svg viewBox="0 0 48 48" width={size} height={size} aria-hidden className={className} fill="none" stroke="currentColor" strokeWidth={2} strokeLinecap="round" strokeLinejoin="round">
      {VOLUME_METHOD_ICON[id]}
    </svg>
  )
}
