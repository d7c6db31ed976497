import type { DateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'
import type { Due } from '../figures/plan.ts'
import { dayText } from '../figures/words.ts'
import { scriptsMeant } from './choosing.ts'
import { daysMeant, allAhead, kindIn, sessionsMeant } from './which-session.ts'

/** The planned sessions that a talk is about, and what is asked of them without naming them */

/** 1 月最长一次在 1 月 24 日 周日: the day, where a sentence names one */
function sentenceOf(glance: Glance, said: string): Glance {
  const text = said.replaceAll(' ', '').replaceAll(/(?<=[日号])周[一二三四五六日]/g, '')
  const periods = periodsIn(text, glance.today, 'future')
  const wide = periods.some(({ of }) => of === 'day') ? periods.filter(({ of }) => of !== 'day') : []
  const question = wide.reduceRight((rest, { at, end }) => rest.slice(0, at) + rest.slice(end), text)
  return { ...glance, question, wishes: null }
}

function sessionsIn(sentence: Glance): readonly Due[] {
  const meant = sessionsMeant(sentence).filter(({ session }) => !session.isRace)
  if (meant.length) return meant
  // 周三有客户来，间歇没法弄
  const days = daysMeant(sentence)
  const kind = kindIn(sentence.question)
  return allAhead(sentence).filter(
    ({ day, session }) => days.includes(day) && !session.isRace && (!kind || kind.test(session.name)),
  )
}

/** The question, or what the answer says of a day where that was left open: 哪天最累 */
function sentenceTalkedOf(before: string, answer: string, glance: Glance): Glance {
  const asked = sentenceOf(glance, before)
  const isOpen = /哪[天堂次节个]|什么时候/.test(before) || !sessionsIn(asked).length
  const answered = answer
    .split('\n')
    .map((line) => sentenceOf(glance, line))
    .find((sentence) => daysMeant(sentence).length > 0)
  // 今天跑了 10 公里 明天还跑吗: of the day that he spoke of
  const [days, said] = [daysMeant(asked), answered ? daysMeant(answered) : []]
  const isNarrower = said.length === 1 && days.length === 2 && days.includes(said[0]!)
  return ((isOpen || isNarrower) && answered) || asked
}

export function sessionsTalkedOf(
  { before, answer, text }: { before: string; answer: string; text: string },
  glance: Glance,
): readonly Due[] {
  const dues = sessionsIn(sentenceTalkedOf(before, answer, glance))
  if (!/其[他它余]|别的|剩下/.test(text)) return dues
  // 那其他两天删了: all that was asked about but for the one that he named
  const named = dues.map(({ session }) => session.plan.id)
  return sessionsIn(sentenceOf(glance, before)).filter(({ session }) => !named.includes(session.plan.id))
}

export function daysTalkedOf(before: string, answer: string, glance: Glance): readonly DateKey[] {
  const sentence = sentenceTalkedOf(before, answer, glance)
  const days = sessionsIn(sentence).map(({ day }) => day)
  return days.length ? [...new Set(days)] : daysMeant(sentence)
}

/** 组间休息几分钟 */
export const REST = /(组间|每组|中间|组和组).{0,3}(休息|歇|间歇)/

const OF_RUN = /配速|心率|多快|歇多久|中间/
/** 心率呢, 跑完要多久: of the session that was talked of rather than in general */
function isOfSession(whole: string, text: string): boolean {
  if (REST.test(text)) return true
  const [together] = scriptsMeant(whole)
  const [alone] = scriptsMeant(text)
  if (alone?.of.tells?.startsWith('planned')) return true
  // 配速按多少跑, after 明天跑几公里, asks of no race.
  const isOfRun = OF_RUN.test(text) && !/赛|马|目标/.test(text)
  const least = isOfRun ? 0.3 : Math.max(0.5, alone?.likelihood ?? 0)
  return (
    together?.of.tells?.startsWith('planned') === true &&
    (together.of === alone?.of || together.likelihood > least)
  )
}

/** Of more days nobody asks with a word. */
const FEW = 3
/** 配速多少, after 周四的间歇: of that day's; null where it asks for something else */
export function askedOfSession(
  text: string,
  { before, days }: { before: string; days: readonly DateKey[] },
  { today }: Glance,
): string | null {
  const [day] = days
  if (!day || days.length > FEW || /哪天|什么时候|哪次/.test(text)) return null
  // 再往后呢 goes on from that kind.
  const [kind = '课'] = /间歇|长距离|长跑|坡跑|力量|恢复跑|节奏跑/.exec(before) ?? []
  const asked = REST.test(text) ? '中间歇多久' : text.replace(/^那?天的?课?/, '')
  const whole = `${dayText(day, today)}的${kind}${asked}`
  return isOfSession(whole, text) ? whole : null
}
