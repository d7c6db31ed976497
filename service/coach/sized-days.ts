import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, weekdayIndex } from '../../src/lib/time.ts'
import { bodySituations } from '../figures/body.ts'
import { runsOfDays, type Glance } from '../figures/glance.ts'
import { isHard, ownAhead, type Due } from '../figures/plan.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { numberIn } from '../figures/words.ts'
import { easierDays } from '../plans/adaptive.ts'
import type { DayChange } from '../plans/day-changes.ts'
import { kilometresOf } from '../runs/activity.ts'
import { kmOf } from './draft-told.ts'
import { isLong } from './other-day.ts'
import { instead } from './planned-days.ts'
import { doesOf } from './reading/change.ts'
import { minutesNamed, paceWanted, resized, shareNamed, slowerBy, within } from './resized.ts'
import { easyRun } from './wanted-session.ts'
import { daysMeant, sessionsMeant } from './which-session.ts'

/** What becomes of the days of which a question wants more, less, or something gentler */

export const runsMeant = (glance: Glance) =>
  sessionsMeant(glance).filter(({ session }) => session.isRun && !session.isRace && session.plan.details)

const GROWS = /加|多[跑排来]|提|涨|太(轻松|简单|少)/

/** 周二和周四改成 5 公里, 每次少两公里: each of them by itself */
function saysOfEach({ question, today }: Glance): boolean {
  const periods = periodsIn(question, today, 'future')
  return (
    /每(次|天|个|堂|节)|都|各|以后/.test(question) ||
    (periods.length > 0 && periods.every(({ of }) => of === 'day'))
  )
}

const kmOfDues = (dues: readonly Due[]) => sumOf(dues.map(({ session }) => session.km))
const kmSinceMonday = (glance: Glance) =>
  sumOf(runsOfDays(glance, weekdayIndex(glance.today) + 1).map(({ activity }) => kilometresOf(activity)))

/** 下周减到 60 公里, 就跑 50 公里, 少跑 10 公里: kilometres for all of them; null where it says none */
export function totalWanted(runs: readonly Due[], glance: Glance): number | null {
  const isThisWeek = /[这本]个?周(就|只|总共|最多|控制|的?跑量|跑\d)/.test(glance.question)
  if (runs.length < (isThisWeek ? 1 : 2) || saysOfEach(glance)) return null
  const question = glance.question.replaceAll(/\s/g, '')
  const whole = kmOfDues(runs)
  const [, to] =
    /(?:[到成为]|(?<![少多])跑|[就只]|控制在|超过|[总一]共|[每一]个?周)(\d+)(?:公里|(?=[吗吧行就好可，。]|$))/.exec(
      question,
    ) ?? []
  const [, by] = /(?:[减少砍加多]|少跑|多跑)掉?(\d+)公里/.exec(question) ?? []
  // What was run since Monday counts, too.
  if (to && isThisWeek) return whole && Math.max(0, Number(to) - Math.round(kmSinceMonday(glance)))
  if (runs.length < 2) return null
  // 长距离别动: so does what stays as it is.
  const weeks = new Set(runs.map(({ day }) => mondayOf(day)))
  const staying = ownAhead(glance).filter(
    (due) => weeks.has(mondayOf(due.day)) && !due.session.isRace && !runs.includes(due),
  )
  const wanted = to
    ? Number(to) - (/周/.test(question) ? Math.round(kmOfDues(staying)) : 0)
    : by
      ? whole + (GROWS.test(question) ? Number(by) : -Number(by))
      : 0
  return wanted > 0 && whole ? wanted : null
}

/** Something of that week comes before them, and stays. */
const staysBefore = (glance: Glance, [first]: readonly Due[]): boolean =>
  ownAhead(glance).some(
    ({ day, session }) =>
      first !== undefined && session.isRun && day < first.day && mondayOf(day) === mondayOf(first.day),
  )

/** 每周 40 公里 is said of each week by itself. */
function totalsWanted(glance: Glance, runs: readonly Due[]): DayChange[] | null {
  const isEachWeek = /每个?周/.test(glance.question)
  const weeks = isEachWeek ? [...new Set(runs.map(({ day }) => mondayOf(day)))] : [null]
  const changes = weeks.map((monday) => {
    const ofWeek = monday ? runs.filter(({ day }) => mondayOf(day) === monday) : runs
    // The week in which the month begins isn't his to share out.
    const isBegun = staysBefore(glance, ofWeek)
    const total = isEachWeek && isBegun ? null : totalWanted(ofWeek, glance)
    const isEnough = total !== null && isEachWeek && total >= kmOfDues(ofWeek) && !GROWS.test(glance.question)
    return total === null ? null : isEnough ? [] : toTotal(glance, ofWeek, total)
  })
  return changes.some((days) => days) ? changes.flatMap((days) => days ?? []) : null
}

/** Each run gives its share, and the longest plain one what is left over. */
function toTotal(glance: Glance, runs: readonly Due[], total: number): DayChange[] {
  if (!total) return instead(glance, runs, () => [])
  const percent = Math.round((total / kmOfDues(runs) - 1) * 100)
  const share = percent > 0 ? `加${percent}%` : `减${-percent}%`
  // Nobody adds to the hard ones.
  const isFixed = ({ session }: Due) => percent > 0 && isHard(session)
  const made = new Map(
    runs.map((due) => {
      const details = due.session.plan.details!
      return [due, (isFixed(due) ? null : resized(details, share)) ?? details]
    }),
  )
  const longest = runs
    .filter(({ session }) => !isHard(session))
    .reduce<Due | null>((one, other) => (one && one.session.km >= other.session.km ? one : other), null)
  const rest = total - kmOf([...made.values()])
  const last = longest && made.get(longest)!
  const settled = last && resized(last, `改成${Math.round(kmOf([last]) + rest)}公里`)
  if (settled) made.set(longest!, settled)
  return instead(glance, runs, (due) => made.get(due)!)
}

