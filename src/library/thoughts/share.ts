import type { ThoughtAnchor, ThoughtCreateBody, ThoughtSubject } from '@/lib/api/thoughts'
import { isWholeNumber } from '@/lib/checks'
import { readStoredJson, writeStored } from '@/lib/storage'

/** What is about to be shared, and with whom */

export interface LibraryShareTarget extends ThoughtSubject {
  /** The book's title; for a topic its question */
  title: string
  /** The teams with which an uploaded book is shared */
  uploadTeams?: readonly { id: number; name: string }[]
  /** The book's summary, if the whole book is shared */
  summary?: string | null
  /** For telemetry */
  surface: 'reader' | 'explain' | 'part_end' | 'passage' | 'pull_out' | 'upload' | 'topic' | 'feed'
  /** Returns what the runner has already typed in another field, and clears that field */
  takeTyped?: () => string
}

const TITLES: Partial<Record<ThoughtAnchor, string>> = {
  BOOK: '分享这本书',
  CHAPTER: '分享这一章',
  EXPLAIN: '分享这条 AI 解释',
  TOPIC: '分享这张主题卡',
}
export const shareSheetTitle = ({ anchor }: Pick<ThoughtSubject, 'anchor'>) => TITLES[anchor] ?? '分享这一段'

/** Uploaded books stay within the teams that have them; texts of the library may go to anybody, also as a picture. */
export const canShareToFriends = ({ source }: Pick<ThoughtSubject, 'source'>) => source === 'LIBRARY'

/** The form's name: a draft returns only for the same passage, chapter, book or topic. */
export const draftName = (sheet: string, { source, title, anchor, chapter, quote }: LibraryShareTarget) =>
  [sheet, source, title, anchor, chapter, quote].join(':')

export function buildThoughtCreateBody(
  target: LibraryShareTarget,
  text: string,
  teamIds: readonly number[],
  friendIds: readonly number[],
): ThoughtCreateBody {
  const { source, anchor, title, uploadId, chapter, part, quote, topicKey } = target
  const isOnPassage = anchor === 'PASSAGE' || anchor === 'EXPLAIN'
  return {
    source,
    anchor,
    ...(source === 'LIBRARY' && anchor !== 'TOPIC' && { title }),
    ...(uploadId && { uploadId }),
    chapter: chapter ?? null,
    part: part ?? null,
    quote: (isOnPassage && quote) || null,
    topicKey: topicKey ?? null,
    body: text.trim() || null,
    teamIds: [...teamIds],
    friendIds: canShareToFriends(target) ? [...friendIds] : [],
  }
}

// ---- The teams chosen last ----

const LAST_TEAMS = 'klvr.library.share-teams'
const MAX_TEAMS = 20

export function loadLastShareTeams(): number[] {
  const stored = readStoredJson(LAST_TEAMS)
  return Array.isArray(stored) ? stored.filter((id): id is number => isWholeNumber(id)) : []
}
export const saveLastShareTeams = (ids: readonly number[]) =>
  writeStored(LAST_TEAMS, JSON.stringify(ids.slice(0, MAX_TEAMS)))

/** The teams chosen last that are still available; if there are none, and only one team is available, that one */
export function defaultShareTeams(
  available: readonly { id: number }[],
  stored: readonly number[] = loadLastShareTeams(),
): number[] {
  const known = stored.filter((id) => available.some((team) => team.id === id))
  return known.length || available.length !== 1 ? known : [available[0]!.id]
}
