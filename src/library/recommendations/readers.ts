/*
 * Words the line that says who recommended a chapter or book. People stay in the order of `items`,
 * and each brings their first note that isn't blank.
 */
import type { TeamRecommendItem } from '@/lib/api/library'
import { groupRecommendationsByRecommender } from '../teammate-recommendations'

/** The people who recommended a chapter or the whole book */

const MAX_NAMES = 3

export const recommendersOf = (items: readonly TeamRecommendItem[]) =>
  groupRecommendationsByRecommender(items).map(({ id, name, teams, items: own }) => ({
    id,
    name,
    teams,
    note: own.flatMap(({ note }) => note?.trim() || [])[0] ?? null,
  }))

export function recommendSummaryLine(items: readonly TeamRecommendItem[]): string {
  const people = recommendersOf(items)
  const names = people.slice(0, MAX_NAMES).map(({ name }) => name)
  const who = names.join('、') + (people.length > MAX_NAMES ? `等 ${people.length} 人` : '')
  const note = people.length === 1 ? people[0]!.note : null
  // The first item alone decides between book and chapter, so pass items of a single chapter or
  // guide.
  return `${who}推荐过${items[0]?.chapter == null ? '这本书' : '这一章'}${note ? `：${note}` : ''}`
}
