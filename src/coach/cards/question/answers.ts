import type { FormAnswer, FormAnswerEntry } from '@/lib/api/coach'
import type { CardQuestion, QuestionCard } from './question-card'

/** The answers to a question card: as drafts, as a message, and as the line that remains of the card */

export interface AnswerDraft {
  /** `OTHER_OPTION_ID` among them stands for the runner's own words in `other`. */
  optionIds: readonly string[]
  other: string
  value: number | null
  text: string
}
export const OTHER_OPTION_ID = 'other'
export const emptyDraft = (): AnswerDraft => ({ optionIds: [], other: '', value: null, text: '' })

/** By the id of the question */
export type AnswerDrafts = Readonly<Record<string, AnswerDraft>>

const plain = (text: string) => text.trim().replaceAll(/\s+/g, ' ')
const withoutEnd = (label: string) => label.trim().replace(/[?？:：]{1,9}$/, '')

function isAnswered({ type }: CardQuestion, { optionIds, other, value, text }: AnswerDraft): boolean {
  if (type === 'SCALE') return value !== null
  if (type === 'TEXT') return plain(text) !== ''
  return optionIds.length > 0 && (!optionIds.includes(OTHER_OPTION_ID) || plain(other) !== '')
}

const draftOf = (drafts: AnswerDrafts, { id }: CardQuestion) => drafts[id] ?? emptyDraft()

export const firstUnanswered = ({ questions }: QuestionCard, drafts: AnswerDrafts): CardQuestion | null =>
  questions.find((question) => !isAnswered(question, draftOf(drafts, question))) ?? null

const MISSING = { TEXT: '没写', SCALE: '没打分', SINGLE: '没选', MULTI: '没选' }
/** 还差「今天疼几分」没打分 */
export const missingText = ({ label, type }: CardQuestion) => `还差「${withoutEnd(label)}」${MISSING[type]}`

/** In the order of the question's options, whatever was pressed first */
const chosenOptions = ({ options }: CardQuestion, { optionIds }: AnswerDraft) =>
  options.filter(({ id }) => optionIds.includes(id))

function entryOf(question: CardQuestion, draft: AnswerDraft): FormAnswerEntry {
  const entry = { questionId: question.id, optionIds: null, other: null, value: null, text: null }
  if (question.type === 'SCALE') return { ...entry, value: draft.value }
  if (question.type === 'TEXT') return { ...entry, text: plain(draft.text) }
  const ids = chosenOptions(question, draft).map(({ id }) => id)
  if (!draft.optionIds.includes(OTHER_OPTION_ID)) return { ...entry, optionIds: ids }
  return { ...entry, optionIds: [...ids, OTHER_OPTION_ID], other: plain(draft.other) }
}

function wordsOf(question: CardQuestion, draft: AnswerDraft): string {
  if (question.type === 'SCALE') return `${draft.value} 分`
  if (question.type === 'TEXT') return plain(draft.text)
  const labels = chosenOptions(question, draft).map(({ label }) => label)
  return [...labels, ...(draft.optionIds.includes(OTHER_OPTION_ID) ? [plain(draft.other)] : [])].join('、')
}

export interface CardAnswer {
  /** The message that appears in the conversation */
  text: string
  formAnswer: FormAnswer
}

/** Null while any question is unanswered */
export function buildAnswer(card: QuestionCard, drafts: AnswerDrafts): CardAnswer | null {
  if (firstUnanswered(card, drafts)) return null
  const { cardId, kind, purpose, questions } = card
  const lines = questions.map((question) => {
    const words = wordsOf(question, draftOf(drafts, question))
    return kind === 'FORM' ? `${withoutEnd(question.label)}：${words}` : words
  })
  const answers = questions.map((question) => entryOf(question, draftOf(drafts, question)))
  return { text: lines.join('\n'), formAnswer: { cardId, kind, purpose, answers } }
}

// ---- What is left of the card afterwards ----

export interface CardSummary {
  /** The runner has answered, and hasn't declined. */
  isDone: boolean
  text: string
}

const COUNTS = ['', '一', '两', '三']

/** `answer` is null if the runner didn't answer this card. */
export function summaryOf(
  { kind, purpose, questions }: QuestionCard,
  answer: FormAnswer | null,
): CardSummary {
  const chosen = answer?.answers[0]?.optionIds ?? []
  if (purpose === 'READ_TRAINING') {
    return chosen.includes('yes')
      ? { isDone: true, text: '已同意 · 这段对话里教练可以看你的训练' }
      : { isDone: false, text: '没有结合训练看' }
  }
  const asked = `教练问了${COUNTS[questions.length] ?? ` ${questions.length} `}件事`
  if (!answer) return { isDone: false, text: kind === 'FORM' ? `${asked} · 跳过了` : '跳过了' }
  if (kind === 'FORM') return { isDone: true, text: `${asked} · 已回答` }
  const label = questions[0]!.options.find(({ id }) => chosen.includes(id))?.label
  if (kind === 'CONFIRM' && chosen.includes('no')) return { isDone: false, text: label ?? '先不用' }
  return { isDone: true, text: label ? `选了「${label}」` : '已回答' }
}

/** Splits 轻松跑 5:10–5:40, so that the figure can be shown smaller. */
export function splitLabel(label: string): { main: string; figure: string | null } {
  const [, main, figure] = /^(\S+)\s+(\d[\d:/.~–-]*)$/.exec(label.trim()) ?? []
  return main && figure ? { main, figure } : { main: label, figure: null }
}
