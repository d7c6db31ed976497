/*
 * Converts untyped conversation records into typed values and answers questions about the messages
 * in them. `normalizeConversation` sends messages and sources through their own normalisers, then
 * derives the time of the first question from the result. Messages made on the page get the same
 * shape from `newMessage`, so the checks for replies and awaited answers work on both kinds;
 * `toWireMessage` leads back to the service's form. No state is kept here, but `newMessage` and
 * `isReplyTextAwaited` read the clock, so their results depend on when they are called.
 */
import { buildShareUrl } from '@/lib/host/links'
import type {
  ChatMessage,
  ChatRole,
  CoachContextRef,
  ConversationSource,
  FormAnswer,
  MessageRecord,
  MessageSource,
  ReplyChip,
  SourceKind,
  SourceScope,
  TitleSource,
  ToolCall,
} from '@/lib/api/coach'
import {
  finiteNumberOrNull,
  isRecord,
  knownValueOrNull,
  recordsIn,
  textOrNull,
  trimmedTextOrNull,
} from '@/lib/checks'
import { momentMillis, toDateKey, type DateKey } from '@/lib/time'
import type { LoadedMessages } from '@/talk/log/loaded-messages'
import { attachmentsOf } from '@/coach/composer/attachments'
import { isPrivateTool, isReadOnlyTool } from '../process/tools'

/** Normalises the conversations that the service sends: missing or malformed fields get their defaults. */

const asText = (value: unknown) =>
  typeof value === 'object' ? (value ? JSON.stringify(value) : '') : String(value ?? '')
/**
 * Null means that no list came, which differs from an empty one. Entries that aren't text are
 * dropped: ['a', 3] becomes ['a'].
 */
const textsOrNull = (value: unknown) =>
  Array.isArray(value) ? value.filter((text): text is string => typeof text === 'string') : null

/** Null instead of an empty list */
const someOf = <T>(entries: T[]) => (entries.length ? entries : null)

// ---- Messages ----

const ROLES: readonly ChatRole[] = ['user', 'system', 'tool']
const CHIP_LIMIT = 2
const SHORTEST_CHIP = 4

/**
 * A call needs both an id and a name, or it is dropped. Arguments that come as an object are
 * turned into JSON text, and missing ones into ''. The result can be an empty list as well as
 * null, so test its length rather than its presence.
 */
const toolCallsOf = (value: unknown): ToolCall[] | null =>
  Array.isArray(value)
    ? recordsIn(value)
        .map(({ id, name, ...call }) => ({
          id: asText(id),
          name: asText(name),
          arguments: asText(call.arguments),
        }))
        .filter(({ id, name }) => id && name)
    : null

/**
 * Chips that are too short go before the list is cut, so they don't take a place from a usable
 * one. The length is that of the trimmed text to send; a missing label is allowed and becomes ''.
 */
export const replyChipsOf = (value: unknown): ReplyChip[] | null =>
  Array.isArray(value)
    ? recordsIn(value)
        .map(({ label, send }) => ({ label: asText(label).trim(), send: asText(send).trim() }))
        .filter(({ send }) => send.length >= SHORTEST_CHIP)
        .slice(0, CHIP_LIMIT)
    : null

const sourcesOf = (value: unknown): MessageSource[] =>
  recordsIn(value).flatMap((source) => {
    // These two decide whether the source is kept, and stay exactly as they came, without
    // trimming.
    const { cite, title } = source
    if (typeof cite !== 'string' || typeof title !== 'string') return []
    return {
      key: trimmedTextOrNull(source.key),
      cite,
      title,
      locator: textOrNull(source.locator),
      sourceType: textOrNull(source.sourceType),
      planExample: source.planExample === true,
      digest: textOrNull(source.digest),
      docTitle: trimmedTextOrNull(source.docTitle),
      sourceLine: trimmedTextOrNull(source.sourceLine),
      libraryDelisted: source.libraryDelisted === true || null,
    }
  })

/**
 * Without a card id the whole answer is null, since it would belong to no card. A single answer
 * without a question id is dropped, and the others stay.
 */
function formAnswerOf(value: unknown): FormAnswer | null {
  if (!isRecord(value) || typeof value.cardId !== 'string' || !value.cardId) return null
  return {
    cardId: value.cardId,
    kind: textOrNull(value.kind),
    purpose: textOrNull(value.purpose),
    answers: recordsIn(value.answers).flatMap(({ questionId, optionIds, other, value: given, text }) =>
      typeof questionId === 'string'
        ? {
            questionId,
            optionIds: textsOrNull(optionIds),
            other: textOrNull(other),
            value: finiteNumberOrNull(given),
            text: textOrNull(text),
          }
        : [],
    ),
  }
}

/**
 * Accepts anything: what isn't a record is treated as one without fields. The role is put in lower
 * case first, so 'USER' is recognised, and an unknown role falls back to 'assistant', which is why
 * `ROLES` needn't list it. An id of 0 is kept as '0', because only undefined and null count as
 * missing.
 */
