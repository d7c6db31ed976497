/*
 * Works out what a source is about from its own tags, domains, events and title, then offers those
 * tags and filters by them. `sourceTagsOf` feeds both `deskTagList` and `matchesDeskFilter`, so a
 * tag that an entry brings into the list also finds that entry.
 */
import { bookDomainShortName, isBookDomain } from '@/library/books/shelves'

/** Tags say what books and passages are about, so that the runner can filter by them. */

export interface TaggedSource {
  title?: string | null
  author?: string | null
  chapterTitle?: string | null
  quote?: string | null
  note?: string | null
  fromLabel?: string | null
  tags?: readonly string[] | null
  domains?: readonly string[] | null
  events?: readonly string[] | null
}

export const ALL_TAGS = '全部'
/**
 * This order is the order in the list. The tables below must spell these tags identically, or
 * theirs would be listed separately.
 */
const DESK_FIXED_TAGS = ['周期', '赛前减量', '800/1500米', '马拉松', '乳酸阈值', '力量恢复']

const BY_DOMAIN: Record<string, readonly string[]> = {
  'periodization-taper-race': ['周期', '赛前减量'],
  'strength-and-economy': ['力量恢复'],
  'recovery-and-monitoring': ['力量恢复'],
  'physiology-and-modelling': ['乳酸阈值'],
  'load-and-dose': ['乳酸阈值'],
}
const BY_EVENT: Record<string, string> = {
  '800m': '800/1500米',
  '1500m': '800/1500米',
  marathon: '马拉松',
  'half-marathon': '马拉松',
}
/**
 * Several patterns may match: '半马赛前' yields both 赛前减量 and 马拉松.
 */
const BY_TITLE: readonly [RegExp, string][] = [
  [/周期|宏观|板块/, '周期'],
  [/减量|赛前|调峰/, '赛前减量'],
  [/800|1500|中距离/, '800/1500米'],
  [/马拉松|半马|全马/, '马拉松'],
  [/阈值|乳酸|VDOT/i, '乳酸阈值'],
  [/力量|恢复|伤病/, '力量恢复'],
]

const withoutHash = (text: string) => text.trim().replace(/^#/, '').trim()

export function sourceTagsOf({ tags, domains, events, title }: TaggedSource): string[] {
  const found = [
    ...(tags ?? []).map(withoutHash),
    ...(domains ?? []).flatMap((domain) => [
      ...(BY_DOMAIN[domain] ?? []),
      ...(isBookDomain(domain) ? [bookDomainShortName(domain)] : []),
    ]),
    ...(events ?? []).flatMap((event) => BY_EVENT[event] ?? []),
    ...BY_TITLE.flatMap(([words, tag]) => (words.test(title ?? '') ? tag : [])),
  ]
  // A Set keeps the first occurrence, so the source's own tags stay in front.
  return [...new Set(found.filter(Boolean))]
}

/** The tags to choose from; with `hasAllFixed`, also fixed ones that no entry has */
export function deskTagList(entries: readonly TaggedSource[], hasAllFixed: boolean): string[] {
  const carried = new Set(entries.flatMap(sourceTagsOf))
  const fixed = DESK_FIXED_TAGS.filter((tag) => hasAllFixed || carried.has(tag))
  return [...new Set([ALL_TAGS, ...fixed, ...carried])]
}

export function matchesDeskFilter(entry: TaggedSource, tag: string, query: string): boolean {
  const tags = sourceTagsOf(entry)
  if (tag !== ALL_TAGS && !tags.includes(tag)) return false
  const { title, author, chapterTitle, quote, note, fromLabel } = entry
  // An empty query matches every entry that passed the tag check, because any text includes ''.
  const words = [title, author, chapterTitle, quote, note, fromLabel, ...tags].filter(Boolean).join(' ')
  return words.toLowerCase().includes(withoutHash(query).toLowerCase())
}
