import '@/ui/books.css'
import type { LibraryBookSummary } from '@/lib/api/library'
import {
  bookTitleOf,
  coverPaletteIndex,
  isBookDomain,
  parseCitationByline,
  primaryBookDomain,
  shortenAuthors,
  type BookDomain,
} from './shelves'

/** What a cover needs to know of a book */
export type CoveredBook = Pick<LibraryBookSummary, 'title'> &
  Partial<Pick<LibraryBookSummary, 'displayTitle' | 'sourceType' | 'sourceLine' | 'summary' | 'domains'>>

/** The colours of book covers, as CSS variables */
export const coverColorsOf = (domain: BookDomain) => ({
  '--cloth': `var(--library-domain-${domain}-bg)`,
  '--foil': `var(--library-domain-${domain}-ink)`,
  '--band': `var(--library-domain-${domain}-edge)`,
})

/** Colours by the first known domain, or else by the title */
export function coverColorsByTitle(title: string, domains: readonly string[] = []) {
  const domain = domains.find(isBookDomain)
  if (domain) return coverColorsOf(domain)
  const palette = coverPaletteIndex(title)
  return {
    '--cloth': `var(--shelf-cover-${palette}-bg)`,
    '--foil': `var(--shelf-cover-${palette}-ink)`,
    '--band': `var(--shelf-cover-${palette}-spine)`,
  }
}

export function coverOf(book: CoveredBook) {
  const { authors, venue, year } = parseCitationByline(book.sourceLine)
  const title = bookTitleOf(book.displayTitle || book.title)
  const headline = book.summary?.trim() || title
  const isLeaf = book.sourceType === '文献' || book.sourceType === '文章'
  return {
    cloth: coverColorsOf(primaryBookDomain(book)),
    title,
    headline,
    venue,
    year: year || /(?:19|20)\d\d/.exec(book.title)?.[0] || '',
    // Papers and articles without authors show their title instead, unless it is the headline already.
    author: authors ? shortenAuthors(authors) : isLeaf && headline !== title ? title : '',
  }
}
