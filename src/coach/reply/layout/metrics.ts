import type { MarkdownElement, MarkdownNode } from '@/talk/markdown/parse'
import { withChildren } from '@/talk/markdown/tree'

/** A number or range with its unit, such as 5×800 米, which is kept on one line */
const METRIC =
  /(?:\d{1,6}(?:[.:]\d{1,2})?\s?[–—~×-]\s?)?\d{1,6}(?:[.:]\d{1,2})?(?:\s?(?:bpm|km\s?\/\s?h|\/\s?(?:km|公里)|(?:km|公里)(?!\s?\/)|meters?|米)|%)/gi

/** In these elements no figures are marked. */
export const UNCHANGED_TAGS = new Set(['code', 'pre', 'a', 'cite', 'img'])

export function markMetrics(element: MarkdownElement): MarkdownElement {
  if (UNCHANGED_TAGS.has(element.tag)) return element
  const mark = (child: MarkdownNode) =>
    typeof child === 'string' ? splitMetrics(child) : [markMetrics(child)]
  return withChildren(element, element.children.flatMap(mark))
}

function splitMetrics(text: string): MarkdownNode[] {
  const pieces: MarkdownNode[] = []
  let end = 0
  for (const { 0: metric, index } of text.matchAll(METRIC)) {
    if (index > end) pieces.push(text.slice(end, index))
    pieces.push({ tag: 'metric', children: [metric] })
    end = index + metric.length
  }
  if (end < text.length || !pieces.length) pieces.push(text.slice(end))
  return pieces
}
