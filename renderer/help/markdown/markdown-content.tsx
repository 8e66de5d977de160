import { createContext, useContext, useMemo, type ReactNode } from 'react'
import { HelpImage } from './help-image.tsx'
import { inlineFormat } from './inline-format.ts'
import styles from './markdown.module.css'
import { parseBlocks, type HelpBlock } from './parse-blocks.ts'

type ImageSource = {
  /** Answers the address of an image by the name in the text. Where it answers none, the name itself is the address. */
  readonly resolveImage?: (name: string) => string | undefined
  /** Answers 2 for an image that is drawn at double density. */
  readonly scaleOf?: (name: string) => 1 | 2
}

/** Answers what a link to the file of a chapter does, or undefined where this build has no such chapter. */
export const ChapterLinks = createContext<(file: string) => (() => void) | undefined>(() => undefined)

type MarkdownContentProps = ImageSource & { readonly text: string }

export function MarkdownContent({ text, ...images }: MarkdownContentProps) {
  const blocks = useMemo(() => parseBlocks(text), [text])
  return (
    <div className={styles.content}>
      {blocks.map((block, at) => (
        <Block key={at} block={block} {...images} />
      ))}
    </div>
  )
}

function Block({ block, resolveImage, scaleOf }: ImageSource & { readonly block: HelpBlock }) {
  switch (block.type) {
    case 'h1':
    case 'h2':
    case 'h3': {
      const Heading = block.type
      return <Heading><Inline text={block.text} /></Heading>
    }
    case 'p':
      return <p><Inline text={block.text} /></p>
    case 'note':
      return <p className={styles.note}><Inline text={block.text} /></p>
    case 'ul':
    case 'ol': {
      const List = block.type
      return <List>{block.items.map((item, at) => <li key={at}><Inline text={item} /></li>)}</List>
    }
    case 'img': {
      const address = resolveImage?.(block.src) ?? block.src
      return (
        <figure>
          <HelpImage key={address} src={address} alt={block.alt} scale={scaleOf?.(block.src) ?? 1} />
          {block.alt && <figcaption>{block.alt}</figcaption>}
        </figure>
      )
    }
    case 'table':
      return (
        <div className={styles.table}>
          <table>
            <thead>
              <tr>{block.headers.map((cell, at) => <th key={at}><Inline text={cell} /></th>)}</tr>
            </thead>
            <tbody>
              {block.rows.map((row, at) => <tr key={at}>{row.map((cell, column) => <td key={column}><Inline text={cell} /></td>)}</tr>)}
            </tbody>
          </table>
        </div>
      )
  }
}

function Inline({ text }: { readonly text: string }): ReactNode {
  return inlineFormat(text).map((piece, at) => {
    if (piece.type === 'bold') return <strong key={at}>{piece.text}</strong>
    if (piece.type === 'italic') return <em key={at}>{piece.text}</em>
    return piece.type === 'link' ? <TextLink key={at} address={piece.address}>{piece.text}</TextLink> : piece.text
  })
}

type LinkProps = { readonly address: string; readonly className?: string | undefined; readonly children: ReactNode }

function TextLink({ address, children }: LinkProps) {
  const openerOf = useContext(ChapterLinks)
  const [, file] = /^([\w-]+\.md)(?:#.*)?$/.exec(address) ?? []
  if (!file) return <OutsideLink address={address}>{children}</OutsideLink>
  const open = openerOf(file)
  return open ? <Link address={`#${file}`} onOpen={open}>{children}</Link> : children
}

/** A link that opens outside the program. The host decides whether it may be opened, and the page stays as it is. */
export const OutsideLink = (props: LinkProps) => <Link {...props} onOpen={() => void vexa.openExternal(props.address)} />

function Link({ address, onOpen, ...rest }: LinkProps & { readonly onOpen: () => void }) {
  return (
    <a
      href={address}
      onClick={(event) => {
        event.preventDefault()
        onOpen()
      }}
      {...rest}
    />
  )
}
