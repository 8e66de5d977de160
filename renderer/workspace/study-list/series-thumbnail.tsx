import type { LucideIcon } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import styles from './series-thumbnail.module.css'
import { useScanSession } from '../../session/index.ts'
import { keepDrawn } from '../../ui/index.ts'
import { useThumbnail, type ThumbnailTarget } from './series-thumbnails.ts'

type SeriesThumbnailProps = {
  readonly target: ThumbnailTarget | undefined
  /** The icon for a series that has no picture. */
  readonly icon: LucideIcon
}

/** The picture at the left of a series. Screen readers pass over it, since the text beside it says what it shows. */
export function SeriesThumbnail({ target, icon: Icon }: SeriesThumbnailProps) {
  const picture = useThumbnail(target)
  const isBeingMade = useScanSession(({ firstImageSettled }) => firstImageSettled) && picture === undefined
  return (
    <span aria-hidden className={styles.tile} data-image={picture !== null || undefined} data-loading={isBeingMade || undefined}>
      {picture && <Picture picture={picture} />}
      {picture === null && <Icon />}
    </span>
  )
}

function Picture({ picture }: { readonly picture: ImageData }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => keepDrawn(canvas.current!, (element) => element.getContext('2d')?.putImageData(picture, 0, 0)), [picture])
  return <canvas ref={canvas} width={picture.width} height={picture.height} />
}
