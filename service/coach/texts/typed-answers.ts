import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { numberIn } from '../../figures/words.ts'
import { normalizeQuestion } from '../parsing/plain.ts'
import type { QuestionForm } from './scripts.ts'

/** Reads typed answers to a question card, for runners who don't press its buttons. */

type Question = QuestionForm['questions'][number]

const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun']
const NAMES = '一二三四五六日'
/**
 * The days that are taken if a runner only says how many. The first three of `SPREAD` have free days in between; the
 * other list begins with the weekend.
 */
const SPREAD = ['sun', 'wed', 'fri', 'tue', 'sat', 'mon', 'thu']
const SPREAD_AT_WEEKEND = ['sun', 'sat', 'wed', 'tue', 'fri', 'mon', 'thu']

function daysIn(text: string): string[] {
  const named = [...text.matchAll(/周([一二三四五六日天])/g)].map(
    ([, day]) => WEEKDAYS[NAMES.indexOf(day === '天' ? '日' : day!)]!,
  )
  if (named.length) return [...new Set(named)]
  const [, count] = /([\d一两二三四五六七])(?:天|次)/.exec(text) ?? []
  const atWeekend = text.includes('周末')
  if (count) return (atWeekend ? SPREAD_AT_WEEKEND : SPREAD).slice(0, numberIn(count))
  return atWeekend ? ['sat', 'sun'] : []
}

/** 半小时 in 半小时左右 */
const core = (label: string) => label.replaceAll(/左右|以上|不到|\s/g, '')

function optionsIn({ id, type, options = [] }: Question, text: string): string[] {
  const isOfWeek = options.some((option) => option.id === 'mon')
  if (isOfWeek) return daysIn(text)
  if (options.length === 2 && id === 'read') {
    if (/^(不|先不|别)/.test(text)) return ['no']
    return /^(可以|行|好|嗯|看|同意|ok|没问题)/i.test(text) && text.length < 8 ? ['yes'] : []
  }
  const meant = options.filter(({ label }) => text.includes(core(label))).map((option) => option.id)
  return type === 'MULTI' ? meant : meant.slice(0, 1)
}

/**
 * Empty if the text answers none of the card's questions. A choice must be typed exactly: 可以跑了吗 isn't 可以跑了, and
 * ends no danger.
 */
export function typedAnswers({ kind, questions }: QuestionForm, said: string): FormAnswerEntry[] {
  const text = normalizeQuestion(said).replaceAll(/\s|[。！!]$/g, '')
  return questions.flatMap((question) => {
    const { id: questionId, type, options = [] } = question
    const [, score] = (type === 'SCALE' && /(\d+)分(?!钟)/.exec(text)) || []
    const optionIds =
      kind === 'CHOICE'
        ? options.filter(({ label }) => label === text).map(({ id }) => id)
        : optionsIn(question, text)
    return optionIds.length || score
      ? [{ questionId, optionIds, other: null, value: score ? Number(score) : null, text: null }]
      : []
  })
}
