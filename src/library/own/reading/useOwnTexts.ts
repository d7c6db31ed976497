/*
 * Loads chapters on demand, cuts them into leaves and holds them with their analysis and page
 * texts. `load` fills the map that the other methods read, so until it has finished, `chapter`
 * gives undefined, `leafOf` gives null and `keepPage` does nothing.
 */
import { onScopeDispose, shallowReactive, type InjectionKey } from 'vue'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { readOnce, removeCached } from '@/lib/requests/read'
import type { ReaderBook } from '../../reading/book'
import { cutLeaves, leafOfQuote } from './leaves'

interface OwnChapter {
  leaves: readonly string[]
  analysis: string | null
  /** What stands on its scanned pages, as far as it was recognised */
  pages: ReadonlyMap<number, string>
}

/** The chapters of a runner's own book that were opened */
export function useOwnTexts({ source, parts }: ReaderBook) {
  const id = source.kind === 'upload' ? source.id : 0
  const KEY = ['own-texts', id]
  const chapters = shallowReactive(new Map<number, OwnChapter>())
  // It may weigh as much as the file, and may be taken back.
  onScopeDispose(() => removeCached(...KEY))

  return {
    chapter: (chapter: number) => chapters.get(chapter),
    async load(chapter: number): Promise<readonly string[]> {
      const known = chapters.get(chapter)
      if (known) return known.leaves
      const told = await readOnce([...KEY, chapter], () => libraryUploadApi.chapter(id, chapter))
      // The count comes from the book's parts rather than the text's length, so that each part's
      // `leaf` is a valid index here, even if the text is shorter than announced.
      const count = parts.filter((part) => part.chapter === chapter).length
      const leaves = cutLeaves(told?.text ?? '', count)
      const pages = new Map((told?.pages ?? []).map(({ page, text }) => [page, text]))
      chapters.set(chapter, { leaves, analysis: told?.analysis || null, pages })
      return leaves
    },
    keepPage(chapter: number, page: number, text: string) {
      const known = chapters.get(chapter)
      // The map is only shallowly reactive, so the chapter and its `pages` are replaced; adding to
      // the old `pages` would not update the view.
      if (known) chapters.set(chapter, { ...known, pages: new Map([...known.pages, [page, text]]) })
    },
    leafOf: (chapter: number, quote: string) => leafOfQuote(chapters.get(chapter)?.leaves ?? [], quote),
  }
}
export type OwnTexts = ReturnType<typeof useOwnTexts>

export const OWN_TEXTS: InjectionKey<OwnTexts> = Symbol('own-texts')
