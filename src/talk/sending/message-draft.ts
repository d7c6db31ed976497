import type { DiscussionReference } from '@/lib/api/talk'
import { isRecord, isWholeNumber, listOrEmpty, textOrNull } from '@/lib/checks'
import { joinTexts } from '../composer/draft'
import { normalizeDraftReference } from '../composer/reference'
import type { QueuedFile } from './files'

/** What the runner is writing in a conversation */
export interface MessageDraft {
  text: string
  /** The ids of the people chosen from the mention list, by name */
  mentions: Readonly<Record<string, number>>
  replyTo: QuotedRef | null
  /** It is a question to the coach. */
  isQuestion: boolean
  /** The message with the coach's answer about which the runner asks more */
  followUp: QuotedRef | null
  reference: DiscussionReference | null
  /** A plan or activity that could replace `reference`: the runner decides which of them to keep. */
  offered: DiscussionReference | null
  files: readonly QueuedFile[]
}

/** A message to which a draft refers. Its text isn't stored, because it may be withdrawn meanwhile. */
export interface QuotedRef {
  id: number
  /** The runner asks the coach more about his answer in this message. */
  followsUp?: boolean
  /** Set if the message is part of a team's discussion, and the reply is private */
  team?: { id: number; name: string }
}

/** What a draft can hold; other files are sent at once. */
export const isMedia = ({ mediaType }: { mediaType?: unknown }) =>
  mediaType === 'IMAGE' || mediaType === 'VIDEO'

export const isEmptyDraft = ({ text, replyTo, isQuestion, reference, files }: MessageDraft) =>
  !text && !replyTo && !isQuestion && !reference && !files.length

// ---- Changes ----

export const askingMore = (draft: MessageDraft, id: number): MessageDraft => ({
  ...draft,
  isQuestion: true,
  followUp: { id, followsUp: true },
})

export const withoutQuestion = (draft: MessageDraft): MessageDraft => ({
  ...draft,
  isQuestion: false,
  followUp: null,
})

export function linking(draft: MessageDraft, to: DiscussionReference): MessageDraft {
  const { reference } = draft
  const isOther = reference && (reference.kind !== to.kind || reference.id !== to.id)
  return isOther ? { ...draft, offered: to } : { ...draft, reference: to }
}

/** What remains when the runner leaves. A reply or a question without text ends, or the next text would become one. */
export function afterLeaving(draft: MessageDraft): MessageDraft {
  if (draft.text.trim() || !(draft.isQuestion || draft.replyTo)) return draft
  const left = withoutQuestion(draft)
  return left.files.length ? left : { ...left, replyTo: null }
}

/**
 * Puts an unsent message back, above what was written since. A reply or a question that was begun since stays one; a text
 * for everybody may become part of a reply, but not of a question to the coach.
 */
export function withUnsent(draft: MessageDraft, unsent: MessageDraft): MessageDraft {
  const isAddressed = draft.replyTo || draft.isQuestion || (unsent.isQuestion && draft.text.trim())
  const { replyTo, isQuestion, followUp } = isAddressed ? draft : unsent
  return {
    text: joinTexts(unsent.text, draft.text),
    mentions: { ...unsent.mentions, ...draft.mentions },
    replyTo,
    isQuestion,
    followUp,
    reference: draft.reference ?? unsent.reference,
    offered: draft.offered,
    files: [...unsent.files, ...draft.files],
  }
}

// ---- Reading what is stored ----

const HOUR_MS = 3_600_000

const isQuotedRef = (value: unknown): value is QuotedRef => isRecord(value) && isWholeNumber(value.id)
const isFile = (value: unknown): value is QueuedFile =>
  isRecord(value) && typeof value.id === 'string' && isMedia(value)

/** `at` is when it was stored. Closing the app looks like a reload, so an hour without text counts as leaving. */
export function readDraft(stored: unknown): MessageDraft {
  const { text, mentions, replyTo, isQuestion, followUp, reference, offered, files, at } = isRecord(stored)
    ? stored
    : {}
  const draft: MessageDraft = {
    text: textOrNull(text) ?? '',
    mentions: isRecord(mentions) ? (mentions as MessageDraft['mentions']) : {},
    replyTo: isQuotedRef(replyTo) ? replyTo : null,
    isQuestion: isQuestion === true,
    followUp: isQuotedRef(followUp) ? followUp : null,
    reference: normalizeDraftReference(reference),
    offered: normalizeDraftReference(offered),
    files: listOrEmpty(files).filter(isFile),
  }
  const age = Date.now() - Number(at)
  if (draft.text.trim() || !(age > HOUR_MS)) return draft
  const left = afterLeaving(draft)
  return age > 24 * HOUR_MS && !left.files.length ? EMPTY_DRAFT : left
}

export const EMPTY_DRAFT = readDraft(null)