export function normalizeServerMessage(record: unknown): ChatMessage {
  const message = isRecord(record) ? record : {}
  const role = asText(message.role).toLowerCase()
  return {
    id: message.id === undefined || message.id === null ? undefined : String(message.id),
    role: knownValueOrNull(ROLES, role) ?? 'assistant',
    content: asText(message.content),
    createdAt: textOrNull(message.createdAt) ?? undefined,
    toolCalls: toolCallsOf(message.toolCalls),
    toolCallId: textOrNull(message.toolCallId),
    toolName: textOrNull(message.toolName),
    replyChips: replyChipsOf(message.replyChips),
    attachments: someOf(attachmentsOf(message.attachments)),
    sources: someOf(sourcesOf(message.sources)),
    formAnswer: formAnswerOf(message.formAnswer),
    ...(message.stopped === true && { stopped: true }),
  }
}

/**
 * The same nulls that a normalised message has for absent fields. `newMessage` spreads them first,
 * so that its arguments override them.
 */
const EMPTY: Omit<ChatMessage, 'role' | 'content'> = {
  toolCalls: null,
  toolCallId: null,
  toolName: null,
  replyChips: null,
  attachments: null,
  sources: null,
  formAnswer: null,
}

/** A message that this page creates itself */
export const newMessage = (
  role: ChatRole,
  content: string,
  more: Partial<ChatMessage> = {},
): ChatMessage => ({ ...EMPTY, role, content, createdAt: new Date().toISOString(), ...more })

/** Leaves out optional fields that are empty. */
export function toWireMessage(message: ChatMessage): MessageRecord {
  // What isn't picked here is never sent, such as reply chips, sources and the form answer. A new
  // field that the service should get must be added both here and below.
  const { id, role, content, createdAt, toolCallId, toolName, toolCalls, attachments } = message
  return {
    role: role.toUpperCase() as Uppercase<ChatRole>,
    content,
    ...(id && { id }),
    ...(createdAt && { createdAt }),
    ...(toolCallId && { toolCallId }),
    ...(toolName && { toolName }),
    ...(toolCalls?.length && { toolCalls }),
    ...(attachments?.length && { attachments }),
  }
}

export const isUserMessage = ({ role }: ChatMessage) => role === 'user'

const PLUMBING_CHARS = 8

/** A message between the coach and his tools, which no runner reads */
export function isToolPlumbingMessage({ role, toolCalls, content }: ChatMessage): boolean {
  // Without tool calls the role alone decides: a tool's message is plumbing, while a question or a
  // plain reply isn't.
  if (role !== 'assistant' || !toolCalls?.length) return role === 'tool'
  // Spreading the text counts code points, so that an emoji such as 🏃 counts as one character
  // instead of two.
  const { length } = [...content.trim()]
  // A few characters only announce a tool call, unless all of the called tools are private.
  return length === 0 || (length <= PLUMBING_CHARS && toolCalls.some(({ name }) => !isPrivateTool(name)))
}

/**
 * Searches from the end and stops at the first match; an empty list gives undefined.
 */
const lastWhere = <T>(items: readonly T[], is: (item: T) => boolean): T | undefined => {
  for (let place = items.length - 1; place >= 0; place -= 1) if (is(items[place]!)) return items[place]
}

/**
 * Any words count here, even a short announcement beside a tool call, which
 * `latestReadableMessage` would skip.
 */
export const latestAssistantReply = (messages: readonly ChatMessage[]) =>
  lastWhere(messages, ({ role, content }) => role === 'assistant' && content.trim() !== '')
/** The latest message that people read, so neither a system message nor one between the coach and his tools */
export const latestReadableMessage = (messages: readonly ChatMessage[]) =>
  lastWhere(messages, (message) => message.role !== 'system' && !isToolPlumbingMessage(message))

/** The first words of an answer may take this long. */
const AWAITED_MS = 210_000

/**
 * Whether the latest readable message is a question so recent that its answer may still arrive, even if another page
 * asked it
 */
export function isReplyTextAwaited(messages: readonly ChatMessage[]): boolean {
  // Tool calls and their results after the question are skipped, so the question stays the latest
  // while the coach looks things up.
  const last = latestReadableMessage(messages)
  return last?.role === 'user' && Date.now() - momentMillis(last.createdAt) < AWAITED_MS
}

/** Some answers are only a card, so no words are awaited after one. */
export function isAnswerAwaited(messages: readonly ChatMessage[]): boolean {
  // This must be the very last message, not the latest readable one: a card comes as a tool's
  // message, which the readable ones leave out.
  const last = messages.at(-1)
  const isCard = last?.role === 'tool' && !isReadOnlyTool(last.toolName ?? '')
  return !isCard && isReplyTextAwaited(messages)
}

// ---- Conversations ----

