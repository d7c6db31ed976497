/*
 * Takes up the coach's previous answer and adds kilometres to the week's total in it, or judges
 * such a sum when the next question asks whether it is too much. The first line of that answer is
 * the only memory between the two turns, so the words built at the end must keep matching TOLD and
 * the pattern for 一共 that read them back.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { periodsIn } from '../figures/periods.ts'
import { plansOn } from '../figures/plan.ts'
import { usualFigures } from '../figures/weeks.ts'
import { shortNumber, spaced } from '../figures/words.ts'
import type { Read, Talk } from './going-on.ts'

/** 加上明天 16 公里呢, after the kilometres of a week: a sum, and no session more; then 会不会涨太猛 */

const ADDS =
  /^(?:那|再|要是|如果|[\s，])*(?:加上|算上|加)(?!一?[节堂个次])(我?(?:今天|明天|后天|周.)?的?[那这]?.{0,4}?)(?:(\d+(?:\.\d+)?)公里)?的?(?:呢|的话|是多少|一共多少|有多少|多少)?[吗啊？?]*$/
const ASKS_TOO_MUCH = /太(猛|多|快|累|狠)|涨.{0,2}(猛|快|多)|(行|可以|没事)[吗不]/
const FAR_MORE = 1.25
const TOLD = '加上这'

/**
 * With 40 usual kilometres the limit is 50: a week of exactly 50 is still 不猛. No usual figure
 * means no verdict.
 */
function judged(talk: Talk, whole: number): string | null {
  const usual = Number(usualFigures(talk.glance).weekKm)
  if (!usual) return null
  const figures = `一共 ${shortNumber(whole)} 公里，你平时一周 ${shortNumber(usual)} 公里`
  return whole > usual * FAR_MORE ? `有点猛，${figures}。` : `不猛，${figures}。`
}

/** Null where it is about something else */
export function weekWithMore(talk: Talk): Read | null {
  const { glance, text, answer, script } = talk
  const saying = (say: string): Read => ({
    question: text,
    side: { script, answers: [{ say: [spaced(say)] }] },
  })
  const [first = ''] = answer.split('\n')
  const [, then, before] = /，(上周|上个月|去年)\s*(\d+(?:\.\d+)?) 公里/.exec(first) ?? []
  if (first.startsWith(TOLD) && ASKS_TOO_MUCH.test(text)) {
    const verdict = judged(talk, Number(/一共 ([\d.]+)/.exec(first)?.[1]))
    return verdict ? saying(verdict) : null
  }
  const [, of = '', told] = ADDS.exec(text) ?? []
  const [, so] = /(?:：|跑了|有)\s*(\d+(?:\.\d+)?) 公里/.exec(first) ?? []
  const [day] = periodsIn(of, glance.today, 'future')
  // Kilometres in the question win over the plan of the day; a sum of 0 counts as nothing to add.
  const km = told ? Number(told) : day ? sumOf(plansOn(glance, day.from).map((one) => one.km)) : 0
  if (!so || !km) return null
  const whole = Number(so) + km
  // After 跑了 30 公里，上周 40 公里, 16 more make 46, so 6 over last week. Without an earlier week this is
  // NaN and stays unused.
  const more = whole - Number(before)
  const against = before ? `，比${then}${more < 0 ? '少' : '多'} ${shortNumber(Math.abs(more))} 公里` : ''
  return saying(`${TOLD} ${shortNumber(km)} 公里，一共 ${shortNumber(whole)} 公里${against}。`)
}
