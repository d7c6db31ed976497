import { API_BASE_URL } from '../host/api-base'
import { readList, readRecord } from './forms'
import type { CitationShelfBook } from './library'
import { toEnvelope, type ApiEnvelope } from '../requests/envelope'
import type { RequiresNoLists } from '../requests/lists'
import type { ObjectRef } from './records'
import { RequestError } from '../requests/request-error'
import {
  actingAs,
  backgroundOptions,
  download,
  get,
  patch,
  post,
  put,
  remove,
  upload,
} from '../requests/requests'
import { sessionFetch } from '../requests/session-fetch'

// ---- Messages ----

export type ChatRole = 'user' | 'assistant' | 'system' | 'tool'

export interface ToolCall {
  id: string
  name: string
  /** JSON */
  arguments: string
}

/** A follow-up question that the runner can send with one press */
export interface ReplyChip {
  label: string
  send: string
}

export interface ChatAttachment {
  id: number
  contentType: string | null
  fileName: string | null
  sizeBytes: number | null
}

export interface FormAnswerEntry {
  questionId: string
  optionIds: string[] | null
  other: string | null
  value: number | null
  text: string | null
}

/** The runner's answer to a question card of the coach */
export interface FormAnswer {
  cardId: string
  kind: string | null
  purpose: string | null
  answers: FormAnswerEntry[]
}

/** What a citation marker of a reply points to */
export interface MessageSource {
  /** The same in every answer that cites this passage */
  key: string | null
  cite: string
  title: string
  locator: string | null
  sourceType: string | null
  planExample: boolean
  digest: string | null
  docTitle: string | null
  sourceLine: string | null
  libraryDelisted: true | null
}

/** A message as the client stores it. It is never changed: an update is a new object. */
export interface ChatMessage {
  id?: string
  role: ChatRole
  content: string
  /** ISO 8601 */
  createdAt?: string
  toolCalls: ToolCall[] | null
  /** For a tool's message: the call that it answers, and the tool */
  toolCallId: string | null
  toolName: string | null
  replyChips: ReplyChip[] | null
  attachments: ChatAttachment[] | null
  sources: MessageSource[] | null
  formAnswer: FormAnswer | null
  /** The reply was stopped before it was complete. */
  stopped?: true
  /** The client's own message about a failed turn, which the service doesn't have */
  localOnly?: true
}

/** A message as it is sent and received; fields that don't apply may be missing. */
export type MessageRecord = Partial<Omit<ChatMessage, 'role' | 'formAnswer' | 'localOnly' | 'stopped'>> & {
  role: Uppercase<ChatRole>
  formAnswer?: Partial<FormAnswer> | null
  stopped?: boolean
}

// ---- Conversations ----

/** What a conversation with the coach is about. The service fills in the last four fields. */
export interface CoachContextRef {
  kind: 'ACTIVITY' | 'TEAM_MEMBER' | 'TEAM_PLAN' | 'TEAM' | 'PLAN_SESSION'
  trainResultId?: number
  teamId?: number
  userId?: number
  teamTrainSetId?: number
  generatedPlanId?: number
  planDate?: string
  planSlot?: string
  /** False when the runner can't see it any more */
  available?: boolean
  /** Whether it is about the runner, not about somebody else */
  self?: boolean
  subjectName?: string | null
  label?: string | null
}

export type SourceKind = 'LIBRARY' | 'UPLOAD' | 'MARK'
export type SourceScope = 'BOOK_AND_TRAINING' | 'STRICT_BOOK'

/** A library book, an uploaded book or a marked passage that the coach may read for a conversation */
export interface ConversationSource {
  id: number
  sourceKind: SourceKind
  bookKey: string | null
  uploadId: number | null
  markId: number | null
  /** From 0; null for the whole book, or for a mark in its guide */
  chapterIndex: number | null
  chapterCount: number | null
  enabled: boolean
  title: string
  author: string | null
  chapterTitle: string | null
  format: string | null
  privacyLabel: string | null
  quote: string | null
  note: string | null
  fromLabel: string | null
  chapters: string[] | null
  tags: string[] | null
  domains: string[] | null
  available: boolean
}

export interface NewConversationSource {
  sourceKind: SourceKind
  bookKey?: string
  uploadId?: number
  markId?: number
  chapterIndex?: number | null
  enabled: boolean
}

export type SourceChange = { enabled: boolean } | { chapterIndex: number | null; clearChapter: boolean }

export type TitleSource = 'AUTO_PLACEHOLDER' | 'AUTO_GENERATED' | 'MANUAL'

/** A conversation as the service sends it; the list leaves `messages` and `sources` out. */
export interface ConversationRecord {
  id: number
  title: string
  titleSource?: TitleSource | null
  titleGeneratedAt?: string | null
  messages?: MessageRecord[]
  createdAt?: string | number | null
  shareToken?: string | null
  shareUrl?: string | null
  shareEnabled?: boolean
  sharedAt?: string | null
  contextRef?: CoachContextRef | null
  sources?: Partial<ConversationSource>[]
  sourceCount?: number
  sourceScope?: SourceScope
  /** There are earlier messages, which weren't sent. */
  hasMoreBefore?: boolean
}

