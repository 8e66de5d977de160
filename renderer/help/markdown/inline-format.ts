/** A part of a text with one kind of formatting. Parts never nest: markup inside one is shown as plain text. */
export type InlinePiece =
  | { readonly type: 'text' | 'bold' | 'italic'; readonly text: string }
  | { readonly type: 'link'; readonly text: string; readonly address: string }

const FORMATTED = /\*\*([^*]+)\*\*|\*([^*\s][^*]*)\*|\[([^\]]+)\]\(([^)]+)\)/g

/** The answer is never empty: a text without any formatting is a single piece. */
export function inlineFormat(text: string): InlinePiece[] {
  const pieces: InlinePiece[] = []
  let shownUntil = 0
  for (const { 0: match, 1: bold, 2: italic, 3: link, 4: address, index } of text.matchAll(FORMATTED)) {
    if (index > shownUntil) pieces.push({ type: 'text', text: text.slice(shownUntil, index) })
    if (bold) pieces.push({ type: 'bold', text: bold })
    else if (italic) pieces.push({ type: 'italic', text: italic })
    else pieces.push({ type: 'link', text: link!, address: address! })
    shownUntil = index + match.length
  }
  const rest = text.slice(shownUntil)
  return rest || pieces.length === 0 ? [...pieces, { type: 'text', text: rest }] : pieces
}
