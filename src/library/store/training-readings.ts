import type { TrainingReadingPick } from '@/lib/api/library'
import { partOfChapter } from '../reading/progress'

/** Texts about a suggested reading, which is a book's guide or one of its chapters */

export const isGuide = ({ kind, chapter }: TrainingReadingPick) =>
  kind === 'overview' || (!kind && chapter == null)

export const readingTitle = (pick: TrainingReadingPick) =>
  (isGuide(pick) ? pick.displayTitle?.trim() || pick.summary?.trim() : pick.chapterTitle?.trim()) ||
  pick.displayTitle?.trim() ||
  pick.title

/** The part at which the book opens */
export const partOfReading = (pick: TrainingReadingPick) =>
  isGuide(pick) ? 0 : partOfChapter(pick.chapter ?? null)

/** A guide's byline, or else the title of the book; null if that would repeat `readingTitle` */
export function readingSubtitle(pick: TrainingReadingPick): string | null {
  if (!isGuide(pick) && !pick.chapterTitle) return null
  const subtitle = (isGuide(pick) ? pick.byline : pick.displayTitle)?.trim() || pick.title
  return subtitle === readingTitle(pick) ? null : subtitle
}

/** The recommendation by a teammate, if there is one */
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
