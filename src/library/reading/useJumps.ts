import { shallowRef, type Ref } from 'vue'
import type { BookLanding } from '@/lib/navigation'
import { resolveErrorText } from '@/lib/requests/errors'
import { toast } from '@/lib/toast'
import type { OwnTexts } from '../own/reading/useOwnTexts'
import { anchorOfQuote, placeOfLanding, type ReaderBook } from './book'
import { TEXT_BLOCK } from './useHeldPlace'
import type { Parts } from './useParts'

interface Hint {
  anchor?: string | null
  quote?: string | null
  /** An earlier answer of the coach */
  askKey?: string | null
}

/** To any place of a book: a part, and in it a paragraph, words, or what the coach was asked there */
export function useJumps(
  book: ReaderBook,
  text: Ref<HTMLElement | null>,
  own: OwnTexts | null,
  { texts, parts, load, show }: Parts,
  { leave, goTo }: { leave: () => void; goTo: (block: Element) => void },
) {
  /** The book opens at a chapter that didn't come. */
  const missed = shallowRef<{ failure: unknown; again: () => unknown } | null>(null)

  /** Of a long chapter the words may stand in a later part. */
  async function partWith(head: number, quote: string): Promise<number> {
    const { chapter, leaf } = book.parts[head]!
    if (!own || chapter === null) return head
    await load(head)
    return head - leaf + (own.leafOf(chapter, quote) ?? leaf)
  }

  let jumps = 0
  async function jumpTo(wanted: number, { anchor, quote, askKey }: Hint = {}) {
    leave()
    let index = wanted
    if (!book.parts[index]) return
    const jump = ++jumps
    try {
      if (quote) index = await partWith(index, quote)
      if (jump !== jumps || !(await show(index))) return
      missed.value = null
    } catch (failure) {
      if (parts.value.length) toast.error(resolveErrorText(failure, '章节加载失败'))
      else missed.value = { failure, again: () => jumpTo(index, { anchor, quote, askKey }) }
      return
    }
    const section = text.value?.querySelector(`[data-part="${index}"]`)
    if (!section) return
    const place = quote ? anchorOfQuote(texts.get(index) ?? '', quote) : anchor
    const note = askKey && section.querySelector(`[data-ask~="${CSS.escape(encodeURIComponent(askKey))}"]`)
    goTo(
      (note && note.previousElementSibling) ||
        section.querySelector(`${TEXT_BLOCK}[data-anchor="${CSS.escape(place ?? '')}"]`) ||
        section,
    )
  }

  return {
    missed,
    jumpTo,
    land(wanted: BookLanding) {
      const { index, anchor, isKnown } = placeOfLanding(book, wanted)
      return jumpTo(index, isKnown ? { anchor, quote: wanted.quote } : {})
    },
  }
}
