import { bookKeyOf } from './book-key'
import type { TeamRecommendItem } from '@/lib/api/library'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { queryClient } from '@/lib/requests/read'

/** A teammate's recommendation of a book that the coach cites */
export interface TeammateRecommendation {
  id: number
  name: string
  teams: string[]
  chapterTitle: string | null
  /** The teammate recommended the very chapter that the coach cites. */
  sameChapter: boolean
  note: string | null
}

const MAX_SHOWN = 3
const KEPT_MS = 60_000

/** The text under a disputed point: what the administrators decided, or that nothing is decided yet */
export function reviewVerdictText(review: {
  verdict?: string | null
  side?: string | null
  note?: string | null
}): string {
  const note = review.note?.trim() ? `：${review.note.trim()}` : ''
  if (review.verdict === 'SIDE' && review.side) return `知识库管理员看过，以${review.side}为准${note}`
  if (review.verdict === 'DEPENDS') return `知识库管理员看过，两种说法看情况都对${note}`
  return '还没有定论，两种说法都在，看你的情况和教练商量'
}

export const dataArrayOf = <T>(envelope: ApiEnvelope<T[] | null>): T[] =>
  Array.isArray(envelope.data) ? envelope.data : []

export function groupRecommendationsByRecommender<T extends TeamRecommendItem>(items: readonly T[]) {
  const groups = new Map<number, { id: number; name: string; teams: string[]; items: T[] }>()
  for (const item of items) {
    const { recommenderId: id, recommenderName: name, teamName } = item
    let group = groups.get(id)
    if (!group) groups.set(id, (group = { id, name, teams: [], items: [] }))
    if (teamName && !group.teams.includes(teamName)) group.teams.push(teamName)
    group.items.push(item)
  }
  return [...groups.values()]
}

const bareChapter = (title: string | null | undefined) =>
  (title ?? '').replace(/[\s·、，,：:《》「」"'“”‘’]/g, '')

function isSameChapter(title: string | null | undefined, readingTitle: string | null | undefined) {
  const [own, reading] = [bareChapter(title), bareChapter(readingTitle)]
  return reading !== '' && own.length >= 2 && (own.includes(reading) || reading.includes(own))
}

/** At most `MAX_SHOWN` recommendations, one for each teammate. Those for `readingChapter` come first. */
export function teammateRecommendations(
  items: readonly TeamRecommendItem[],
  readingChapter: string | null | undefined,
): TeammateRecommendation[] {
  const people = groupRecommendationsByRecommender(items).map(({ id, name, teams, items: own }) => {
    const matching = own.find((item) => isSameChapter(item.chapterTitle, readingChapter))
    const chosen = matching ?? own[0]
    return {
      id,
      name,
      teams,
      chapterTitle: chosen?.chapterTitle?.trim() || null,
      sameChapter: matching !== undefined,
      note: chosen?.note?.trim() || null,
    }
  })
  return people.sort((a, b) => Number(b.sameChapter) - Number(a.sameChapter)).slice(0, MAX_SHOWN)
}

export function recommendationBadgeText({ sameChapter, chapterTitle }: TeammateRecommendation): string {
  if (sameChapter) return '也推荐过这一章'
  return chapterTitle ? `也推荐过这本书的「${chapterTitle}」` : '也推荐过这本书'
}

/**
 * Calls `load` with the book's key, and returns an empty list if that fails. Lists that aren't empty are cached for a
 * minute for each runner.
 */
export async function cachedBookKeyLookup<T>(
  userId: number | null | undefined,
  title: string,
  load: (bookKey: string) => Promise<T[]>,
): Promise<T[]> {
  const bareTitle = title.replace(/[《》]/g, '').trim()
  const find = async () => load(await bookKeyOf(bareTitle))
  try {
    if (!userId) return await find()
    return await queryClient.fetchQuery({
      queryKey: [userId, 'book-key-lookup', bareTitle],
      queryFn: find,
      staleTime: ({ state }) => (state.data?.length ? KEPT_MS : 0),
      networkMode: 'always',
    })
  } catch {
    return []
  }
}
