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
  /** The text in which the words stand, by the name under which its marks are kept */
  target?: string | null
  /** An earlier answer of the coach */
  askKey?: string | null
}

/** The words may stand in what the coach wrote beside the text; that lies folded until then. */
function asideWith(section: Element, quote: string) {
  const aside = [...section.querySelectorAll('[data-reader-block="aside"]')].find(
    ({ textContent }) => anchorOfQuote(textContent, quote) !== null,
  )
  aside?.closest('details')?.setAttribute('open', '')
  return aside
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

  /** Of a long chapter the words may stand in a later part; what the coach wrote on it stands after the last. */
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
    const asked = book.parts[wanted]
    if (!asked) return
    const isBeside = Boolean(target) && target !== asked.target
    const jump = ++jumps
    try {
      if (quote) index = await partWith(index, quote, isBeside)
      if (jump !== jumps || !(await show(index))) return
      missed.value = null
    } catch (failure) {
      if (parts.value.length) toast.error(resolveErrorText(failure, '章节加载失败'))
      else missed.value = { failure, again: () => jumpTo(index, { anchor, quote, target, askKey }) }
      return
    }
    const section = text.value?.querySelector(`[data-part="${index}"]`)
    if (!section) return
    const place = !quote ? anchor : isBeside ? null : anchorOfQuote(texts.get(index) ?? '', quote)
    const aside = quote && place === null ? asideWith(section, quote) : undefined
    const note = askKey && section.querySelector(`[data-ask~="${CSS.escape(encodeURIComponent(askKey))}"]`)
    goTo(
      (note && note.previousElementSibling) ||
        aside ||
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
