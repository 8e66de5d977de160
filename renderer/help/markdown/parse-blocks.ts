/** Parses the small part of Markdown in which the help is written. Anything else in a text is shown as it stands. */

export type HelpBlock =
  | { readonly type: 'h1' | 'h2' | 'h3' | 'p' | 'note'; readonly text: string }
  | { readonly type: 'ul' | 'ol'; readonly items: readonly string[] }
  | { readonly type: 'img'; readonly alt: string; readonly src: string }
  | { readonly type: 'table'; readonly headers: readonly string[]; readonly rows: readonly (readonly string[])[] }

const HEADING = /^(#{1,3}) (.*)$/
const IMAGE = /^!\[([^\]]*)\]\(([^)]+)\)$/
const NUMBERED = /^\d+\.\s/
/** Matches a further line of a numbered item. A bullet begins something new. */
const CONTINUED = /^\s{2,}(?!- )\S/

const isQuoted = (line: string) => /^>( |$)/.test(line.trimEnd())
const isRow = (line: string) => line.trimStart().startsWith('|')
const isBullet = (line: string) => line.trim().startsWith('- ')
const opensComment = (line: string) => line.trimStart().startsWith('<!--')
const endsParagraph = (line: string) => !line.trim() || /^(#|- |\||>)/.test(line) || opensComment(line) || NUMBERED.test(line)

const cellsOf = (row: string) => row.trim().split('|').slice(1, -1).map((cell) => cell.trim())

function itemsOf(lines: readonly string[]): string[] {
  const items: string[] = []
  for (const line of lines) {
    if (NUMBERED.test(line)) items.push(line.replace(NUMBERED, '').trim())
    else items.push(`${items.pop()} ${line.trim()}`)
  }
  return items
}

/** The block that begins with the first line, and how many lines it takes. */
function firstBlock(lines: readonly string[]): readonly [HelpBlock | undefined, number] {
  const line = lines[0]!.trimEnd()
  /** Answers the first line, and the lines after it for as long as they belong to it. */
  const linesWhile = (belongs: (line: string) => boolean) => {
    const end = lines.findIndex((each, at) => at > 0 && !belongs(each))
    return end < 0 ? lines : lines.slice(0, end)
  }
  if (!line) return [undefined, 1]
  if (opensComment(line)) {
    const end = lines.findIndex((each) => each.includes('-->'))
    return [undefined, end < 0 ? lines.length : end + 1]
  }
  if (isQuoted(line)) {
    const quoted = linesWhile(isQuoted)
    return [{ type: 'note', text: quoted.map((each) => each.slice(1).trim()).join(' ') }, quoted.length]
  }
  if (NUMBERED.test(line)) {
    const list = linesWhile((each) => NUMBERED.test(each) || CONTINUED.test(each))
    return [{ type: 'ol', items: itemsOf(list) }, list.length]
  }
  const [, level, heading] = HEADING.exec(line) ?? []
  if (level && heading) return [{ type: `h${level.length as 1 | 2 | 3}`, text: heading }, 1]
  if (line.startsWith('|')) {
    const table = linesWhile(isRow)
    // The second line only tells Markdown how to align the cells.
    const rows = table.slice(2).filter((row) => !row.includes('---'))
    return [{ type: 'table', headers: cellsOf(line), rows: rows.map(cellsOf) }, table.length]
  }
  if (line.startsWith('- ')) {
    const list = linesWhile(isBullet)
    return [{ type: 'ul', items: list.map((each) => each.trim().slice(2)) }, list.length]
  }
  const [, alt, src] = IMAGE.exec(line.trim()) ?? []
  if (src) return [{ type: 'img', alt: alt ?? '', src }, 1]
  const [, ...more] = linesWhile((each) => !endsParagraph(each))
  return [{ type: 'p', text: [line.trim(), ...more.map((each) => each.trim())].join(' ') }, more.length + 1]
}

export function parseBlocks(text: string): HelpBlock[] {
  const blocks: HelpBlock[] = []
  let lines: readonly string[] = text.replaceAll('\r\n', '\n').split('\n')
  while (lines.length > 0) {
    const [block, taken] = firstBlock(lines)
    if (block) blocks.push(block)
    lines = lines.slice(taken)
  }
  return blocks
}

/** The window shows the title of a chapter separately. */
export const stripLeadingTitle = (text: string) => text.replace(/^#[^\S\r\n]+\S.*(?:\r?\n)+/, '')
