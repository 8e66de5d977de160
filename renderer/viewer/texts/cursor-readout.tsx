import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { reportUsage } from '../../analytics/index.ts'
import { followPictures } from '../../imaging/index.ts'
import { formatReadout } from '../../tools/index.ts'
import type { Cell } from '../cell/cell.ts'
import { latestPerFrame } from '../state/latest-per-frame.ts'
import { samplePixelAt } from './pixel-sample.ts'

/** Shows the value of the pixel under the pointer. It also changes when the pointer rests and another image appears below it. */
export function CursorReadout({ cell }: { readonly cell: Cell }) {
  const { t, i18n } = useTranslation('viewer')
  const { viewportId } = cell
  const element = useStore(cell.element)
  const output = useRef<HTMLSpanElement>(null)

  useEffect(() => {
    const node = output.current
    if (!element || !node) return
    const write = (text: string) => {
      node.textContent = text
      node.hidden = text === ''
    }
    const labels = { raw: t('details.cursorRaw'), display: t('details.cursorDisplay') }
    let resting: PointerEvent | undefined
    const pointer = latestPerFrame(({ clientX, clientY }: PointerEvent) => {
      const sample = samplePixelAt(viewportId, clientX, clientY)
      write(sample ? formatReadout(sample, i18n.language, labels) : '')
      if (!sample?.grey) return
      reportUsage({ type: 'featureUsed', feature: 'pixel_inspector' })
      reportUsage({ type: 'featureResult', feature: 'pixel_inspector', result: 'ok' })
    })
    const move = (event: PointerEvent) => {
      resting = event
      pointer.request(event)
    }
    const leave = () => {
      resting = undefined
      pointer.cancel()
      write('')
    }
    const stopFollowing = followPictures(viewportId, () => resting && pointer.request(resting))
    element.addEventListener('pointermove', move)
    element.addEventListener('pointerleave', leave)
    return () => {
      element.removeEventListener('pointermove', move)
      element.removeEventListener('pointerleave', leave)
      stopFollowing()
      leave()
    }
  }, [element, viewportId, t, i18n])

  return <span ref={output} hidden />
}
