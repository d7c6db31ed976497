import type { MarkdownElement } from '@/talk/markdown/parse'
import { withChildren } from '@/talk/markdown/tree'
import { decorateLiveNumbers, type LiveNumberIndex } from '../live/live-numbers'

const holds = (element: MarkdownElement, tag: string): boolean =>
  element.tag === tag || element.children.some((child) => typeof child !== 'string' && holds(child, tag))

/** Another tag for the elements of one kind, or only for the first. */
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
 * What can only be told once the answer is whole: which of its figures lead to a run, and where the pen goes, once in an
 * answer. Where something is to be stopped, that is what matters.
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