/** A part of a conversation */
export interface MessagePage {
  messages: MessageRecord[]
  hasMoreBefore: boolean
  hasMoreAfter: boolean
}

/** What may only be ready a moment after an answer: the conversation's title, and follow-up questions */
export interface ConversationExtras {
  id: number
  title: string
  titleSource: TitleSource
  titleGeneratedAt: string | null
  replyChips: ReplyChip[] | null
  lastAssistantMessageId: string | null
}

// ---- Feedback, models, voices, mentions and marks ----

export interface MessageFeedback {
  conversationId: number
  messageId: string
  rating: 'UP' | 'DOWN'
  comment: string | null
  traceId: string | null
  metadata: { source: string; reasonTags?: string[]; [more: string]: unknown }
  updatedAt?: string
}

export type NewMessageFeedback = Pick<MessageFeedback, 'rating' | 'comment' | 'traceId' | 'metadata'>

export interface ChatModel {
  id: string
  label: string
  preferred: boolean
}

/** Something that the coach can be asked to do */
export interface AiSkill {
  id: string
  label: string
  hint: string
  available: boolean
  unavailableReason: string | null
}

export interface CoachVoice {
  key: string
  label: string
  monogram: string
  era: string
  summary: string
  sample: string
}

export interface MentionMember {
  userId: number
  displayName: string
  remark: string | null
  accountName: string | null
  avatarObject?: ObjectRef | null
  /** The pinyin spellings of each character of the name */
  namePinyin: string[][]
  remarkPinyin: string[][]
  accountNamePinyin: string[][]
  self: boolean
}

export interface MentionTeam {
  teamId: number
  teamName: string
  members: MentionMember[]
}

/** A conversation that mentions an activity */
export interface ActivityMention {
  /** `ANCHOR` if the conversation was started from the activity */
  source: string
  conversationId: number | string
  title?: string | null
  updatedAt?: string | null
}

export interface ReadingMark {
  id: number
  quote: string
  note: string | null
  bookTitle: string
  chapterTitle: string | null
  tags: string[]
  domains: string[]
}

export interface BackgroundChartResult {
  /** `done` or `lost`; anything else while the chart is being drawn */
  status: string
  /** JSON */
  result: string | null
}

const CONVERSATIONS = '/langchain/conversations'
const pathOf = (id: number | string) => `${CONVERSATIONS}/${id}`
const feedbackPath = (id: number | string, messageId: string) =>
  `${pathOf(id)}/messages/${encodeURIComponent(messageId)}/feedback`

/** Some services answer without an envelope, and some with the code 0 for success. */
function envelopeOf<T>(body: unknown): ApiEnvelope<T> {
  const envelope = toEnvelope<T>(body)
  return envelope.code === 0 ? { ...envelope, code: 200 } : envelope
}
const wrapped = async <T extends RequiresNoLists<T> = unknown>(answer: Promise<unknown>) =>
  envelopeOf<T>(await answer)

function fileForm(file: Blob, name?: string) {
  const form = new FormData()
  if (name) form.append('file', file, name)
  else form.append('file', file)
  return form
}

interface ConversationWithETag extends ApiEnvelope<ConversationRecord> {
  /** The ETag of this version */
  tag: string | null
}

const READ_MS = 20_000
/** A little more than a screenful. A service without paging sends all messages. */
const PAGE_SIZE = 24

/** The conversation with its last messages; null if it hasn't changed since the version with this tag */
async function getConversationIfChanged(
  id: number,
  tag?: string | null,
): Promise<ConversationWithETag | null> {
  const request = new AbortController()
  const clock = setTimeout(() => request.abort(), READ_MS)
  try {
    const headers = tag ? { 'If-None-Match': tag } : undefined
    const response = await sessionFetch(`${API_BASE_URL}${pathOf(id)}?limit=${PAGE_SIZE}`, {
      headers,
      // The browser's cached copy may be older than the last answer.
      cache: 'no-store',
      signal: request.signal,
    })
    const { status, ok } = response
    if (status === 304) return null
    const body: unknown = await response.json().catch(() => undefined)
    if (!ok) throw new RequestError('refused', `http-${status}`, { status, body })
    if (body === undefined) throw new RequestError('foreign')
    return { ...envelopeOf<ConversationRecord>(body), tag: response.headers.get('ETag') }
  } catch (failure) {
    if (request.signal.aborted) throw new RequestError('timeout')
    throw failure instanceof TypeError ? new RequestError('network') : failure
  } finally {
    clearTimeout(clock)
  }
}

