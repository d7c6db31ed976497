import type { TrainingReadingPick } from '@/lib/api/library'
import { partOfChapter } from '../reading/progress'

/** What a reading that fits the training is called: a book's guide or one chapter of it. */

export const isGuide = ({ kind, chapter }: TrainingReadingPick) =>
  kind === 'overview' || (!kind && chapter == null)

export const readingTitle = (pick: TrainingReadingPick) =>
  (isGuide(pick) ? pick.displayTitle?.trim() || pick.summary?.trim() : pick.chapterTitle?.trim()) ||
  pick.displayTitle?.trim() ||
  pick.title

/** Where it opens */
export const partOfReading = (pick: TrainingReadingPick) =>
  isGuide(pick) ? 0 : partOfChapter(pick.chapter ?? null)

/** Whose guide, or out of which book */
export function readingSubtitle(pick: TrainingReadingPick): string | null {
  if (!isGuide(pick) && !pick.chapterTitle) return null
  const subtitle = (isGuide(pick) ? pick.byline : pick.displayTitle)?.trim() || pick.title
  return subtitle === readingTitle(pick) ? null : subtitle
}

/** Who of the runner's teammates thinks so too */
export function recommendationOf({ teamRecommend }: TrainingReadingPick) {
  if (!teamRecommend) return null
  const name = teamRecommend.recommenderName?.trim()
  const team = teamRecommend.teamName?.trim()
  return {
    label: name ? `队友推荐 · ${name}` : '队友推荐',
    place: team ? `在「${team}」推荐的` : null,
    note: teamRecommend.note?.trim() || null,
  }
}
