/*
 * Turns parsed Markdown records into Vue nodes. Each renderer gets an element and a `draw`
 * function, and hands its children to `draw`, so whoever supplies that decides how strings and
 * nested tags are drawn. The URL of a link or picture goes through `readLink` or `mayLoadPicture`
 * first, and a picture that may not load becomes a link. A table is first split into rows, because
 * the look of a cell depends on its column.
 */
import { h, type VNode, type VNodeArrayChildren } from 'vue'
import { mayLoadPicture, readLink } from './links'
import type { MarkdownElement, MarkdownNode } from './parse'
import { rowsOf, textOf } from './tree'

export type RenderNodes = (nodes: readonly MarkdownNode[]) => VNodeArrayChildren
export type ElementRenderer = (element: MarkdownElement, draw: RenderNodes) => VNode
/** By tag; a room adds its own. */
export type ElementRenderers = Readonly<Record<string, ElementRenderer>>

/**
 * Only the children and the fixed classes are used: an element whose `href`, `start` or `align`
 * matters needs a renderer of its own.
 */
export const renderAs =
  (tag: string, look: string): ElementRenderer =>
  ({ children }, draw) =>
    h(tag, { class: look }, draw(children))

const heading = 'title text-lg not-first:pt-5'
const smallHeading = 'font-semibold not-first:pt-4'
const list = 'space-y-1 pl-6 not-first:pt-2 marker:text-muted-foreground'

export const markdownRenderers: ElementRenderers = {
  p: renderAs('p', 'not-first:pt-2'),
  h1: renderAs('h3', heading),
  h2: renderAs('h3', heading),
  h3: renderAs('h4', smallHeading),
  h4: renderAs('h4', smallHeading),
  h5: renderAs('h4', smallHeading),
  h6: renderAs('h4', smallHeading),
  ul: renderAs('ul', `list-disc ${list}`),
  // A list that begins at 3 must also be numbered from 3; the parser sets 1 if there is no number.
  ol: ({ children, start }, draw) => h('ol', { start, class: `list-decimal ${list}` }, draw(children)),
  li: renderAs('li', 'pl-0.5'),
  blockquote: renderAs('blockquote', 'border-l border-rule pl-4 not-first:mt-3'),
  strong: renderAs('strong', 'font-semibold'),
  // Slanted Chinese is hard to read.
  em: renderAs('em', 'font-medium not-italic'),
  s: renderAs('s', ''),
  br: () => h('br'),
  hr: () => h('hr', { class: 'my-4 border-border' }),
  code: renderAs('code', 'rounded-xs bg-muted px-1 text-[0.9em] text-foreground'),
  pre: renderAs('pre', 'overflow-x-auto bg-muted px-4 py-3 text-sm text-foreground not-first:mt-3'),
  a: drawLink,
  // Without a description the link would have no words to click, so it gets 图片. The copy leaves
  // the parsed element as it is, since the reader hands the same object out again.
  img: (element, draw) =>
    mayLoadPicture(element.href!)
      ? h('img', { src: element.href, alt: textOf(element), loading: 'lazy', class: 'max-h-[60vh]' })
      : drawLink({ ...element, children: element.children.length ? element.children : ['图片'] }, draw),
  table: drawTable,
}

function drawLink({ children, href }: MarkdownElement, draw: RenderNodes) {
  const link = readLink(href!, children.map(textOf).join(''))
  // A refused link loses only its address; its words stay readable.
  if (!link) return h('span', draw(children))
  const outside = link.isOutside && { target: '_blank', rel: 'noopener noreferrer nofollow' }
  return h('a', { href: link.href, ...outside, class: 'underline decoration-1 underline-offset-4' }, [
    ...draw(children),
    link.destination && h('small', { class: 'ml-1 text-sm' }, `(${link.destination})`),
  ])
}

// ---- Tables ----

const isFigure = (cell: MarkdownElement | undefined) =>
  /^(?=.*\d).{1,14}$|^[—–-]?$/.test(cell ? textOf(cell) : '')
/** Text cells with more characters than this get a wide column. */
const LONG_CELL = 18

function drawTable(table: MarkdownElement, draw: RenderNodes) {
  const [head = [], ...rows] = rowsOf(table)
  // This is -1 without a head and 0 with a single column; neither is set to the right.
  const last = head.length - 1
  // A last column of figures stands at the right edge, unless the Markdown aligns it otherwise.
  const endsInFigures = last > 0 && rows.every((row) => isFigure(row[last]))
  const look = (cell: MarkdownElement, column: number) => {
    const align = cell.align ?? (endsInFigures && column === last ? 'right' : 'left')
    // A cell of 18 characters gets the small minimum width, one of 19 the wide one. 12.4 counts as
    // a figure and stays on one line.
    const { length } = textOf(cell)
    // Long text may break; figures and very short texts never do.
    const width =
      isFigure(cell) || length <= 4 ? 'whitespace-nowrap' : length > LONG_CELL ? 'min-w-56' : 'min-w-[4em]'
    return `${ALIGN[align]} ${width} py-2 pr-4 align-baseline last:pr-0`
  }
  // The cell's own tag, `th` or `td`, lets this serve the head and the body.
  const drawRow = (row: MarkdownElement[], rowLook: string, cellLook = '') =>
    h(
      'tr',
      { class: rowLook },
      row.map((cell, column) => h(cell.tag, { class: [look(cell, column), cellLook] }, draw(cell.children))),
    )
  return h(
    'div',
    {
      role: 'group',
      'aria-label': '可横向滚动的数据表',
      tabindex: 0,
      class: 'overflow-x-auto py-2 not-first:mt-2',
    },
    h('table', { class: 'w-full border-y border-rule leading-normal' }, [
      h('thead', drawRow(head, 'text-xs text-muted-foreground', 'font-normal')),
      h(
        'tbody',
        rows.map((row) => drawRow(row, 'border-t border-border')),
      ),
    ]),
  )
}

const ALIGN: Record<string, string> = { left: 'text-left', center: 'text-center', right: 'text-right' }
