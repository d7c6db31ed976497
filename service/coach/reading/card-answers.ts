/*
 * Turns what somebody types into the entries that pressing the card's options would give. Each
 * question's own option labels are looked for in the text; only a card that asks for days of the
 * week also has days, times, minutes, slot and start read from it. Those readings add entries
 * under fixed ids, whether or not the card has such a question. Earlier answers help to read the
 * week and are merged in last, where a newer entry for the same question replaces the old one.
 */
import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import type { QuestionForm } from '../scripts.ts'
import { slotNamed } from '../wanted-session.ts'
import { entry, minutesAble, mostMinutes, weekTold } from './week-wish.ts'

/** Whoever types instead of pressing answers the coach's question card too. */

type Question = QuestionForm['questions'][number]

/** 半小时 in 半小时左右 */
const core = (label: string) => label.replaceAll(/左右|以上|不到|\s/g, '')

function optionsTold({ id, type, options = [] }: Question, text: string): string[] {
  if (options.length === 2 && id === 'read') {
    if (/^(不|先不|别)/.test(text)) return ['no']
    // No was tried first, so 不行 can't reach this. A yes must stay under 8 characters: a long
    // sentence that merely begins with 好 answers nothing.
    return /^(可以|行|好|嗯|看|同意|ok|没问题)/i.test(text) && text.length < 8 ? ['yes'] : []
  }
  const meant = options.filter(({ label }) => text.includes(core(label))).map((option) => option.id)
  // Where one option is allowed, the first in the card's order wins, not the first in the text.
  return type === 'MULTI' ? meant : meant.slice(0, 1)
}

/** The options of how long somebody can run without a break, by the least minutes of each */
const LEVELS = [
  [50, 'long'],
  [25, 'half'],
  [8, 'some'],
  [0, 'short'],
] as const

const isOfWeek = ({ options = [] }: Question) => options.some(({ id }) => id === 'mon')

/** 你定吧: as often as is best for whoever begins */
const LEAVES_IT =
  /^(都行|随便|你(来|帮我|替我|给我)*(定|排|安排|看着(办|排|来|安排)?)|(先|都)?跳过|不知道|无所谓|哪天都(行|可以))[了吧啊呗都行]*$/
const USUAL = '一周三次'

const NEXT_WEEK = /下个?(周|礼拜|星期)一?(再|才|起|开始)/

/** Empty where the words answer none of its questions; what was told before holds on. */
export function cardAnswers(
  { questions }: QuestionForm,
  typed: string,
  before: readonly FormAnswerEntry[] = [],
): FormAnswerEntry[] {
  // 二四六
  const isBare = /^[一二三四五六日\s、，,和]{2,}[吧啊]?$/.test(typed)
  const ofWeek = questions.find(isOfWeek)
  const isLeft = ofWeek && !before.length && LEAVES_IT.test(typed.trim())
  // Bare 二四六 becomes 周二周四周六 before the days are read.
  const said = isLeft ? USUAL : isBare ? typed.replaceAll(/[一二三四五六日]/g, '周$&') : typed
  const text = said.replaceAll(/\s/g, '')
  const minutes = ofWeek ? mostMinutes(text) : 0
  const toldBefore = (id: string) => before.find(({ questionId }) => questionId === id)?.optionIds ?? []
  const times = before.find(({ questionId }) => questionId === 'times')?.value
  const week =
    ofWeek &&
    weekTold(said, {
      days: toldBefore(ofWeek.id),
      busy: toldBefore('busy'),
      ...(typeof times === 'number' && { times }),
    })
  const able = ofWeek && !minutes ? minutesAble(text) : 0
  // The first least that is reached counts: 30 fails 50 and stops at 25, half. An able of 0 would
  // give short, so the check of able below has to stay.
  const level = LEVELS.find(([least]) => able >= least)?.[1]
  const told = questions.flatMap((question) => {
    if (question.id === 'now' && able) return [entry('now', { optionIds: [level!] })]
    const optionIds = minutes || isOfWeek(question) ? [] : optionsTold(question, text)
    return optionIds.length ? [entry(question.id, { optionIds })] : []
  })
  if (week)
    told.push(
      entry(ofWeek.id, { optionIds: [...week.days] }),
      entry('busy', { optionIds: [...week.busy] }),
      entry('times', { value: week.times ?? null }),
    )
  // 我只有晚上有空, but not 周一晚上有事
  const slot = ofWeek && !week?.busy.length ? slotNamed(text) : null
  if (slot) told.push(entry('slot', { optionIds: [slot] }))
  if (ofWeek && NEXT_WEEK.test(text)) told.push(entry('from', { optionIds: ['next-week'] }))
  if (minutes) told.push(entry('minutes', { value: minutes }))
  const isKept = ({ questionId }: FormAnswerEntry) => !told.some((one) => one.questionId === questionId)
  return told.length ? [...before.filter(isKept), ...told] : []
}
