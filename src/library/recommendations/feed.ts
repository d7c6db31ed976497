/*
 * Turns the flat list of teammates' recommendations into feed cards, words the lines on a card,
 * and opens the book that a card is about. `groupTeamRecommendFeed` sorts the items once, newest
 * first, and the order of the cards, the people and the teams all follows from that sort. A tapped
 * card goes through `openRecommendedBook`, which first checks that the chapter still exists.
 */
import { libraryApi, type TeamRecommendItem } from '@/lib/api/library'
import type { ObjectRef } from '@/lib/api/records'
import { dataOf } from '@/lib/requests/envelope'
import { openBook } from '../open'
import { partOfChapter } from '../reading/progress'
import { groupRecommendationsByRecommender } from '../teammate-recommendations'

/** What teammates recommend, one card for each chapter or guide */

export interface TeamRecommendCard {
  key: string
  bookTitle: string
  chapter: number | null
  chapterTitle: string | null
  note: string | null
  /** The latest recommender first */
  people: { id: number; name: string; avatar: ObjectRef | null }[]
  teams: string[]
}

/**
 * A missing or unreadable date gives NaN, which `|| 0` turns into 0, so such items sort last
 * instead of upsetting the comparison.
 */
const timeOf = ({ createdAt }: TeamRecommendItem) => Date.parse(createdAt ?? '') || 0
const titleOf = ({ book, bookTitle }: TeamRecommendItem) => bookTitle || book || ''

export function groupTeamRecommendFeed(items: readonly TeamRecommendItem[]): TeamRecommendCard[] {
  const cards = new Map<string, TeamRecommendItem[]>()
  for (const item of [...items].sort((a, b) => timeOf(b) - timeOf(a))) {
    // The guide has no chapter number and gets 'overview', which keeps it apart from chapter 0.
    const key = `${item.book || item.bookTitle}|${item.chapter ?? 'overview'}`
    cards.set(key, [...(cards.get(key) ?? []), item])
  }
  return [...cards].map(([key, own]) => {
    // A group is created with its first item, so it is never empty. Title and note come from this
    // item alone: if it has no note, an older note isn't shown.
    const [newest] = own as [TeamRecommendItem]
    const people = groupRecommendationsByRecommender(own)
    return {
      key,
      bookTitle: titleOf(newest),
      chapter: newest.chapter ?? null,
      chapterTitle: newest.chapterTitle?.trim() || null,
      note: newest.note?.trim() || null,
      people: people.map(({ id, name, items: [last] }) => ({
        id,
        name,
        avatar: last?.recommenderAvatar ?? null,
      })),
      teams: [...new Set(own.flatMap(({ teamName }) => teamName || []))],
    }
  })
}

export function recommenderLine({ people, teams }: TeamRecommendCard): string {
  const [first, second] = people
  if (!first) return ''
  if (!second) return [first.name, teams[0]].filter(Boolean).join(' · ')
  const names = `${first.name}、${second.name}`
  return people.length === 2 ? `${names}推荐` : `${names}等 ${people.length} 人推荐`
}

/**
 * `chapter` counts from 0, so 0 reads 第 1 章.
 */
export const chapterLine = ({ chapter, chapterTitle }: Pick<TeamRecommendCard, 'chapter' | 'chapterTitle'>) =>
  chapter === null ? '导读' : `第 ${chapter + 1} 章${chapterTitle ? ` ${chapterTitle}` : ''}`

/** The part to open; the guide if the book no longer has the chapter or can't be loaded */
async function partAt(title: string, chapter: number | null): Promise<number> {
  if (chapter === null) return 0
  try {
    // An answer without data or chapters gives an empty list, hence part 0.
    const { chapters = [] } = (await dataOf(libraryApi.book(title))) ?? {}
    return chapters.some(({ index }) => index === chapter) ? partOfChapter(chapter) : 0
  } catch {
    return 0
  }
}

export async function openRecommendedBook({
  bookTitle,
  chapter,
}: Pick<TeamRecommendCard, 'bookTitle' | 'chapter'>) {
  const part = await partAt(bookTitle, chapter)
  openBook({ kind: 'library', title: bookTitle }, { from: 'library', landing: { part } })
}
