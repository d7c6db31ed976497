/*
 * Decides where each book stands in the library and how its cover and spine are labelled. The
 * tables fix the types, race zones and domains; both shelf functions filter books through them,
 * and one helper sorts and groups what remains. The rest turns a byline, title, chapter count or
 * date into something to show or a number to choose by. Nothing is remembered between calls.
 */
import type { LibraryBookSummary, LibraryChapter, LibrarySourceType } from '@/lib/api/library'

/** How the library is arranged: by type, by race, and by subject */

export const LIBRARY_SOURCE_SHELVES = [
  { type: '书籍', name: '书区', unit: '本', short: '书' },
  { type: '文献', name: '论文区', unit: '篇', short: '论文' },
  { type: '文章', name: '文章区', unit: '篇', short: '文章' },
] as const satisfies { type: LibrarySourceType; name: string; unit: string; short: string }[]

export type EventZoneKey = 'marathon' | 'road' | 'middle' | 'general'

/**
 * Shelves appear in this order. `general` lists no events, so no event leads to it; it takes the
 * books that match no other zone.
 */
export const LIBRARY_EVENT_ZONES: readonly {
  key: EventZoneKey
  name: string
  short: string
  events: readonly string[]
}[] = [
  {
    key: 'marathon',
    name: '马拉松 · 半马',
    short: '马拉松·半马',
    events: ['marathon', 'half-marathon'],
  },
  { key: 'road', name: '5 公里 · 10 公里', short: '5·10 公里', events: ['5000m', '10000m'] },
  { key: 'middle', name: '中距离 800 · 1500', short: '中距离', events: ['800m', '1500m'] },
  { key: 'general', name: '各项目都用得上', short: '各项目通用', events: [] },
]

/**
 * The keys are matched against a book's `domains` and are also part of the CSS variable names for
 * cover colours, so a new or renamed key needs its variables too.
 */
export const LIBRARY_DOMAINS = {
  'load-and-dose': { name: '负荷与剂量', short: '负荷与剂量' },
  'periodization-taper-race': { name: '周期化·减量与比赛', short: '周期与比赛' },
  'event-specific': { name: '专项训练', short: '专项训练' },
  'physiology-and-modelling': { name: '生理与表现模型', short: '生理' },
  'biomechanics-and-technique': { name: '生物力学与技术', short: '跑姿与技术' },
  'strength-and-economy': { name: '力量与跑步经济性', short: '力量' },
  'recovery-and-monitoring': { name: '恢复与监测', short: '恢复与监测' },
  'injury-and-rehab': { name: '伤病与康复', short: '伤病与康复' },
  'nutrition-and-hydration': { name: '营养与水合', short: '营养' },
  'environment-and-pacing': { name: '环境与配速', short: '环境与配速' },
  'session-execution': { name: '课的实施', short: '课的实施' },
} as const

export type BookDomain = keyof typeof LIBRARY_DOMAINS | 'other'

/**
 * `hasOwn` looks at the table's own keys, so a text such as `constructor` isn't taken for a
 * domain, as it would be with `in`.
 */
export const isBookDomain = (key: string): key is keyof typeof LIBRARY_DOMAINS =>
  Object.hasOwn(LIBRARY_DOMAINS, key)

/**
 * Unknown keys are skipped, not taken as `other` at once: `nowhere` followed by `injury-and-rehab`
 * gives `injury-and-rehab`.
 */
export const primaryBookDomain = ({ domains }: Pick<LibraryBookSummary, 'domains'>): BookDomain =>
  domains?.find(isBookDomain) ?? 'other'

export const bookDomainShortName = (key: string) => (isBookDomain(key) ? LIBRARY_DOMAINS[key].short : '其他')

/** Books for no particular race are in the zone `general`. */
export function bookEventZones({ events }: Pick<LibraryBookSummary, 'events'>): EventZoneKey[] {
  // The result follows the order of the zones, not of the book's events, and two events of one
  // zone give that zone once.
  const own = LIBRARY_EVENT_ZONES.filter((zone) => zone.events.some((event) => events?.includes(event)))
  return own.length ? own.map(({ key }) => key) : ['general']
}

// ---- Shelves ----

export interface ShelfGroup {
  /** Null if the shelf isn't grouped */
  domain: BookDomain | null
  books: LibraryBookSummary[]
}

export interface LibraryShelf {
  key: EventZoneKey | LibrarySourceType
  title: string
  books: LibraryBookSummary[]
  groups: ShelfGroup[]
}

/**
 * One collator serves all comparisons, since making one is slow compared with using it.
 */
const TITLES = new Intl.Collator('zh')

/** Books with more chapters come first. */
export const compareShelfBooks = (a: LibraryBookSummary, b: LibraryBookSummary) =>
  (b.chapterCount ?? 0) - (a.chapterCount ?? 0) || TITLES.compare(a.title, b.title)

/**
 * Each book goes into one group, that of its first known domain. The largest group comes first,
 * even if it is `other`; among groups of equal size `other` goes last, and the rest are in order
 * of their keys.
 */
export function groupBooksByDomain(books: readonly LibraryBookSummary[]): ShelfGroup[] {
  const groups = new Map<BookDomain, LibraryBookSummary[]>()
  for (const book of books) {
    const domain = primaryBookDomain(book)
    // A new array for each addition keeps the groups apart from the caller's list, so sorting them
    // below leaves that list alone.
    groups.set(domain, [...(groups.get(domain) ?? []), book])
  }
  const isOther = (domain: BookDomain) => Number(domain === 'other')
  return [...groups]
    .sort(
      ([one, ones], [two, twos]) =>
        twos.length - ones.length || isOther(one) - isOther(two) || (one < two ? -1 : 1),
    )
    .map(([domain, own]) => ({ domain, books: own.sort(compareShelfBooks) }))
}

