import { useState } from 'react'

type HelpImageProps = {
  readonly src: string
  readonly alt: string
  /** How many pixels of the image one px of the page takes, along each side. */
  readonly scale: 1 | 2
}

export function HelpImage({ src, alt, scale }: HelpImageProps) {
  const [width, setWidth] = useState<number>()
  return (
    <img
      src={src}
      alt={alt}
      loading="lazy"
      width={width}
      onLoad={({ currentTarget: { naturalWidth } }) => scale > 1 && setWidth(Math.round(naturalWidth / scale))}
    />
  )
}
