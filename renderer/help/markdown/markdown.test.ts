import { expect, it } from 'vitest'
import { inlineFormat } from './inline-format.ts'
import { parseBlocks, stripLeadingTitle, type HelpBlock } from './parse-blocks.ts'

const p = (text: string): HelpBlock => ({ type: 'p', text })
const ol = (...items: string[]): HelpBlock => ({ type: 'ol', items })
const ul = (...items: string[]): HelpBlock => ({ type: 'ul', items })

it.each<[string, string, HelpBlock[]]>([
  ['headings', '# One\r\n## Two\n### Three  ', [{ type: 'h1', text: 'One' }, { type: 'h2', text: 'Two' }, { type: 'h3', text: 'Three' }]],
  ['what only looks like a heading', '#### Four\n\n#Five', [p('#### Four'), p('#Five')]],
  ['lines of one paragraph', 'One  \n  two\nthree\n\nfour', [p('One two three'), p('four')]],
  ['what ends a paragraph', 'a\n- b\nc\n1. d\ne\n> f\ng\n| h |\ni\n<!-- j -->\nk', [
    p('a'), ul('b'), p('c'), ol('d'), p('e'), { type: 'note', text: 'f' }, p('g'), { type: 'table', headers: ['h'], rows: [] }, p('i'), p('k'),
  ]],
  ['a note of two paragraphs', '> **Note:** one\n>\n> two', [{ type: 'note', text: '**Note:** one  two' }]],
  ['a numbered list whose items go on', '1. One\n   more\n2. Two', [ol('One more', 'Two')]],
  ['numbered lists with a blank line between', '1. One\n\n5. Two', [ol('One'), ol('Two')]],
  ['a bullet under a numbered item', '1. One\n   - a\n   - b', [ol('One'), p('- a - b')]],
  ['bullets under bullets', '- a\n  - b\n- c', [ul('a', 'b', 'c')]],
  ['other ways to write lists', '* a\n\n+ b\n\n1) c', [p('* a'), p('+ b'), p('1) c')]],
  ['a table', '| | MPR |\n| :-- | --- |\n| a | b |\n| c | -- --- |\n| d |\n| lost', [
    { type: 'table', headers: ['', 'MPR'], rows: [['a', 'b'], ['d'], []] },
  ]],
  ['images', '![](a.png)\n ![A cube](b.svg) ', [{ type: 'img', alt: '', src: 'a.png' }, { type: 'img', alt: 'A cube', src: 'b.svg' }]],
  ['a comment', 'a\n<!-- b\nc --> d\ne', [p('a'), p('e')]],
  ['a comment without an end', 'a\n\n<!-- b\n\nc', [p('a')]],
  ['markup, which stays text', '<img src=x onerror=alert(1)>\n\n&lt;', [p('<img src=x onerror=alert(1)>'), p('&lt;')]],
  ['nothing', ' \n', []],
])('reads %s', (_what, text, blocks) => {
  expect(parseBlocks(text)).toEqual(blocks)
})

const short = (text: string) =>
  inlineFormat(text).map((piece) => (piece.type === 'link' ? `link ${piece.text} → ${piece.address}` : `${piece.type} ${piece.text}`))

it.each([
  ['Press **Save**, *then* [write](mailto:a@b.c).', ['text Press ', 'bold Save', 'text , ', 'italic then', 'text  ', 'link write → mailto:a@b.c', 'text .']],
  ['***word***', ['text *', 'bold word', 'text *']],
  ['2 * 3 * 4', ['text 2 * 3 * 4']],
  ['**[a](b)**', ['bold [a](b)']],
  ['![a](b)', ['text !', 'link a → b']],
  ['`a` _b_ \\**c** <b>d</b>', ['text `a` _b_ \\', 'bold c', 'text  <b>d</b>']],
  ['', ['text ']],
])('formats "%s"', (text, pieces) => {
  expect(short(text)).toEqual(pieces)
})

it.each([
  ['# Title\r\n\r\nText', 'Text'],
  ['# Title\nText', 'Text'],
  ['## Section\nText', '## Section\nText'],
  ['\n# Title\nText', '\n# Title\nText'],
  ['# Title', '# Title'],
])('takes the title off %j', (text, rest) => {
  expect(stripLeadingTitle(text)).toBe(rest)
})
