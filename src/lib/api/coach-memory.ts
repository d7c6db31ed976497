/*
 * Requests for two stores, the coach's notes and its remembered facts, each under its own base
 * path. In both, a saved entry is addressed by a numeric id, while a proposal has a string id and
 * a status. Approving a proposal answers with a numeric id, the kind that editing and removing
 * take. Only the lists pass through `readList`.
 */
import { get, post, put, remove } from '../requests/requests'
import { readList } from './forms'

type SuggestionStatus = 'PENDING' | 'APPROVED' | 'DISMISSED'

// ---- Notes that the coach keeps about the runner ----

export interface CoachNote {
  id: number
  kind: string | null
  text: string
  basis: string | null
  hesitation: string | null
  toVerify: string | null
  createdAt: string
  confirmCount: number
  editedByAthlete: boolean
}

export interface CoachNoteDraftRecord {
  status: SuggestionStatus
  text: string
}

const NOTES = '/ai/coach-notes'
/**
 * Draft ids are free strings, so they are encoded: a slash in `a/b` becomes `a%2Fb` and stays
 * within one path segment.
 */
const draftPath = (draftId: string) => `${NOTES}/drafts/${encodeURIComponent(draftId)}`

export const coachNotesApi = {
  list: () => readList<CoachNote>(get(NOTES)),
  // The type requires all four fields, so a caller passes null for an empty one instead of leaving
  // it out; `text` can't be null.
  edit: (noteId: number, note: Pick<CoachNote, 'text' | 'basis' | 'hesitation' | 'toVerify'>) =>
    put(`${NOTES}/${noteId}`, note),
  remove: (noteId: number) => remove(`${NOTES}/${noteId}`),
  // Differs from `remove` only in that the path has no id, so it addresses the whole collection.
  clear: () => remove(NOTES),
  /** A note that the coach proposed in an answer */
  draft: (draftId: string) => get<CoachNoteDraftRecord>(draftPath(draftId)),
  /** Without `text`, the note is saved as proposed. */
  approveDraft: (draftId: string, text?: string) =>
    post<{ noteId: number; text: string }>(`${draftPath(draftId)}/approve`, { text }),
  regenerateDraft: (conversationId: number, messageId: string) =>
    post<{ id: string; text: string }>(`${NOTES}/drafts/regenerate`, { conversationId, messageId }),
  dismissDraft: (draftId: string) => post(`${draftPath(draftId)}/dismiss`),
}

// ---- Facts that the coach remembers about the runner ----

export interface MemoryFact {
  id: number
  text: string
  firstSeenAt: string
  stale: boolean
}

export interface MemorySuggestionRecord {
  status: SuggestionStatus
  factId: number | null
}

const MEMORY = '/ai/memory'
const suggestionPath = (suggestionId: string) => `${MEMORY}/suggestions/${encodeURIComponent(suggestionId)}`

export const aiMemoryApi = {
  list: () => readList<MemoryFact>(get(MEMORY)),
  edit: (memoryId: number, text: string) => put(`${MEMORY}/${memoryId}`, { text }),
  forget: (memoryId: number) => remove(`${MEMORY}/${memoryId}`),
  suggestion: (suggestionId: string) => get<MemorySuggestionRecord>(suggestionPath(suggestionId)),
  approveSuggestion: (suggestionId: string) =>
    post<{ factId: number }>(`${suggestionPath(suggestionId)}/approve`),
  dismissSuggestion: (suggestionId: string) => post(`${suggestionPath(suggestionId)}/dismiss`),
}
