import { textOf } from '@/talk/markdown/tree'
import type { MarkdownElement, MarkdownNode } from '@/talk/markdown/parse'
import type { MarkdownBlockRecord } from '@/talk/markdown/reader'
import { markMetrics } from './metrics'
import { readPaceBands } from './pace-ladder'

/** Lays out the coach's Markdown: finds the lead, section titles, reasons, tables of paces and the next step. */

const isElement = (node: MarkdownNode | undefined, tag: string): node is MarkdownElement =>
  typeof node === 'object' && node.tag === tag

/** While a block is arriving, it gets the layout that it will probably keep, or the text would jump. */
export function layoutBlock({ element, isGrowing }: MarkdownBlockRecord, isFirst: boolean): MarkdownElement {
  if (element.tag === 'table') return readPaceLadder(element, isGrowing)
  if (element.tag !== 'p') return markMetrics(element)
  if (isFirst) return markMetrics(readLead(element))
  return markMetrics(
    (isGrowing ? null : readSectionTitle(element)) ?? readReason(element, isGrowing) ?? element,
  )
}

const MIN_BANDS = 3

/** A table that is still arriving is a ladder from its first pace band on, so that it doesn't turn into one later. */
const readPaceLadder = (table: MarkdownElement, isGrowing: boolean): MarkdownElement =>
  readPaceBands(table).length >= (isGrowing ? 1 : MIN_BANDS)
    ? { tag: 'pace-ladder', children: [table] }
    : markMetrics(table)

const TITLE_WORDS = /^(?!\d+$)[^。！？!?，,]+$/

function readSectionTitle({ children }: MarkdownElement): MarkdownElement | null {
  const [only] = children
  if (children.length !== 1 || !only) return null
  const text = textOf(only).trim()
  const label = isElement(only, 'strong') ? text : /^(.{1,16}?)\s*[：:]$/.exec(text)?.[1]
  if (!label || label.length > 32 || !TITLE_WORDS.test(label)) return null
  return { tag: 'section-title', children: typeof only === 'string' ? [label] : only.children }
}

/** A short bold sentence at the start of a paragraph is a reason: it gets its own line, above the explanation. */
function readReason({ children }: MarkdownElement, isGrowing: boolean): MarkdownElement | null {
  const [bold, ...rest] = children
  if (!isElement(bold, 'strong')) return null
  const reason = textOf(bold)
  const isExplained = isGrowing || rest.some((node) => textOf(node).trim())
  if (!isExplained || !/^.{2,40}[。！？!?]$/.test(reason)) return null
  const lead = {
    tag: 'reason-lead',
    children: reason.endsWith('。') ? withoutEnd(bold.children) : bold.children,
  }
  return { tag: 'reason', children: [lead, { tag: 'explanation', children: rest }] }
}

const withoutEnd = (nodes: readonly MarkdownNode[]) =>
  nodes.map((node, index) =>
    index === nodes.length - 1 && typeof node === 'string' ? node.replace(/。$/, '') : node,
  )

const SHORTEST_LEAD = 8
const LONGEST_LEAD = 70
const SENTENCE_END = /[。！？!?]["”」』）)]*|\.(?=\s|$)/g

/**
 * The answer's first sentence is its lead, unless it is long; a very short one is joined by the next. The rest of the
 * paragraph follows below.
 */
function readLead(paragraph: MarkdownElement): MarkdownElement {
  const lead: MarkdownNode[] = []
  const { children } = paragraph
  let length = 0
  for (const [index, node] of children.entries()) {
    const text = textOf(node)
    const end = Array.from(text.matchAll(SENTENCE_END), (match) => match.index + match[0].length).find(
      (position) =>
        length + position >= SHORTEST_LEAD && (typeof node === 'string' || position === text.length),
    )
    length += end ?? text.length
    if (length > LONGEST_LEAD) return paragraph
    if (end === undefined) {
      lead.push(node)
      continue
    }
    lead.push(typeof node === 'string' ? node.slice(0, end) : node)
    const after = typeof node === 'string' ? node.slice(end).trimStart() : ''
    const rest = [...(after ? [after] : []), ...children.slice(index + 1)]
    return { tag: 'lead', children: rest.length ? [...lead, { tag: 'rest', children: rest }] : lead }
  }
  return { tag: 'lead', children: lead }
}

const NEXT_STEP = /^(?:下一步|next steps?)(?:\s*[：:]|$)/i

/** The index of the last heading or paragraph that announces the next step (下一步：…); `blocks.length` if there is none */
export function findNextStep(blocks: readonly MarkdownBlockRecord[]): number {
  for (let index = blocks.length - 1; index >= 0; index--) {
    const { element, isGrowing } = blocks[index]!
    const text = /^(p|h\d)$/.test(element.tag) ? textOf(element).trim() : ''
    if (NEXT_STEP.test(text) && !(isGrowing && /[步sp]$/i.test(text))) return index
  }
  return blocks.length
}
