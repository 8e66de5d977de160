import type { Page } from 'playwright-core'

/**
 * Answers what a person would find wrong with what lies on the images of the main window: words and buttons in the middle half of an
 * image, things on top of each other, words that are cut off without a tooltip, and a side or a slice number that is missing. The tool
 * strip may reach into the middle, and in cells smaller than about 290 × 250 px the rest has to as well.
 */
export function faultsOnImages(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>
    type Item = { readonly name: string; readonly box: Box; readonly owner: Element; readonly isWord?: true; readonly isFrame?: true }
    const OWNERS = '[data-edge], [role=toolbar], [role=group], [role=radiogroup], [data-on-image]'
    const SURFACES = ':has(> .ov-stack-viewport)'
    const isSeen = (element: Element) => element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true })
    const meet = (a: Box, b: Box, by = 1) => a.left < b.right - by && a.right > b.left + by && a.top < b.bottom - by && a.bottom > b.top + by

    /** The words of a text, each with the places where it stands, and whether one sees only a part of it. */
    const wordsOf = (text: Text): (Item & { readonly isCut: boolean })[] => {
      const owner = text.parentElement!.closest(OWNERS)
      const frames: Element[] = []
      const surface = text.parentElement!.closest(SURFACES)!
      for (let element = text.parentElement!; element !== surface; element = element.parentElement!) {
        if (getComputedStyle(element).overflow !== 'visible') frames.push(element)
      }
      frames.push(surface)
      return owner ? [...text.data.matchAll(/\S+/g)].flatMap(({ 0: name, index }) => {
        const range = document.createRange()
        range.setStart(text, index)
        range.setEnd(text, index + name.length)
        return [...range.getClientRects()].flatMap((box) => {
          const frame = frames.find((each) => {
            const { left, right, top, bottom } = each.getBoundingClientRect()
            return box.left < left - 1 || box.right > right + 1 || box.top < top - 3 || box.bottom > bottom + 3
          })
          const isShort = frame && frame.scrollWidth > frame.clientWidth && getComputedStyle(frame).textOverflow === 'ellipsis'
          // A line may be left out whole.
          if (frame && !isShort && !meet(box, frame.getBoundingClientRect(), 3)) return []
          const tip = text.parentElement!.closest('[data-tooltip]')
          return { name, box, owner, isWord: true as const, isCut: frame !== undefined && (!tip || getComputedStyle(tip).pointerEvents === 'none') }
        })
      }) : []
    }

    return [...document.querySelectorAll('.ov-stack-viewport')].flatMap((host) => {
      const surface = host.parentElement!
      const { left, right, top, bottom, width, height } = host.getBoundingClientRect()
      const middle = { left: left + width / 4, right: right - width / 4, top: top + height / 4, bottom: bottom - height / 4 }
      const texts: Text[] = []
      const walker = document.createTreeWalker(surface, NodeFilter.SHOW_TEXT)
      while (walker.nextNode()) texts.push(walker.currentNode as Text)
      const words = texts.filter(({ parentElement }) => isSeen(parentElement!) && !parentElement!.closest('[data-edge], button')).flatMap(wordsOf)
      const controls = [...surface.querySelectorAll('button, [data-edge], [role=group], [role=radiogroup], [role=slider]')].filter(isSeen).map((element): Item => {
        const box = element.getBoundingClientRect()
        // Of the slice scroller one sees the thumb and its track, which are narrower than what takes the pointer.
        const { left: from, right: to } = (element.matches('[aria-orientation=vertical]') ? element.firstElementChild! : element).getBoundingClientRect()
        const isFrame = element.matches('[role=group], [role=radiogroup]') || undefined
        return { name: element.ariaLabel ?? element.textContent, box: { left: from, right: to, top: box.top, bottom: box.bottom }, owner: element.closest(OWNERS)!, isFrame }
      })
      const items: readonly Item[] = [...words, ...controls]
      const isSmall = width < 290 || height < 250
      const inMiddle = isSmall ? [] : items.filter(({ owner, isFrame, box }) => !isFrame && !owner.matches('[role=toolbar]') && meet(box, middle))
      const onOthers = items.flatMap((one, at) => items.slice(at + 1).filter((other) => !one.owner.contains(other.owner) && !other.owner.contains(one.owner) && meet(one.box, other.box)).map((other) => `${one.name} on ${other.name}`))
      const letters = [...surface.querySelectorAll('[data-edge]')].filter(isSeen).map(({ textContent }) => textContent)
      const hasNumber = /\d+\s?\/\s?\d+/.test(words.map(({ name }) => name).join(' '))
      const faults = [
        ...inMiddle.map(({ name }) => `${name} in the middle`),
        ...onOthers,
        ...words.filter(({ isCut }) => isCut).map(({ name }) => `${name} cut off`),
        ...(letters.includes('L') && letters.includes('R') ? [] : ['no sides']),
        ...(hasNumber ? [] : ['no slice number']),
      ]
      return faults.map((fault) => `${surface.closest('section')!.ariaLabel}, ${width} × ${height}: ${fault}`)
    })
  })
}
