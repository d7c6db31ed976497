import { backgroundOptions, get, post, wrapInEnvelope } from '../requests/requests'
import { readRecord } from './forms'
import type { UploadedBook } from './library-uploads'
import { EMPTY_THOUGHT_LISTS, type LibraryThought } from './thoughts'

/** Chapters, or a book's guide, that runners recommend to teams. Each recommendation is stored as a thought. */

export interface RecommendAskRecord {
  /** Whether the runner should be asked for a recommendation */
  ask?: boolean
  teams?: { id: number; name: string }[] | null
}

export interface SentRecommendation {
  title: string
  /** From 0; null for the guide */
  chapter: number | null
  body: string | null
  teamIds: readonly number[]
}

/** What a team's members read, and say about books */
export interface TeamReadingDesk {
  activeReaders: number
  sharedUploads: Pick<UploadedBook, 'id' | 'title' | 'author' | 'chapterCount'>[]
  /** The newest first, recommended chapters among them */
  recentThoughts: LibraryThought[]
}

const path = '/library/thoughts'

export const recommendationApi = {
  ask: (title: string, chapter: number | null) =>
    wrapInEnvelope<RecommendAskRecord | null>(
      get(`${path}/recommend-ask`, {
        params: { title, chapter: chapter ?? undefined },
        ...backgroundOptions,
      }),
    ),
  send: (recommendation: SentRecommendation) =>
    wrapInEnvelope<{ id?: number } | null>(
      post(path, { source: 'LIBRARY', anchor: 'CHAPTER', ...recommendation, recommend: true }),
    ),
  withdraw: (id: number) => wrapInEnvelope(post(`${path}/${id}/remove`)),
  teamDesk: (teamId: number) =>
    readRecord<TeamReadingDesk | null>(wrapInEnvelope(get(`${path}/team/${teamId}`, backgroundOptions)), {
      sharedUploads: [],
      recentThoughts: [EMPTY_THOUGHT_LISTS],
    }),
}