/** Requests about conversations with the coach; `chatStream` sends the questions. */
export const chatApi = {
  /** The most recently used first; `before` is the id of the last one on the previous page. */
  listConversations: (page?: { limit: number; before?: number }) =>
    readList<ConversationRecord>(wrapped(get(CONVERSATIONS, { params: page }))),
  createConversation: (userId?: number | null, contextRef?: CoachContextRef | null) =>
    wrapped<ConversationRecord>(post(CONVERSATIONS, contextRef ? { contextRef } : {}, actingAs(userId))),
  createConversationWithSources: (sources: NewConversationSource[], userId?: number) =>
    wrapped<ConversationRecord>(post(CONVERSATIONS, { sources }, actingAs(userId))),
  getConversation: (id: number | string, userId?: number) =>
    wrapped<ConversationRecord>(get(pathOf(id), { timeout: READ_MS, ...actingAs(userId) })),
  getConversationIfChanged,
  getMessages: (id: number, place: Partial<Record<'before' | 'after' | 'around', string>>) =>
    readRecord<MessagePage>(
      wrapped(get(`${pathOf(id)}/messages`, { params: { ...place, limit: PAGE_SIZE } })),
      {
        messages: [],
      },
    ),
  getConversationExtras: (id: number) =>
    wrapped<ConversationExtras>(get(`${pathOf(id)}/extras`, backgroundOptions)),
  updateConversationTitle: (id: number, title: string, userId?: number) =>
    wrapped(patch(pathOf(id), { id, title }, actingAs(userId))),
  deleteConversation: (id: number | string, userId?: number) => wrapped(remove(pathOf(id), actingAs(userId))),
  stopTurn: (id: number) => post(`${pathOf(id)}/stop`),

  listConversationSources: (id: number) =>
    readList<ConversationSource>(wrapped(get(`${pathOf(id)}/sources`))),
  /** Adding or changing a source returns either this source or all of them. */
  addConversationSource: (id: number, source: NewConversationSource) =>
    wrapped<ConversationSource | ConversationSource[]>(post(`${pathOf(id)}/sources`, source)),
  patchConversationSource: (id: number, sourceId: number, change: SourceChange) =>
    wrapped<ConversationSource | ConversationSource[]>(patch(`${pathOf(id)}/sources/${sourceId}`, change)),
  deleteConversationSource: (id: number, sourceId: number) =>
    wrapped(remove(`${pathOf(id)}/sources/${sourceId}`)),
  updateConversationSourceScope: (id: number, sourceScope: SourceScope) =>
    wrapped(patch(`${pathOf(id)}/source-scope`, { sourceScope })),

  uploadChatAttachment: (id: number, file: File) =>
    upload<ChatAttachment>(`${pathOf(id)}/attachments`, fileForm(file)),
  discardChatAttachment: (id: number, attachmentId: number) =>
    wrapped(remove(`${pathOf(id)}/attachments/${attachmentId}`)),
  /** The caller must revoke the address. */
  fetchChatAttachmentObjectUrl: async (id: number, attachmentId: number) =>
    URL.createObjectURL(await download(`${pathOf(id)}/attachments/${attachmentId}/content`)),
  getBackgroundChart: (id: number, chartKey: string) =>
    wrapped<BackgroundChartResult>(
      get(`${pathOf(id)}/background-charts/${encodeURIComponent(chartKey)}`, backgroundOptions),
    ),

  getConversationFeedback: (id: number) => readList<MessageFeedback>(wrapped(get(`${pathOf(id)}/feedback`))),
  upsertMessageFeedback: (id: number, messageId: string, feedback: NewMessageFeedback) =>
    wrapped<MessageFeedback>(put(feedbackPath(id, messageId), feedback)),
  deleteMessageFeedback: (id: number, messageId: string) => wrapped(remove(feedbackPath(id, messageId))),

  getActivityMentions: (trainResultId: number) =>
    readList<ActivityMention>(wrapped(get(`${CONVERSATIONS}/mentions`, { params: { trainResultId } }))),
  getSkills: () => readList<AiSkill>(get('/ai/skills')),
  getMentionDirectory: () =>
    readList<MentionTeam>(wrapped(get('/ai/mention-directory')), {
      members: [{ namePinyin: [], remarkPinyin: [], accountNamePinyin: [] }],
    }),
  listChatModels: () => readList<ChatModel>(wrapped(get('/langchain/models'))),
  listCoachVoices: () => readList<CoachVoice>(wrapped(get('/ai/coach-voices'))),
  transcribeVoiceInput: (recording: Blob, fileName: string) =>
    upload<{ text: string }>('/langchain/voice-input', fileForm(recording, fileName)),

  listMyReadingMarks: () =>
    readList<ReadingMark>(wrapped(get('/reading/marks/mine')), { tags: [], domains: [] }),
  getCitationShelf: (isBackground = false) =>
    readRecord<{ books: CitationShelfBook[] }>(
      wrapped(get('/langchain/citation-shelf', isBackground ? backgroundOptions : undefined)),
      { books: [] },
    ),
  citationDigest: (citation: { conversationId: number; messageId: string; cite: string }) =>
    wrapped<{ digest: string }>(post('/langchain/citation-shelf/digest', citation, { timeout: 60_000 })),
}
