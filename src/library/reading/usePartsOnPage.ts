import { computed, nextTick, onScopeDispose, shallowReactive, shallowRef, type Ref } from 'vue'
import { libraryApi } from '@/lib/api/library'
import { readOnce } from '@/lib/requests/read'
import type { LoadedChapters } from '../own/reading/useLoadedChapters'
import type { ReaderBook } from './book'

/** The parts of the book that are on the page. The ones before and after are loaded before the runner reaches them. */

/** How many screens of text are kept ready above and below */
const AHEAD = 2

export function usePartsOnPage(book: ReaderBook, page: Ref<HTMLElement | null>, own: LoadedChapters | null) {
  const texts = shallowReactive(new Map<number, string>(own ? [] : [[0, book.guide]]))
  const last = book.parts.length - 1

  async function load(index: number) {
    const { chapter } = book.parts[index]!
    if (texts.has(index) || chapter === null) return
    if (own) {
      const leaves = await own.load(chapter)
      for (const part of book.parts) if (part.chapter === chapter) texts.set(part.index, leaves[part.leaf]!)
      return
    }
    const key = ['library-texts', book.title, chapter]
    const answer = await readOnce(key, () => libraryApi.chapter(book.title, chapter))
    texts.set(index, answer?.analysis ?? '')
  }

  // ---- What is on the page ----

  const shown = shallowRef<{ from: number; to: number } | null>(null)
  /** The part that couldn't be loaded. It isn't tried again until `retry` or a jump. */
  const failed = shallowRef<{ index: number; failure: unknown } | null>(null)
  /** Changes with each jump, so that a part that was requested for an earlier position is dropped */
  let currentJump = 0
  onScopeDispose(() => {
    currentJump = -1
  })

  let isFilling = false
  async function fill() {
    const [jump, element] = [currentJump, page.value]
    if (isFilling || failed.value || !shown.value || !element) return
    const { from, to } = shown.value
    const room = AHEAD * element.clientHeight
    const isShortBelow = element.scrollHeight - element.scrollTop - element.clientHeight < room
    const next = to < last && isShortBelow ? to + 1 : from > 0 && element.scrollTop < room ? from - 1 : null
    if (next === null) return
    isFilling = true
    try {
      await load(next)
      if (jump === currentJump) shown.value = { from: Math.min(from, next), to: Math.max(to, next) }
    } catch (failure) {
      if (jump === currentJump) failed.value = { index: next, failure }
    }
    isFilling = false
    await nextTick()
    void fill()
  }

  /** Puts a part on the page. False if the runner has jumped elsewhere or closed the book meanwhile. */
  async function show(index: number) {
    const jump = ++currentJump
    await load(index)
    if (jump !== currentJump) return false
    failed.value = null
    const isThere = shown.value && index >= shown.value.from && index <= shown.value.to
    if (!isThere) shown.value = { from: index, to: index }
    await nextTick()
    return true
  }

  return {
    texts,
    load,
    parts: computed(() => (shown.value ? book.parts.slice(shown.value.from, shown.value.to + 1) : [])),
    isAtEnd: computed(() => shown.value?.to === last),
    failed,
    show,
    fill,
    retry() {
      failed.value = null
      void fill()
    },
  }
}
export type PartsOnPage = ReturnType<typeof usePartsOnPage>