/** A conversation as the list has it, without messages and sources */
export interface ConversationHead {
  id: number
  title: string
  titleSource: TitleSource | null
  titleGeneratedAt: string | null
  /** Both in ms since 1970; if unknown, `createdAt` is 0 and `firstUserAt` null */
  createdAt: number
  /**
   * Depends on loaded messages, so it can be null even though questions were asked.
   */
  firstUserAt: number | null
  shareToken: string | null
  shareUrl: string | null
  shareEnabled: boolean
  sharedAt: string | null
  contextRef: CoachContextRef | null
  /**
   * Kept apart from the sources themselves, because a head doesn't carry them.
   */
  sourceCount: number
  sourceScope: SourceScope
}

/** With its latest messages, or all of them */
export interface Conversation extends ConversationHead, LoadedMessages<ChatMessage> {
  sources: readonly ConversationSource[]
}

const SOURCE_KINDS: readonly SourceKind[] = ['LIBRARY', 'UPLOAD', 'MARK']
const TITLE_SOURCES: readonly TitleSource[] = ['AUTO_PLACEHOLDER', 'AUTO_GENERATED', 'MANUAL']
const UNTITLED = '未命名会话'

export function normalizeConversationSources(list: unknown): ConversationSource[] {
  return recordsIn(list).flatMap((source) => {
    const sourceKind = knownValueOrNull(SOURCE_KINDS, asText(source.sourceKind).toUpperCase())
    // `Number(null)` is 0, which would pass as a valid id, so null is turned into NaN and the
    // source is dropped. The text '3' is accepted as 3.
    const id = source.id === null ? Number.NaN : Number(source.id)
    if (!sourceKind || !Number.isFinite(id)) return []
    return {
      id,
      sourceKind,
      bookKey: textOrNull(source.bookKey),
      uploadId: finiteNumberOrNull(source.uploadId),
      markId: finiteNumberOrNull(source.markId),
      chapterIndex: finiteNumberOrNull(source.chapterIndex),
      chapterCount: finiteNumberOrNull(source.chapterCount),
      enabled: source.enabled !== false,
      title: textOrNull(source.title) ?? '',
      author: textOrNull(source.author),
      chapterTitle: textOrNull(source.chapterTitle),
      format: textOrNull(source.format),
      privacyLabel: textOrNull(source.privacyLabel),
      quote: textOrNull(source.quote),
      note: textOrNull(source.note),
      fromLabel: textOrNull(source.fromLabel),
      chapters: textsOrNull(source.chapters),
      tags: textsOrNull(source.tags),
      domains: textsOrNull(source.domains),
      available: source.available !== false,
    }
  })
}

/**
 * A time that can't be read becomes 0, the mark for unknown, so NaN doesn't get into comparisons.
 */
const millisOf = (value: unknown) =>
  typeof value === 'number' || typeof value === 'string' ? momentMillis(value) || 0 : 0

/** Null if nothing was asked yet, or if the first messages aren't loaded */
export const firstUserAt = ({ messages, hasOlder }: LoadedMessages<ChatMessage>): number | null =>
  (!hasOlder && millisOf(messages.find(isUserMessage)?.createdAt)) || null

export function normalizeConversation(record: unknown): Conversation {
  const fields = isRecord(record) ? record : {}
  const messages = recordsIn(fields.messages).map(normalizeServerMessage)
  const shareToken = textOrNull(fields.shareToken)
  const sources = normalizeConversationSources(fields.sources)
  // Must be known before the first question is looked for: if older messages exist, the first one
  // loaded needn't be the first one asked.
  const hasOlder = fields.hasMoreBefore === true
  // The count that came with the record wins, as a record may have a count of 3 but no sources;
  // otherwise the accepted sources are counted, without the dropped ones. Any scope other than
  // 'STRICT_BOOK' becomes the wider one.
  return {
    id: Number(fields.id),
    title: textOrNull(fields.title) ?? UNTITLED,
    titleSource: knownValueOrNull(TITLE_SOURCES, fields.titleSource),
    titleGeneratedAt: textOrNull(fields.titleGeneratedAt),
    createdAt: millisOf(fields.createdAt),
    firstUserAt: firstUserAt({ messages, hasOlder }),
    shareToken,
    // A shared link opens in any browser, so it must be a full URL.
    shareUrl: textOrNull(fields.shareUrl) ?? (shareToken && buildShareUrl(shareToken)),
    shareEnabled: fields.shareEnabled === true,
    sharedAt: textOrNull(fields.sharedAt),
    contextRef: isRecord(fields.contextRef) ? (fields.contextRef as unknown as CoachContextRef) : null,
    sourceCount: finiteNumberOrNull(fields.sourceCount) ?? sources.length,
    sourceScope: fields.sourceScope === 'STRICT_BOOK' ? 'STRICT_BOOK' : 'BOOK_AND_TRAINING',
    messages,
    hasOlder,
    sources,
  }
}

/**
 * The creation time stands in until a first question is known. If both are unknown the answer is
 * false; without that check, 0 would be read as a day in 1970.
 */
export const isConversationToday = (
  { firstUserAt, createdAt }: Pick<ConversationHead, 'firstUserAt' | 'createdAt'>,
  today: DateKey,
): boolean => Boolean(firstUserAt || createdAt) && toDateKey(firstUserAt || createdAt) === today
