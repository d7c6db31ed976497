import { finiteNumberOrNull, isRecord, knownValueOrNull, recordsIn } from '@/lib/checks'
import type { ToolResult } from '../../process/tool-result'
import { isAskingTool } from '../../process/tools'

/** Questions from the coach that the runner can answer in a card */

interface QuestionOption {
  id: string
  label: string
}

export interface CardQuestion {
  id: string
  label: string
  type: (typeof TYPES)[number]
  options: readonly QuestionOption[]
  /** The runner can also answer in their own words. */
  allowOther: boolean
  /** The ends of a scale */
  min: number
  max: number
  minLabel: string | null
  maxLabel: string | null
}

export interface QuestionCard {
  cardId: string
  /** Choices and confirmations are answered with one press; everything else is a form. */
  kind: (typeof KINDS)[number]
  /** READ_TRAINING asks whether the coach may look at the runner's records. */
  purpose: string | null
  title: string | null
  questions: readonly CardQuestion[]
  footnote: string | null
}

const KINDS = ['CONFIRM', 'CHOICE', 'FORM'] as const
const TYPES = ['SINGLE', 'MULTI', 'SCALE', 'TEXT'] as const
const MAX_STEPS = 20

const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim() ? value : null)

const readOption = ({ id, label }: Record<string, unknown>): QuestionOption[] => {
  const [knownId, knownLabel] = [textOrNull(id), textOrNull(label)]
  return knownId && knownLabel ? [{ id: knownId, label: knownLabel }] : []
}

function readQuestion(value: unknown): CardQuestion | null {
  if (!isRecord(value)) return null
  const [id, label] = [textOrNull(value.id), textOrNull(value.label)]
  const type = knownValueOrNull(TYPES, value.type)
  if (!id || !label || !type) return null
  const options = recordsIn(value.options).flatMap(readOption)
  const [min, max] = [finiteNumberOrNull(value.min) ?? 0, finiteNumberOrNull(value.max) ?? 10]
  const hasChoice = type === 'SINGLE' || type === 'MULTI' ? options.length > 0 : true
  const hasSteps = type !== 'SCALE' || (max > min && max - min <= MAX_STEPS)
  if (!hasChoice || !hasSteps) return null
  return {
    id,
    label,
    type,
    options,
    allowOther: value.allowOther === true,
    min,
    max,
    minLabel: textOrNull(value.minLabel),
    maxLabel: textOrNull(value.maxLabel),
  }
}

/** Questions that one press can't answer are always shown as a form. */
function kindOf(
  given: QuestionCard['kind'],
  [first, ...more]: readonly CardQuestion[],
): QuestionCard['kind'] {
  if (more.length || first?.type !== 'SINGLE') return 'FORM'
  const has = (id: string) => first.options.some((option) => option.id === id)
  if (given === 'CONFIRM') return has('yes') && has('no') ? given : 'CHOICE'
  return given
}

export function readQuestionCard({ record }: ToolResult, tool: string): QuestionCard | null {
  if (!isAskingTool(tool) || record.status !== 'asked') return null
  const cardId = textOrNull(record.cardId)
  const given = knownValueOrNull(KINDS, record.kind)
  const questions = Array.isArray(record.questions) ? record.questions.map(readQuestion) : []
  if (!cardId || !given || !questions.length || questions.includes(null)) return null
  return {
    cardId,
    kind: kindOf(given, questions as CardQuestion[]),
    purpose: textOrNull(record.purpose),
    title: textOrNull(record.title),
    questions: questions as CardQuestion[],
    footnote: textOrNull(record.footnote),
  }
}

/** Also true of a form with a single question that needs only one press */
export const isAnsweredByOnePress = ({ kind, questions }: QuestionCard) =>
  kind !== 'FORM' || (questions.length === 1 && questions[0]!.type === 'SINGLE' && !questions[0]!.allowOther)
