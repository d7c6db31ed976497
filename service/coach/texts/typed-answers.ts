import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { numberIn } from '../../figures/words.ts'
import { plain } from '../parsing/plain.ts'
import type { QuestionForm } from './scripts.ts'

/** Whoever types instead of pressing answers the coach's question card too. */

type Question = QuestionForm['questions'][number]

const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun']
const NAMES = '一二三四五六日'
/** So many days of a week, with easy ones between them; who has time at the weekend begins there. */
const SPREAD = ['sun', 'wed', 'fri', 'tue', 'sat', 'mon', 'thu']
const SPREAD_AT_WEEKEND = ['sun', 'sat', 'wed', 'tue', 'fri', 'mon', 'thu']

function daysTold(text: string): string[] {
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

function optionsTold({ id, type, options = [] }: Question, text: string): string[] {
  const isOfWeek = options.some((option) => option.id === 'mon')
  if (isOfWeek) return daysTold(text)
  if (options.length === 2 && id === 'read') {
    if (/^(不|先不|别)/.test(text)) return ['no']
    return /^(可以|行|好|嗯|看|同意|ok|没问题)/i.test(text) && text.length < 8 ? ['yes'] : []
  }
  const meant = options.filter(({ label }) => text.includes(core(label))).map((option) => option.id)
  return type === 'MULTI' ? meant : meant.slice(0, 1)
}

/** Empty where the words answer none of its questions */
export const typedAnswers = ({ questions }: QuestionForm, said: string): FormAnswerEntry[] =>
  questions.flatMap((question) => {
    const optionIds = optionsTold(question, plain(said).replaceAll(/\s/g, ''))
    return optionIds.length
      ? [{ questionId: question.id, optionIds, other: null, value: null, text: null }]
      : []
  })
