import { type DateKey, mondayOf, shiftDateKey } from '../../../../src/lib/time.ts'
import { type Glance, once } from '../../../figures/glance.ts'
import { type Period, periodsIn, withoutPeriods } from '../../../figures/periods.ts'
import { type Due, wholeAhead } from '../../../figures/plan.ts'
import { nextRace, raceFigures } from '../../../figures/races.ts'
import { numberIn } from '../../../figures/words.ts'
import { untilThen } from '../../which-days.ts'
import { type Kind, kindIn } from './kinds.ts'

/** Of which days a question speaks, by itself or after his last answer */

/** After the one that was talked of */
export const FURTHER = /再(下(?!周)|后|往后|往下|接下来)|下下一?[次个堂节回]|(后面|之后)那?一?[个次堂]/
/** 周日跑完下一次是啥, 周三以后哪天再跑间歇 */
export const AFTER_NAMED = /完了?.{0,4}下一?[次堂个节](?!周)|[之以]后.{0,8}再[跑练]/
export const LAST = /最后(一|那)?[次个堂节回]/

/** What asks for one or all of those that were just counted */
export const OF_SAID = [
  FURTHER,
  LAST,
  /(第[一二三四五\d]|头一?)[次个堂节回]/,
  /分别|具体|都是?在?(哪|周几|几号)/,
  /哪[个次堂]?最|最[长远难累]/,
]

const firstSaid = ({ said }: Glance) => (said ?? '').split(/[。\n]/)[0]!
/** 下周有 2 次强度课 of 下周有 2 次强度课：周三的 4 × 2500 米、周五的上坡 7 × 300 米 */
export const headSaid = (glance: Glance) => firstSaid(glance).split('：')[0]!
export const kindSaid = (glance: Glance) => kindIn(headSaid(glance))

/** What his last answer named of the days to come: 那天 is one of them, 再下一个 comes after them. */
const toldBefore = once((glance) => ({
  days: periodsSaid(firstSaid(glance), glance.today),
  spans: periodsSaid(headSaid(glance), glance.today).filter(({ of }) => of !== 'day'),
}))
function periodsSaid(said: string, today: DateKey): Period[] {
  const text = said.replaceAll(/(?<=\d) (?=\p{Script=Han})|(?<=\p{Script=Han}) (?=\d)/gu, '')
  return periodsIn(text, today, 'future')
    .map((period) => untilThen(period, text, today))
    .filter(({ to }) => to >= today)
}
export const dayToldBefore = (glance: Glance) =>
  toldBefore(glance)
    .days.filter(({ of }) => of === 'day')
    .at(-1)

/** The day of the session that he named last, which needn't stand in his first sentence: 今天休息。下一堂是明天的长距离 */
export const sessionDayBefore = once((glance): Period | undefined => {
  const hasSession = (period: Period) =>
    period.of === 'day' && wholeAhead(glance).some((due) => isWithin(due, period))
  return (
    toldBefore(glance).days.filter(hasSession).at(-1) ??
    periodsSaid(glance.said ?? '', glance.today).find(hasSession)
  )
})

/** 哪天, after 下个月最长一次 31 公里，在 1 月 24 日 */
export const asksWhichDay = (glance: Glance): boolean =>
  /(^|\s)(那|是|在)*(哪天|哪一天|几号|周几|啥时候|什么时候)[啊呢嘛？?]*$/.test(glance.question.trim()) &&
  dayToldBefore(glance) !== undefined

const DAYS_AFTER = 60

/** 元旦假期 is longer than the day itself, and so is 春节那周. */
function withDaysAround(period: Period & { end: number }, question: string, today: DateKey): Period {
  // 离春节还有几个长距离
  if (new RegExp(`离${period.name}`).test(question) && period.from > today)
    return { from: today, to: shiftDateKey(period.from, -1), name: `${period.name}前`, of: 'days' }
  if (period.name === '元旦' && /假期|放假|[三3]天/.test(question))
    return { from: period.from, to: shiftDateKey(period.from, 2), name: '元旦假期', of: 'days' }
  if (/^(的|之|以)?前面?那?[几两三]天/.test(question.slice(period.end))) {
    const [from, to] = [shiftDateKey(period.to, -7), shiftDateKey(period.to, -1)]
    return { from, to, name: `${period.name.replace(/前$/, '')}前几天`, of: 'days' }
  }
  // 从明天起一周
  if (period.of === 'day' && /^(起|开始)的?[一1]个?周/.test(question.slice(period.end)))
    return { from: period.from, to: shiftDateKey(period.from, 6), name: `${period.name}起一周`, of: 'days' }
  const [, place] = /^的?第([二三四2-4])个?周/.exec(question.slice(period.end)) ?? []
  if (period.of === 'month' && place) {
    const from = mondayOf(shiftDateKey(period.from, 7 * (numberIn(place) - 1)))
    return { from, to: shiftDateKey(from, 6), name: `${period.name}第${place}周`, of: 'week' }
  }
  // 2 月 7 号之后还有课吗
  if (/^(之|以)?后(?!天|面)/.test(question.slice(period.end)) && /还有|有.*[吗么没不]|最/.test(question))
    return {
      from: shiftDateKey(period.to, 1),
      to: shiftDateKey(period.to, DAYS_AFTER),
      name: `${period.name}以后`,
      of: 'days',
    }
  if (period.of === 'week' || !/^的?那一?个?周(?![一二三四五六日天])/.test(question.slice(period.end)))
    return period
  const from = mondayOf(period.from)
  return { from, to: shiftDateKey(from, 6), name: `${period.name}那周`, of: 'week' }
}

