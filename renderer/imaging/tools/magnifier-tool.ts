import { getEnabledElement, StackViewport } from '@cornerstonejs/core'
import { MagnifyTool, type Types } from '@cornerstonejs/tools'
import { GLASS, showLoupe, ZOOM } from './loupe.ts'

/** Shows the loupe until the mouse button is released. */
function magnifyPicture(element: HTMLDivElement, start: readonly [number, number]): void {
  const { move, end } = showLoupe(element, start)
  const released = new AbortController()
  const { signal } = released
  const release = () => {
    released.abort()
    end()
  }
  const follow = ({ buttons, clientX, clientY }: MouseEvent) => {
    const { left, top } = element.getBoundingClientRect()
    if (buttons & 1) move([clientX - left, clientY - top])
    else release()
  }
  window.addEventListener('mousemove', follow, { signal })
  window.addEventListener('mouseup', release, { signal })
}

/**
 * Magnifies rebuilt planes too. On acquired images the toolkit's own tool is better, since it draws them anew in all
 * their detail.
 */
export class MagnifierTool extends MagnifyTool {
  static override toolName = 'Magnify'

  constructor(...props: ConstructorParameters<typeof MagnifyTool>) {
    super(...props)
    const magnifyImage = this.preMouseDownCallback
    this.preMouseDownCallback = (event: Types.EventTypes.InteractionEventType) => {
      const { element, currentPoints } = event.detail
      if (getEnabledElement(element)?.viewport instanceof StackViewport) {
        // The toolkit counts from an image that fits into the glass. On a high screen it would not enlarge at all.
        this.configuration.magnifySize = (ZOOM * element.clientHeight) / this.configuration.magnifyHeight
        magnifyImage(event)
        element.querySelector<HTMLElement>('.magnifyTool')!.style.cssText += GLASS
        return true
      }
      magnifyPicture(element, currentPoints.canvas)
      return true
    }
  }
}