/** With warming up there is no time left for anything fast. */
const LEAST_FOR_HARD = 45
const inTime = (glance: Glance, { session }: Due, minutes: number) =>
  isHard(session) && minutes <= LEAST_FOR_HARD
    ? easyRun(glance, minutes)
    : within(session.plan.details!, minutes)

export const IN_PARTS = /[两二三23]个(\d{1,2})(?![\d分组个次×xX*])|[拆分]成?[两二三23]([次趟段半个份]|回)/
/** 14 of 两个 14, else half of it */
const partOf =
  (km: string) =>
  ({ session }: Due) =>
    resized(session.plan.details!, Number(km) ? `改成${km}公里` : '减半')

/** Of one as much as is asked, of several a little of each */
export function sized(glance: Glance): DayChange[] {
  // 下周的长距离是多少，能减到 24 吗: what only asks isn't wanted.
  const parts = glance.question.split(/[\s，,。]+(?!\d)/)
  const wishing = parts.filter((part) => !/多少|什么/.test(part))
  const question = (wishing.length ? wishing : parts).join('').replaceAll(/\s/g, '')
  const runs = runsMeant(glance)
  const does = doesOf(glance)
  const wantsMore = does === 'more'
  const totals = totalsWanted(glance, runs)
  if (totals) return totals
  const [only] = runs
  // 28 改成两个 14: who is hurt runs one of them, and for all others the plan stays.
  const [halves, km = ''] = IN_PARTS.exec(question) ?? []
  if (halves) return bodySituations.injured(glance) ? instead(glance, runs, partOf(km)) : []
  const time = minutesNamed(question)
  if (only && runs.length === 1 && isHard(only.session) && time > 0 && time <= LEAST_FOR_HARD)
    return instead(glance, runs, () => easyRun(glance, time))
  // Who is hurt and says no amount runs half of what is long or hard.
  const isOpen =
    does === 'less' &&
    /短|少|减|轻|太|缩|砍|不想|怕|累|难|跑不/.test(question) &&
    !/\d|[一两二三四五六七八九十半几]|多少|什么|慢|配速|冲刺|加速/.test(
      question.replace(
        /\d+月\d+日|周[一二三四五六日]|一?点|(不想跑|跑不了|跑不完)\d+(公里)?|\d+(公里)?(?=太|有点)/g,
        '',
      ),
    )
  const isMuch = only && (isHard(only.session) || isLong(only.session))
  if (runs.length === 1 && isOpen && isMuch && bodySituations.injured(glance))
    return instead(glance, runs, ({ session }) => resized(session.plan.details!, '减半'))
  if (runs.length === 1)
    return instead(glance, runs, ({ session }) => resized(session.plan.details!, question, wantsMore))
  const minutes = minutesNamed(question)
  if (minutes) return instead(glance, runs, (due) => inTime(glance, due, minutes))
  const isMore = GROWS.test(question) || (wantsMore && !/减|少|短/.test(question))
  const share = shareNamed(question)
  const isEach = saysOfEach(glance) && /\d(?!号)|[一两三]公里/.test(withoutPeriods(question, glance.today))
  // 下周都减三成 is said of their sum: whole repeats alone would leave more.
  if (share !== null && share < 1 && !isEach && !paceWanted(question))
    return toTotal(glance, runs, Math.round(kmOfDues(runs) * share))
  const percent = share && Math.round(Math.abs(share - 1) * 100)
  const ofEach =
    isEach || paceWanted(question)
      ? question
      : percent
        ? `${share > 1 ? '加' : '减'}${percent}%`
        : isMore
          ? '长一点'
          : '短一点'
  // Nobody adds to the hard ones.
  const wanted = isMore ? runs.filter(({ session }) => !isHard(session)) : runs
  return instead(glance, wanted, ({ session }) => resized(session.plan.details!, ofEach))
}

const SECONDS = /慢\D{0,2}?(\d+|[一二三四五六七八九十]+)秒/
export const wantsSlower = (question: string) =>
  /(配速|节奏|速度)[^；]{0,8}(慢|低)/.test(question) || SECONDS.test(question)

/** 放慢 5": what is planned fast, by so many seconds a kilometre */
function slowed(glance: Glance): DayChange[] {
  const { question } = glance
  const seconds = numberIn((SECONDS.exec(question) ?? /慢\D{0,2}(\d+)/.exec(question))?.[1] ?? '5')
  const soon = shiftDateKey(glance.today, 7)
  const named = runsMeant(glance)
  const runs = named.length
    ? named
    : ownAhead(glance).filter(({ day, session }) => day <= soon && session.isRun && !session.isRace)
  const hard = runs.filter(({ session }) => isHard(session))
  return instead(glance, hard.length ? hard : runs, ({ session }) => slowerBy(session.plan.details!, seconds))
}

export function eased(glance: Glance): DayChange[] {
  const { world, userId, question } = glance
  const own = wantsSlower(question) && !paceWanted(question) ? slowed(glance) : sized(glance)
  if (own.length) return own
  // 周三的课降点难度 leaves the other days alone.
  const runs = runsMeant(glance)
  if (runs.length) return instead(glance, runs, ({ session }) => resized(session.plan.details!, '短一点'))
  // 比赛前一周轻一点, of which nothing is planned yet
  return daysMeant(glance).length ? [] : easierDays(world, userId)
}
