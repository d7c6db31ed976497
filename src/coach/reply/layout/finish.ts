import type { MarkdownElement } from '@/talk/markdown/parse'
import { withChildren } from '@/talk/markdown/tree'
import { decorateLiveNumbers, type LiveNumberIndex } from '../live/live-numbers'

const holds = (element: MarkdownElement, tag: string): boolean =>
  element.tag === tag || element.children.some((child) => typeof child !== 'string' && holds(child, tag))

/** Changes the tag `tag` to `name`, in all elements that have it or only in the first. */
function rename(blocks: readonly MarkdownElement[], tag: string, name: string, isOnce = false) {
  let isDone = false
  const read = (element: MarkdownElement): MarkdownElement => {
    if (isDone) return element
    if (element.tag === tag) {
      isDone = isOnce
      return { ...element, tag: name }
    }
    return withChildren(
      element,
      element.children.map((child) => (typeof child === 'string' ? child : read(child))),
    )
  }
  return blocks.map(read)
}

/**
 * Adds what can only be decided once no more text arrives: links from figures to their sources, and a pen line under
 * the first thing to do. If something is to be stopped, that matters more: there is no pen line, and if figures are
 * linked as well, the things to do are plain text.
 */
export function finishReply(
  blocks: readonly MarkdownElement[],
  liveNumbers: LiveNumberIndex | null | undefined,
): readonly MarkdownElement[] {
  const live = liveNumbers ? blocks.map((block) => decorateLiveNumbers(block, liveNumbers)) : blocks
  const has = (tag: string) => live.some((block) => holds(block, tag))
  if (!has('do')) return live
  if (!has('stop')) return rename(live, 'do', 'penned-do', true)
  return has('live') ? rename(live, 'do', 'plain-do') : live
}