export interface Meant {
  /** What the question names of the days to come */
  periods: Period[]
  kind: Kind | undefined
  rest: string
}

/** 到 1 月 10 号的课 */
const fromToday = (period: Period, today: DateKey): Period =>
  period.from > today ? { from: today, to: period.to, name: `到${period.name}`, of: 'days' } : period

const isTill = (question: string, { at }: { at: number }) => question[at - 1] === '到'

export function read(glance: Glance): Meant {
  const { question: asked, today } = glance
  const then = dayToldBefore(glance)
  const isOfDayBefore = then !== undefined && /那[天次堂节](?!的?[下后])|当天/.test(asked)
  // 课表上周四 isn't last Thursday.
  const question = asked
    .replaceAll(/(课表|计划)上(?=周)/g, '$1')
    .replaceAll(/过年(回家|回老家|放假)(之|以)?前/g, '过年前')
    .replaceAll(/年底(之|以)?前/g, '元旦前')
    // 初五有课吗 is of the new year, 上初三 isn't.
    .replaceAll(
      /(?<![上大年正月节夕\p{L}])初([一二三四五六七])(?=有|那|能|跑|练|的|课|到|别|$)/gu,
      '大年初$1',
    )
    .replaceAll(/(?<![今去明前后当过\d一两三几半])年前/g, '过年前')
  const rest = withoutPeriods(question, today)
  const named = periodsIn(question, today, 'future').filter(
    ({ to, name }) => to >= today && !name.startsWith('最近'),
  )
  return {
    periods: isOfDayBefore
      ? [then]
      : named.flatMap((period, place) => {
          // 初一到初三 begins on the first of them, 到三号 today.
          const [before, after] = [named[place - 1], named[place + 1]]
          if (after && isTill(question, after) && after.at === period.end + 1) return []
          if (!isTill(question, period))
            return withDaysAround({ ...untilThen(period, question, today), end: period.end }, question, today)
          return before && before.end === period.at - 1
            ? {
                from: before.from,
                to: period.to,
                name: `${before.name}到${period.name}`,
                of: 'days' as const,
              }
            : fromToday(period, today)
        }),
    // 昨天的间歇没跑完，明天长跑怎么办
    kind: kindIn(question.slice(named[0]?.end ?? 0)) ?? kindIn(rest),
    rest,
  }
}

export const isWithin = ({ day }: Pick<Due, 'day'>, { from, to }: Pick<Period, 'from' | 'to'>) =>
  day >= from && day <= to

export const thisWeek = ({ today }: Glance): Period => ({
  from: today,
  to: shiftDateKey(mondayOf(today), 6),
  name: '这周',
  of: 'week',
})
export const nextDays = ({ today }: Glance): Period => ({
  from: today,
  to: shiftDateKey(today, 6),
  name: '接下来一周',
  of: 'days',
})

/** What lies before or after the next race, or around it */
export function spanOfRace(glance: Glance): Period | undefined {
  const { question, today } = glance
  const race = nextRace(glance)
  if (!race) return undefined
  const until = (days: number, name: string, from = today): Period => ({
    from,
    to: shiftDateKey(race.date, -days),
    name,
    of: 'days',
  })
  const figures = raceFigures(glance)
  if (/减量(期|周)?(之|以)?前|到减量/.test(question))
    return until(('taperDays' in figures ? Number(figures.taperDays) : 0) + 1, '减量前')
  if (/赛前(最后)?(一|那)?个?周|赛前[七7]天/.test(question))
    return until(1, '赛前一周', shiftDateKey(race.date, -7))
  if (/(赛|马拉松|[全半春]马)(之|以)?前|(到|离)(比赛|开跑|开赛)/.test(question)) return until(1, '赛前')
  if (/(比赛|赛)(那|当)?一?周/.test(question)) {
    const from = mondayOf(race.date)
    return { from, to: shiftDateKey(from, 6), name: '比赛那周', of: 'week' }
  }
  if (
    /赛后|[跑比]完(比赛|赛|半马|全马|马拉松)|(比赛|半马|全马|马拉松)[跑比]?完?(了|之|以)?(以|之)?后/.test(
      question,
    )
  ) {
    const from = shiftDateKey(race.date, 1)
    return { from, to: shiftDateKey(from, DAYS_AFTER), name: '比赛后', of: 'days' }
  }
  return undefined
}

/** Of which stretch it asks, where that is more than a day: by a race, by its name, or as the last answer had it */
export function spanMeant(glance: Glance): Period | undefined {
  const isLonger = ({ of }: Period) => of !== 'day'
  const named = spanOfRace(glance) ?? read(glance).periods.find(isLonger)
  // 那下周一呢, after what this week has, is of that day.
  const isOfOwn =
    read(glance).periods.length > 0 || /课表|计划|以后|往后|后面|一共还|总共还/.test(glance.question)
  if (named || isOfOwn) return named
  return toldBefore(glance).spans[0]
}

/** 一周跑几天: as in the next whole one */
export const eachWeek = once(({ question, today }: Glance): Period | undefined => {
  if (!/(?<![上下这本第])[一每]个?周(?![一二三四五六日天])/.test(question)) return undefined
  const from = shiftDateKey(mondayOf(today), 7)
  return { from, to: shiftDateKey(from, 6), name: '一周', of: 'week' }
})
