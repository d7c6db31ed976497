import { shallowRef, type Ref } from 'vue'
import type { BookLanding } from '@/lib/navigation'
import { resolveErrorText } from '@/lib/requests/errors'
import { toast } from '@/lib/toast'
import type { LoadedChapters } from '../own/reading/useLoadedChapters'
import { anchorOfQuote, partAtLanding, type ReaderBook } from './book'
import { TEXT_BLOCK } from './useScrollAnchoring'
import type { PartsOnPage } from './usePartsOnPage'

interface Hint {
  anchor?: string | null
  quote?: string | null
  /** The key of the text that has the quote; marks are stored under the same keys. */
  target?: string | null
  /** The `key` of a `BookAskRecord` */
  askKey?: string | null
}

/** Finds the coach's text that has the quote, and expands it: his texts in an uploaded book are collapsed. */
function asideWith(section: Element, quote: string) {
  const aside = [...section.querySelectorAll('[data-reader-block="aside"]')].find(
    ({ textContent }) => anchorOfQuote(textContent, quote) !== null,
  )
  aside?.closest('details')?.setAttribute('open', '')
  return aside
}

/** Jumps to any part of a book, and there to a paragraph, a quote or an earlier question to the coach */
export function useJumps(
  book: ReaderBook,
  text: Ref<HTMLElement | null>,
  own: LoadedChapters | null,
  { texts, parts, load, show }: PartsOnPage,
  { leave, goTo }: { leave: () => void; goTo: (block: Element) => void },
) {
  /** Set if the chapter at which the book opens couldn't be loaded */
  const openingFailure = shallowRef<{ failure: unknown; again: () => unknown } | null>(null)

  /**
   * The index of the part that shows the quote; `head` if it isn't found. A chapter's last part also shows the coach's
   * analysis.
   */
  async function partWith(head: number, quote: string, isBeside: boolean): Promise<number> {
    const { chapter, leaf } = book.parts[head]!
    if (!own || chapter === null) return head
    await load(head)
    const found = isBeside ? null : own.leafOf(chapter, quote)
    if (found !== null) return head - leaf + found
    const isOfChapter = anchorOfQuote(own.chapter(chapter)?.analysis ?? '', quote) !== null
    return isOfChapter ? head - leaf + book.parts.filter((part) => part.chapter === chapter).length - 1 : head
  }

  let jumps = 0
  async function jumpTo(wanted: number, { anchor, quote, target, askKey }: Hint = {}) {
    leave()
    let index = wanted
    const requestedPart = book.parts[wanted]
    if (!requestedPart) return
    const isBeside = Boolean(target) && target !== requestedPart.target
    const jump = ++jumps
    try {
      if (quote) index = await partWith(index, quote, isBeside)
      if (jump !== jumps || !(await show(index))) return
      openingFailure.value = null
    } catch (failure) {
      if (parts.value.length) toast.error(resolveErrorText(failure, '章节加载失败'))
      else openingFailure.value = { failure, again: () => jumpTo(index, { anchor, quote, target, askKey }) }
      return
    }
    const section = text.value?.querySelector(`[data-part="${index}"]`)
    if (!section) return
    const paragraph = !quote ? anchor : isBeside ? null : anchorOfQuote(texts.get(index) ?? '', quote)
    const aside = quote && paragraph === null ? asideWith(section, quote) : undefined
    const note = askKey && section.querySelector(`[data-ask~="${CSS.escape(encodeURIComponent(askKey))}"]`)
    goTo(
      (note && note.previousElementSibling) ||
        aside ||
        section.querySelector(`${TEXT_BLOCK}[data-anchor="${CSS.escape(paragraph ?? '')}"]`) ||
        section,
    )
  }

  return {
    openingFailure,
    jumpTo,
    land(wanted: BookLanding) {
      const { index, anchor, isKnown } = partAtLanding(book, wanted)
      return jumpTo(index, isKnown ? { anchor, quote: wanted.quote } : {})
    },
  }
}
