import { daysBetween, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { once, type Glance } from '../figures/glance.ts'
import { plansOn } from '../figures/plan.ts'
import { numberIn } from '../figures/words.ts'
import { likelihoodOf } from './choosing.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { withWeekdays } from './reading/week-wish.ts'
import { changeAsked, type Does, ofWish, wishBefore } from './reading/change.ts'
import { daysNamedIn, LEAVES_ALONE } from './which-days.ts'
import { daysMeant, EVERY_OTHER, kindNamed, namesSession, sessionsMeant } from './which-session.ts'
import { freeDayOf, kindFigures } from './other-day.ts'

/** 周三的挪到周四，周五的删了: several wishes in one message, each of which means a session of its own */

const CHANGES: readonly Does[] = ['free', 'move', 'swap', 'less', 'more', 'replace', 'add']
const MOVES: readonly Does[] = ['move', 'swap']
const PARTS = /[，,。\n]+|\s+(?!\d)|(?:然后|并且|顺便|另外|同时)(?=.{2})/

/** 改成 3 组 may be fewer or another session: what comes of it is the same. */
const SIZES: readonly (Does | undefined)[] = ['less', 'more', 'replace']
const SURE = 0.6
const isSurely = (text: string, does: Does) =>
  likelihoodOf(
    text,
    (script) => script.does === does || (SIZES.includes(does) && SIZES.includes(script.does)),
  ) > SURE

const idsOf = (glance: Glance) => sessionsMeant(glance).map(({ session }) => session.plan.id)

/** 周一周五各加一个慢跑 */
function eachDay({ question: said, ...own }: Glance): Glance[] {
  const glance = { ...own, question: withWeekdays(said) }
  const { question, today } = glance
  const days = periodsIn(question, today, 'future').filter(({ of, from }) => of === 'day' && from >= today)
  if (days.length < 2 || changeAsked(question) !== 'add' || !/各|都|和|[两三四]次/.test(question)) return []
  const rest = days.reduceRight((text, { at, end }) => text.slice(0, at) + text.slice(end), question)
  return days.map(({ from }) => ({ ...glance, question: `给我${from}加一节${rest}` }))
}

const WEEKS = 4
/** 以后每周三晚上加个核心: for as many weeks as anybody plans at once */
function eachWeek(glance: Glance): Glance[] {
  const { question, today } = glance
  if (!/每个?周|以后/.test(question) || changeAsked(question) !== 'add') return []
  const named = periodsIn(question, today, 'future').filter(({ of, from }) => of === 'day' && from > today)
  const days = named.length ? named.map(({ from }) => from) : [freeDayOf(glance) ?? shiftDateKey(today, 7)]
  const rest = withoutPeriods(question, today).replaceAll(/从|开始|每个?周?|以后|一次/g, '')
  return Array.from({ length: WEEKS }, (_, week) =>
    days.map((day) => ({ ...glance, question: `${shiftDateKey(day, 7 * week)}加一节${rest}` })),
  ).flat()
}

/** 下周加两次间歇: on days without a run, none beside another */
function severalTimes(glance: Glance): Glance[] {
  const { question, today } = glance
  const [, count] = /[加排来安练]\S{0,3}([两三23])[次节堂]/.exec(question) ?? []
  const periods = periodsIn(question, today, 'future')
  if (!count || changeAsked(question) !== 'add' || periods.some(({ of }) => of === 'day')) return []
  const days: DateKey[] = []
  for (const day of new Set([...daysMeant(glance), ...datesFrom(shiftDateKey(today, 1))]))
    if (
      day > today &&
      !plansOn(glance, day).some(({ isRun }) => isRun) &&
      (!days.length || daysBetween(days.at(-1)!, day) > 2)
    )
      days.push(day)
  // 跑三次，一次快的: the one in between
  const [special = '', kind] =
    /[，,\s]*(?:其中)?有?一[次堂](快的|间歇|强度|节奏跑?|长的|长跑)\S*$/.exec(question) ?? []
  const rest = withoutPeriods(question.replace(special, ''), today).replace(/[两三23]([次节堂])/, '一$1')
  const chosen = days.slice(0, numberIn(count))
  const place = /长/.test(kind ?? '') ? chosen.length - 1 : 1
  const named = kind && { 快的: '间歇', 强度: '间歇', 长的: '长跑' }[kind]
  return chosen.length < numberIn(count)
    ? []
    : chosen.map((day, which) => ({
        ...glance,
        question: kind && which === place ? `${day}加一节${named ?? kind}` : `${day}${rest}`,
      }))
}

/** 给我加上, after 周六跑 5 公里, is no other session. */
const PACE = /配速\S*|\d分(半|\d\d)?/g
const SAYS_WHAT = /跑|力量|核心|骑|游|间歇|瑜伽|拉伸|走|\d/

/** 跑量减半 means all runs of some days. */
const TOTAL = /跑量|总量|整体|全部/

/** The kind that it names doesn't stand where it says. */
const isMissed = (wish: Glance) =>
  namesSession(wish) && !idsOf(wish).length && Boolean(kindFigures(wish).missed)

/** 周二间歇改节奏, where Tuesday has none: of several wishes the one that finds nothing */
export const wishMissed = once((glance): Glance | undefined =>
  wishesIn(glance).length && !glance.wishes
    ? glance.question
        .split(PARTS)
        .filter(Boolean)
        .map((question) => ({ ...glance, question }))
        .find((wish) => {
          const does = changeAsked(wish.question)
          return does && does !== 'add' && CHANGES.includes(does) && isMissed(wish)
        })
    : undefined,
)

/** One alone is none of several. */
export const wishesIn = once((glance): Glance[] => {
  const known = glance.wishes ?? []
  if (known.length) return known.length > 1 ? known.map((wish) => ofWish(glance, wish)) : []
  const weekly = eachWeek(glance)
  if (weekly.length) return weekly
  const times = severalTimes(glance)
  if (times.length > 1) return times
  const parts = glance.question.split(PARTS).filter(Boolean)
  // 周三去北京，周五回来 is one stretch of days.
  if (/回来|到家|才回/.test(glance.question) || EVERY_OTHER.test(glance.question)) return []
  // 周三动手术，我要陪两天, too.
  const lasts = (part: string) => /([两三四五六七八九十]|\d+)天(?!后|前)/.test(part)
  if (parts.some((part) => lasts(part) && !periodsIn(part, glance.today, 'future').length)) return []
  // 加两次慢跑，周二和周五
  const saying = parts.filter((part) => withoutPeriods(withWeekdays(part), glance.today).length > 2)
  const days = saying.length === 1 ? eachDay(glance) : []
  if (days.length > 1) return days
  const wishes: Glance[] = []
  const taken = new Map<number, Does>()
  let hasMissed = false
  // 下下周出差，周一到周四 is one stretch, too.
  const telling = parts.filter((part) => withoutPeriods(part, glance.today).length > 1)
  for (const part of telling.length > 1 ? parts : []) {
    // 周四想跑节奏，加一个 6 公里 is one, too.
    const isSame = wishes.length > 0 && /^(帮我|给我)?加(一?[个节次堂])?\d+(公里|分钟)[吧的]*$/.test(part)
    if (!telling.includes(part) || isSame || LEAVES_ALONE.test(part)) continue
    const day = wishes.at(-1) && daysMeant(wishes.at(-1)!)[0]
    // 周二加个力量，再加个慢跑: on the same day
    const isSameDay =
      day &&
      SAYS_WHAT.test(part.replaceAll(PACE, '')) &&
      changeAsked(part) === 'add' &&
      !daysMeant({ ...glance, question: part }).length
    const wish = { ...glance, question: isSameDay ? `${day}${part}` : part }
    // What is refined after it leaves the wish what it is: 改成 6 公里慢跑；配速 6 分
    const wishing = wishBefore(part)
    const does = changeAsked(wishing)
    // 周二加个慢跑，再加个力量
    const isOneMore = does === 'add' && wishes.length > 0 && /^(再|还|也|外加)/.test(part)
    const isMeant = does && CHANGES.includes(does) && (isOneMore || isSurely(wishing, does))
    // 周六没事干 only leads up to what shall be added.
    const isOnlyReason = does === 'add' && !/[加排来添多]/.test(part) && !SAYS_WHAT.test(part)
    // 1 月 11 到 17 号要考试，跑量减半: what names no day is said of those that the other part names.
    const isOfOthersDays = does !== 'add' && !daysNamedIn(wish).length && !kindNamed(wish)
    if (
      isMeant &&
      isOfOthersDays &&
      wishes.length === 1 &&
      !namesSession({ ...wish, question: part.replace(TOTAL, '') })
    )
      return []
    if (!isMeant || isOnlyReason || !namesSession(wish)) continue
    const ids = does === 'add' ? [] : idsOf(wish)
    // 周三不跑，周四补 is one; what has been moved may become shorter, too.
    // 周五出差，坡跑挪到周四: what becomes of it counts, not why.
    const place = wishes.findIndex(
      (one) =>
        changeAsked(one.question) === 'free' && does !== 'free' && idsOf(one).some((id) => ids.includes(id)),
    )
    if (place >= 0) for (const id of idsOf(wishes.splice(place, 1)[0]!)) taken.delete(id)
    const isFree = (id: number) => !taken.has(id) || (MOVES.includes(taken.get(id)!) && !MOVES.includes(does))
    if (does !== 'add' && isMissed(wish)) hasMissed = true
    if (does !== 'add' && (!ids.length || !ids.every(isFree))) continue
    for (const id of ids) taken.set(id, does)
    wishes.push(wish)
  }
  return wishes.length > 1 || hasMissed ? wishes : []
})
