import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { numberIn } from '../../figures/words.ts'
import { normalizeQuestion } from '../parsing/plain.ts'
import type { QuestionForm } from './scripts.ts'

/** Reads typed answers to a question card, for runners who don't press its buttons. */

type Question = QuestionForm['questions'][number]

const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun']
const NAMES = '一二三四五六日'
/** The days that are taken if a runner only says how many. The first three have free days in between. */
const SPREAD = ['sun', 'wed', 'fri', 'tue', 'sat', 'mon', 'thu']

/** 三天, 三四天 or 3 次. The 三 in 一周三天 is no Wednesday, and 一次 in 一次跑一刻钟 no count. */
const HOW_MANY =
  /(?!(?<!周)一次)(两三|三四|四五|五六|六七|[\d一两二三四五六七](?:[到至~-][\d三四五六七])?)[天次]/
const RULED_OUT = /不(?:行|能|可以)|没(?:空|时间)|[跑练]不了|加班|除了/
/** With these words, the named days are those that don't suit. */
const OTHERS_SUIT = /(?:其[他它余]|别的)[^不没]{0,4}(?:行|能|可以|有空)/

/** 周一, 周一到周五 */
const daysNamedIn = (clause: string): string[] =>
  [...clause.matchAll(/周([一二三四五六日])(?:[到至~-]周([一二三四五六日]))?/g)].flatMap(
    ([, first, last = first]) => WEEKDAYS.slice(NAMES.indexOf(first!), NAMES.indexOf(last!) + 1),
  )

function daysIn(text: string): string[] {
  const [, count] = HOW_MANY.exec(text) ?? []
  const clauses = text
    .replace(HOW_MANY, '')
    .replaceAll('周末', '周六周日')
    .replaceAll('周天', '周日')
    .split(/[\s，,。；;]+/)
  const isRuledOut = (clause: string) => OTHERS_SUIT.test(text) || RULED_OUT.test(clause)
  const ruledOut = clauses.filter(isRuledOut).flatMap(daysNamedIn)
  const named = [...new Set(clauses.filter((clause) => !isRuledOut(clause)).flatMap(daysNamedIn))]
  const others = SPREAD.filter((day) => !named.includes(day) && !ruledOut.includes(day))
  const wanted = count ? numberIn(count[0]) : ruledOut.length && !named.length ? others.length : 0
  return [...named, ...others.slice(0, Math.max(0, wanted - named.length))]
}

const withoutBlanks = (text: string) => text.replaceAll(/\s/g, '')
/** 半小时 in 半小时左右, 走路疼 in 走路也疼 and 走路有点疼 */
const withoutFillers = (label: string) =>
  label.replaceAll(/左右|以上|不到|有[点些]|还是?|也|(的?时候?)|\s/g, '')

/** 慢跑还疼 and 慢跑的时候会疼 don't choose 慢跑, 慢跑骑车都不疼 chooses both. */
const isChosenIn = (said: string, label: string): boolean => {
  const [before, ...after] = said.split(withoutFillers(label))
  return before !== said && (/疼|没/.test(label) || after.some((rest) => !/^[^，,。；;不没]*疼/.test(rest)))
}

function optionsIn({ id, type, options = [] }: Question, said: string): string[] {
  const isOfWeek = options.some((option) => option.id === 'mon')
  if (isOfWeek) return daysIn(said)
  const text = withoutBlanks(said)
  if (options.length === 2 && id === 'read') {
    if (/^(不|先不|别)/.test(text)) return ['no']
    return /^(可以|行|好|嗯|看|同意|ok|没问题)/i.test(text) && text.length < 8 ? ['yes'] : []
  }
  const meant = options
    .filter(({ label }) => isChosenIn(withoutFillers(text), label))
    .map((option) => option.id)
  return type === 'MULTI' ? meant : meant.slice(0, 1)
}

/**
 * Empty if the text answers none of the card's questions. A choice must be typed exactly: 可以跑了吗 isn't 可以跑了, and
 * ends no danger.
 */
export function typedAnswers({ kind, questions }: QuestionForm, said: string): FormAnswerEntry[] {
  const normal = normalizeQuestion(said)
    .trim()
    .replace(/[。！!]$/, '')
  const text = withoutBlanks(normal)
  return questions.flatMap((question) => {
    const { id: questionId, type, options = [] } = question
    const [, score] = (type === 'SCALE' && /(\d+)分(?!钟)/.exec(text)) || []
    const optionIds =
      kind === 'CHOICE'
        ? options.filter(({ label }) => label === text).map(({ id }) => id)
        : optionsIn(question, normal)
    return optionIds.length || score
      ? [{ questionId, optionIds, other: null, value: score ? Number(score) : null, text: null }]
      : []
  })
}