/**
 * Gives a list of one shelf, or an empty one if there are no books, so that `flatMap` in the
 * callers drops empty shelves.
 */
function shelfOf(
  key: LibraryShelf['key'],
  title: string,
  zone: EventZoneKey,
  books: LibraryBookSummary[],
): LibraryShelf[] {
  if (!books.length) return []
  // Sorts in place, so `books` must belong to this function. Both callers pass the fresh result of
  // a filter; a shared list would be reordered.
  const sorted = books.sort(compareShelfBooks)
  const groups = zone === 'general' ? groupBooksByDomain(sorted) : [{ domain: null, books: sorted }]
  return [{ key, title, books: sorted, groups }]
}
const serves = (zone: EventZoneKey) => (book: LibraryBookSummary) => bookEventZones(book).includes(zone)

/**
 * A book that serves several zones appears on several shelves.
 */
export const shelvesBySourceType = (books: readonly LibraryBookSummary[], type: LibrarySourceType) =>
  LIBRARY_EVENT_ZONES.flatMap(({ key, name }) =>
    shelfOf(key, name, key, books.filter((book) => book.sourceType === type).filter(serves(key))),
  )

/**
 * Here the zone is fixed and the shelves are the types, so for `general` each type's shelf is
 * grouped by domain.
 */
export const shelvesByEventZone = (books: readonly LibraryBookSummary[], zone: EventZoneKey) =>
  LIBRARY_SOURCE_SHELVES.flatMap(({ type, name }) =>
    shelfOf(type, name, zone, books.filter((book) => book.sourceType === type).filter(serves(zone))),
  )

// ---- Covers and spines ----

export function parseCitationByline(text: string | null | undefined) {
  // Empty parts vanish here, so a doubled separator doesn't shift the authors or the journal.
  const parts = (text ?? '').split(' · ').flatMap((part) => part.trim() || [])
  // The year must be taken off the end before the authors are read from the front; otherwise a
  // byline of just 2021 would name 2021 as its author.
  const year = /^\d{4}$/.test(parts.at(-1) ?? '') ? parts.pop()! : ''
  const [authors = '', ...venue] = parts
  return { authors, venue: venue.join(' · '), year }
}

const LONGEST_AUTHORS = 14
/**
 * Spreading splits by code point, so a rare character stored as two units isn't cut in half.
 */
const cut = (text: string) => [...text].slice(0, LONGEST_AUTHORS).join('')

/** A long list of authors is shortened to the first one and 等. */
export function shortenAuthors(text: string): string {
  if ([...text].length <= LONGEST_AUTHORS) return text
  const first = text.split(/[、,，;；]/)[0]!
  // A single name stays whole however long it is, because 等 would suggest further authors. If the
  // text ends in 等 already, there are others, and the name may be cut.
  const isAlone = first === text && !text.endsWith('等')
  return isAlone ? text : `${cut(first.replace(/\s*等$/, '').trim())} 等`
}

export const bookSpineWidthRem = (chapterCount: number) =>
  Math.min(2.875, Math.max(1.5, 1.25 + Math.max(0, chapterCount) / 48))

/** The text within 《》, or else all of it except for a remark in brackets at its end */
export function bookTitleOf(text: string): string {
  // Only a full-width bracket at the very end is removed, and a title within 《》 wins over whatever
  // surrounds it.
  const named = /《([^》]+)》/.exec(text)?.[1] ?? text.replace(/（[^（）]*）$/, '')
  // If nothing is left, as with （）, the text is shown as it came.
  return named.trim() || text
}

// ---- Choices: at random, by the day or by the title ----

const hashOf = (text: string) => {
  // `Math.imul` and `>>> 0` keep the hash a whole number from 0 to 2^32 - 1, so remainders taken
  // from it are never negative. For `ab`: 97, then 97 * 31 + 98 = 3105.
  let hash = 0
  for (const character of text) hash = (Math.imul(hash, 31) + character.codePointAt(0)!) >>> 0
  return hash
}

/**
 * Uses the local calendar day, so the seed changes at the device's midnight.
 */
export const dailySeed = (date: Date) =>
  hashOf(`${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}`)

/** 1 to 5; the same title always gets the same cover colour. */
export const coverPaletteIndex = (title: string) => (hashOf(title) % 5) + 1

const chaptersWithSummary = <Chapter extends Pick<LibraryChapter, 'summary'>>(chapters: readonly Chapter[]) =>
  chapters.filter(({ summary }) => summary)
/** Whether another chapter can be picked */
export const hasOtherChapters = (chapters: readonly Pick<LibraryChapter, 'summary'>[]) =>
  chaptersWithSummary(chapters).length > 1

/**
 * Leaves out the current chapter unless it is the only one with a summary. `random` must return
 * less than 1, as `Math.random` does, or the index could run past the end.
 */
export function pickRandomChapter<Chapter extends Pick<LibraryChapter, 'index' | 'summary'>>(
  chapters: readonly Chapter[],
  current: number | null,
  random = Math.random,
): Chapter | null {
  const withSummary = chaptersWithSummary(chapters)
  const others = withSummary.filter(({ index }) => index !== current)
  const pool = others.length ? others : withSummary
  // An empty pool gives index 0 and finds nothing, hence null.
  return pool[Math.floor(random() * pool.length)] ?? null
}
