/*
 * Cuts an answer into blocks by the line ranges that the Markdown parser reports, moving citations
 * out of the text into a list of sources. Each block keeps its Markdown and also gets a plain
 * version, for which the block is parsed once more.
 */
import { createMarkdown, type MarkdownNode } from '@/talk/markdown/parse'
import { coachMarkdownRules } from '../reply/coach-marks'

/** The coach's words, cut into pieces that can be picked one by one */

export interface ShareTextBlock {
  id: string
  kind: 'paragraph' | 'heading' | 'quote' | 'code' | 'table' | 'list-item' | 'other'
  markdown: string
  /** Without markup */
  text: string
  /** The sources that it cites; `markdown` and `text` leave them out. */
  sources: readonly string[]
}

const parse = createMarkdown()
const KINDS: Record<string, ShareTextBlock['kind']> = {
  p: 'paragraph',
  blockquote: 'quote',
  pre: 'code',
  table: 'table',
}
const kindOf = (tag: string) => (/^h[1-6]$/.test(tag) ? 'heading' : (KINDS[tag] ?? 'other'))

/**
 * The lookahead spares real links, whose bracket is followed by a parenthesis. Spaces before the
 * mark go with it, so no gap is left.
 */
const SOURCE = /[ \t]*\[资料(?:[：:]([^[\]\n]*))?\](?!\()/g

export function splitReplyBlocks(markdown: string): ShareTextBlock[] {
  // Cleaning comes before both splitting and parsing, because the spans index the lines of exactly
  // this text.
  const text = coachMarkdownRules.clean!(markdown.replaceAll(/\r\n?/g, '\n'))
  const lines = text.split('\n')
  const blocks: ShareTextBlock[] = []
  const add = (kind: ShareTextBlock['kind'], [from, to]: readonly [number, number]) => {
    const source = lines.slice(from, to).join('\n')
    // Inside code, a citation mark is content and stays.
    const cited = kind === 'code' ? [] : [...source.matchAll(SOURCE)].map(([, name]) => name?.trim() ?? '')
    const written = (kind === 'code' ? source : source.replaceAll(SOURCE, '')).trim()
    // A block made up only of citations vanishes together with its sources and uses up no id.
    if (!written) return
    const sources = [...new Set(cited.filter(Boolean))]
    blocks.push({
      id: `b${blocks.length}`,
      kind,
      markdown: written,
      text: markdownToPlainText(written),
      sources,
    })
  }
  for (const { element, lines: span, items } of parse(text)) {
    if (items.length) for (const item of items) add('list-item', item)
    else if (element.tag !== 'hr') add(kindOf(element.tag), span)
  }
  return blocks
}

/** Each row of a table and each item of a list begins a new line. */
const plainText = (node: MarkdownNode): string => {
  if (typeof node === 'string') return node
  if (node.tag === 'br') return '\n'
  const inside = node.children.map(plainText).reduce((before, text, index) => {
    const child = node.children[index]!
    const isList = typeof child !== 'string' && /^[ou]l$/.test(child.tag)
    return before + (isList && before && !before.endsWith('\n') ? '\n' : '') + text
  }, '')
  // Two spaces separate the cells; the row trims those after its last cell, so cells 1 and 3:48
  // give "1  3:48".
  if (node.tag === 'td' || node.tag === 'th') return `${inside}  `
  return /^(?:p|li|tr|pre|h\d)$/.test(node.tag) ? `${inside.trimEnd()}\n` : inside
}

export const markdownToPlainText = (markdown: string): string =>
  parse(markdown)
    .map(({ element }) => plainText(element).trim())
    .join('\n\n')
