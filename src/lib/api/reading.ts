/*
 * Sends a reader's marks and requests for explanations to the service. Marks are listed, added and
 * removed by the key of their text, while an explanation names its passage by book, upload or
 * citation, plus the quote. Each kind of explanation has one helper that fixes its path and
 * time-out.
 */
import { post, get, wrapInEnvelope } from '../requests/requests'
import { readList } from './forms'

/** What a reader marks in a text, and what the coach explains there. */

export type MarkKind = 'HIGHLIGHT' | 'BOLD' | 'EXPLAIN'

export interface ReadingMark {
  kind: MarkKind
  quote: string
  /** The explanation, as Markdown */
  note?: string | null
  /** The key of the marked text, in answers about several texts */
  target?: string | null
}

export interface PersonalExplanation {
  explanation: string
  contextSummary?: string | null
}

/** One citation within one answer of the coach */
export interface CitationKey {
  conversationId: number
  messageId: string
  cite: string
}

export type UploadTextKind = 'text' | 'overview' | 'analysis'

/**
 * Marks carry no id, so adding and removing both name one by kind, quote and text; that is why
 * `target` is required here.
 */
type SentMark = Pick<ReadingMark, 'kind' | 'quote'> & { target: string }

const EXPLAINED = { timeout: 90_000 }
const PERSONAL = { timeout: 60_000 }
/**
 * All sources share this path, so only the fields of `passage` tell them apart. The answer may
 * hold null instead of a mark.
 */
const explain = (passage: object) =>
  wrapInEnvelope<ReadingMark | null>(post('/reading/explain', passage, EXPLAINED))
const personalExplain = (passage: object) =>
  wrapInEnvelope<PersonalExplanation | null>(post('/reading/personal-explain', passage, PERSONAL))

export const readingApi = {
  marks: (target: string) =>
    readList<ReadingMark>(wrapInEnvelope(get('/reading/marks', { params: { target } }))),
  // The marks of all the texts come in one flat list, to be told apart by `target`.
  marksIn: (targets: string[]) =>
    readList<ReadingMark>(wrapInEnvelope(post('/reading/marks/batch', { targets }))),
  addMark: (mark: SentMark) => wrapInEnvelope<ReadingMark | null>(post('/reading/marks', mark)),
  removeMark: (mark: SentMark) => wrapInEnvelope(post('/reading/marks/remove', mark)),
  explainLibrary: (book: string, chapter: number | null, quote: string) => explain({ book, chapter, quote }),
  explainUpload: (uploadId: number, chapter: number | null, part: UploadTextKind, quote: string) =>
    explain({ uploadId, chapter, part, quote }),
  explainCitation: (citation: CitationKey, quote: string) => explain({ ...citation, quote }),
  personalExplainLibrary: (book: string, chapter: number | null, quote: string) =>
    personalExplain({ book, chapter, quote }),
  // Unlike in `explainUpload`, a chapter is required here.
  personalExplainUpload: (uploadId: number, chapter: number, part: UploadTextKind, quote: string) =>
    personalExplain({ uploadId, chapter, part, quote }),
}
