import { onScopeDispose, shallowReactive, type InjectionKey } from 'vue'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { readOnce, removeCached } from '@/lib/requests/read'
import type { ReaderBook } from '../../reading/book'
import { cutLeaves, leafOfQuote } from './leaves'

interface OwnChapter {
  leaves: readonly string[]
  analysis: string | null
  /** The recognised text of scanned pages, by page number */
  pages: ReadonlyMap<number, string>
}

/** The chapters of an uploaded book that have been loaded so far */
export function useLoadedChapters({ source, parts }: ReaderBook) {
  const id = source.kind === 'upload' ? source.id : 0
  const KEY = ['own-texts', id]
  const chapters = shallowReactive(new Map<number, OwnChapter>())
  // A chapter may be as large as the file, and the owner may stop sharing the book, so no chapter stays in the cache
  // once the book is closed.
  onScopeDispose(() => removeCached(...KEY))

  return {
    chapter: (chapter: number) => chapters.get(chapter),
    async load(chapter: number): Promise<readonly string[]> {
      const known = chapters.get(chapter)
      if (known) return known.leaves
      const answer = await readOnce([...KEY, chapter], () => libraryUploadApi.chapter(id, chapter))
      const count = parts.filter((part) => part.chapter === chapter).length
      const leaves = cutLeaves(answer?.text ?? '', count)
      const pages = new Map((answer?.pages ?? []).map(({ page, text }) => [page, text]))
      chapters.set(chapter, { leaves, analysis: answer?.analysis || null, pages })
      return leaves
    },
    addPageText(chapter: number, page: number, text: string) {
      const known = chapters.get(chapter)
      if (known) chapters.set(chapter, { ...known, pages: new Map([...known.pages, [page, text]]) })
    },
    leafOf: (chapter: number, quote: string) => leafOfQuote(chapters.get(chapter)?.leaves ?? [], quote),
  }
}
export type LoadedChapters = ReturnType<typeof useLoadedChapters>

export const LOADED_CHAPTERS: InjectionKey<LoadedChapters> = Symbol('own-texts')
