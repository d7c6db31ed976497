import { toEnvelope } from '../requests/envelope'
import type { ObjectRef } from './records'
import { background, get } from '../requests/requests'

/** One recommendation of a book, or of one of its chapters, by a teammate. */
export interface TeamRecommendItem {
  recommenderId: number
  recommenderName: string
  recommenderAvatar?: ObjectRef | null
  teamName?: string | null
  book?: string | null
  bookTitle?: string | null
  /** From 0; null for the whole book */
  chapter?: number | null
  chapterTitle?: string | null
  note?: string | null
  createdAt?: string
  thoughtId?: number
}

/** `bookKey` comes from `bookKeyOf`. */
export const fetchTeamRecommends = async (bookKey: string, chapter?: number | null) =>
  toEnvelope<TeamRecommendItem[]>(
    await get('/library/team-recommends', { params: { book: bookKey, chapter }, ...background }),
  )
