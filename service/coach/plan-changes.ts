import { sumOf } from '../../src/lib/checks.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { bodySituations } from '../figures/body.ts'
import { once, runsOfDays, type Glance } from '../figures/glance.ts'
import { ahead, aheadAsDrafted, inWords, isHard, ownAhead, type Due } from '../figures/plan.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { dayText, numberIn, secondsPerKm, spaced } from '../figures/words.ts'
import { easierDays } from '../plans/adaptive.ts'
import { openSessionsOn, type DayChange } from '../plans/day-changes.ts'
import { adjusted } from '../plans/single.ts'
import { kilometresOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { scriptFor } from './choosing.ts'
import { addedInWords, draftInWords, goneInWords, kmOf, nameOf, sessionIn } from './draft-told.ts'
import {
  changeAsked,
  doesOf,
  ofWish,
  THEN,
  type Does,
  type Hour,
  type Wish,
  wishOf,
} from './reading/change.ts'
import { minutesNamed, paceWanted, resized, shareNamed, slowerBy, within, withOwnNotes } from './resized.ts'
import { wishesIn, wishMissed } from './several-wishes.ts'
import { together } from './together.ts'
import { easyRun, hourNamed, oneMore, sessionOf, wantedInstead } from './wanted-session.ts'
import {
  asksGentle,
  freeDayOf,
  isLong,
  kindFigures,
  plannedMove,
  swappedDays,
  weeklyMove,
} from './other-day.ts'
import { daysToMove } from './which-days.ts'
import { daysMeant, namesSession, sessionsMeant } from './which-session.ts'

export { otherSport, thresholdOf } from './wanted-session.ts'

/** What becomes of the days that a question wants changed: as much as it asks for, and nothing else */

// ---- Days as they stand, and with something in a session's place ----

const openOn = ({ world, userId }: Glance, day: DateKey) => openSessionsOn(diaryOf(world, userId), day)
const detailsOn = (glance: Glance, day: DateKey): TrainSetDetails[] =>
  openOn(glance, day).flatMap(({ details }) => details ?? [])

const changed = (glance: Glance, date: DateKey, after: readonly TrainSetDetails[]): DayChange => ({
  date,
  before: detailsOn(glance, date),
  after,
})

/** The day's others stay as they are; null leaves that one as it is, too, and nothing takes it away. */
function instead(
  glance: Glance,
  dues: readonly Due[],
  detailsFor: (due: Due) => TrainSetDetails | null | [],
): DayChange[] {
  const wanted = new Map(dues.map((due) => [due.session.plan.id, detailsFor(due)]))
  const days = [...new Set(dues.filter(({ session }) => wanted.get(session.plan.id)).map(({ day }) => day))]
  return days.map((day) =>
    changed(
      glance,
      day,
      openOn(glance, day).flatMap(({ id, details }) => wanted.get(id) ?? details ?? []),
    ),
  )
}

// ---- By what is asked ----

/** All that the question means of the day goes along. */
function moved(glance: Glance): DayChange[] {
  const move = plannedMove(glance)
  if (!move?.to) return []
  const { day, to, session, trades, leftOut, hour } = move
  const going = new Set(
    [session, ...sessionsMeant(glance).map((due) => due.session)].map(({ plan }) => plan.id),
  )
  const isLeft = ({ id }: { id: number }) => id === leftOut?.session.plan.id
  const staying = openOn(glance, day).filter(({ id }) => !going.has(id))
  const there = openOn(glance, to).filter((set) => !isLeft(set))
  const leaving = trades ? there.filter(({ details }) => details?.activityType === 'RUN') : []
  const detailsIn = (sets: typeof there) => sets.flatMap(({ details }) => details ?? [])
  const arriving = detailsIn(openOn(glance, day).filter((set) => going.has(set.id) && !isLeft(set))).map(
    (details) =>
      hour && (hour.scheduledTime || details.slot !== hour.slot) ? { ...details, ...hour } : details,
  )
  const stays = there.filter((one) => !leaving.includes(one))
  return [
    changed(glance, day, detailsIn([...leaving, ...staying])),
    changed(glance, to, [...arriving, ...detailsIn(stays)]),
  ]
}

/** 下周的课都往后挪一天: each of them so many days on */
function shifted(glance: Glance): DayChange[] {
  const dues = sessionsMeant(glance)
  const days = daysToMove(glance)
  if (!days || new Set(dues.map(({ day }) => day)).size < 2) return []
  if (dues.some(({ day }) => shiftDateKey(day, days) < glance.today)) return []
  const going = new Map(dues.map(({ day, session }) => [session.plan.id, shiftDateKey(day, days)]))
  const dates = [...new Set(dues.flatMap(({ day }) => [day, shiftDateKey(day, days)]))]
  const all = dates.flatMap((date) => openOn(glance, date).map((set) => ({ set, date })))
  const on = (date: DateKey) => {
    const there = all.filter(({ set, date: own }) => (going.get(set.id) ?? own) === date)
    const come = new Set(
      there.flatMap(({ set }) => (going.has(set.id) ? (set.details?.activityType ?? []) : [])),
    )
    // Nobody runs twice on a day: what stood there gives way.
    return there
      .filter(({ set }) => going.has(set.id) || !come.has(set.details?.activityType ?? ''))
      .flatMap(({ set }) => set.details ?? [])
  }
  return dates.map((date) => changed(glance, date, on(date)))
}

/** 以后长距离都放周六: each of that kind within its own week, changing places with what stands there */
function movedWeekly(glance: Glance): DayChange[] {
  const weekly = weeklyMove(glance)
  if (!weekly) return []
  return weekly.dues.flatMap(({ day, to }) => [
    changed(glance, day, detailsOn(glance, to)),
    changed(glance, to, detailsOn(glance, day)),
  ])
}

const runsMeant = (glance: Glance) =>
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
function totalWanted(runs: readonly Due[], glance: Glance): number | null {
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

const IN_PARTS = /[两二三23]个(\d{1,2})(?![\d分组个次×xX*])|[拆分]成?[两二三23]([次趟段半个份]|回)/
/** 14 of 两个 14, else half of it */
const partOf =
  (km: string) =>
  ({ session }: Due) =>
    resized(session.plan.details!, Number(km) ? `改成${km}公里` : '减半')

/** Of one as much as is asked, of several a little of each */
function sized(glance: Glance): DayChange[] {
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

/** 周一早上起不来，挪到晚上: the plan parts a day into two, and knows an hour where one is said. */
function atOtherHour(glance: Glance): DayChange[] {
  return instead(glance, runsMeant(glance), ({ session }) => {
    const { details } = session.plan
    const hour = wishOf(glance)?.hour ?? hourNamed(glance.question, details?.slot)
    const isSo =
      details?.slot === hour?.slot && (!hour?.scheduledTime || details?.scheduledTime === hour.scheduledTime)
    return details && hour && !isSo ? { ...details, ...hour } : null
  })
}

const SECONDS = /慢\D{0,2}?(\d+|[一二三四五六七八九十]+)秒/
const wantsSlower = (question: string) =>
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

function eased(glance: Glance): DayChange[] {
  const { world, userId, question } = glance
  const own = wantsSlower(question) && !paceWanted(question) ? slowed(glance) : sized(glance)
  if (own.length) return own
  // 周三的课降点难度 leaves the other days alone.
  const runs = runsMeant(glance)
  if (runs.length) return instead(glance, runs, ({ session }) => resized(session.plan.details!, '短一点'))
  // 比赛前一周轻一点, of which nothing is planned yet
  return daysMeant(glance).length ? [] : easierDays(world, userId)
}

const atHour = (details: TrainSetDetails, hour: Hour | undefined) =>
  hour ? { ...details, ...hour } : details

/** 改成 8 公里, and then 配速慢点: each is said of what came of the one before. */
const refined = (details: TrainSetDetails, then: readonly string[]) =>
  then.reduce((before, wish) => resized(before, wish, changeAsked(wish) === 'more') ?? before, details)

/** The session that the question wants besides; nothing fast for who is hurt */
export const sessionWanted = once((glance) => {
  const [first = '', ...then] = glance.question.split(THEN)
  const own = { ...glance, question: first }
  const wish = wishOf(glance)
  const isTooMuch = bodySituations.injured(glance) && !asksGentle(own)
  const { date, details } = oneMore(own, freeDayOf(own), isTooMuch)
  const made = refined(isTooMuch ? details : paced(details, first), then)
  return { date: wish?.to ?? date, details: atHour(made, wish?.hour) }
})

function added(glance: Glance): DayChange[] {
  const { date, details } = sessionWanted(glance)
  return [changed(glance, date, [...detailsOn(glance, date), details])]
}

function changesOfOne(glance: Glance): DayChange[] {
  const { world, userId, question } = glance
  const { id } = scriptFor(question)
  if (id === 'recovery-week' || /恢复周|减量周/.test(question)) return easierDays(world, userId, true)
  const isTooMuch = bodySituations.injured(glance) && id === 'session-details'
  if (isTooMuch) {
    const move = plannedMove(glance)
    return move ? instead(glance, [move], () => sessionOf(glance, 'recovery')) : []
  }
  const does = doesOf(glance)
  if (does === 'ease') return eased(glance)
  if (does === 'free' || does === 'only') return instead(glance, sessionsMeant(glance), () => [])
  if (does === 'time' && !plannedMove(glance)?.isAsWanted) return atOtherHour(glance)
  // Where another matter is as likely, nothing moves by the way.
  if (does === null || does === 'less' || does === 'more' || does === 'replace') {
    const dues = sessionsMeant(glance)
    const all = dues.filter(({ session }) => session.isRun)
    // 下周只想慢跑 leaves what is easy as it is.
    const fast = /慢慢?跑|轻松/.test(question) ? all.filter(({ session }) => isHard(session)) : []
    const runs = fast.length ? fast : all
    const isOfAll = does !== 'replace' && totalWanted(all, glance) !== null
    // Beside a run, strength stays.
    const replaced = isOfAll
      ? []
      : instead(glance, runs.length ? runs : dues, (due) => wantedInstead(glance, due))
    const isOpen = does === 'replace' && !/\d|[一两三]组|一半/.test(question)
    return replaced.length || isOpen ? replaced : sized(glance)
  }
  if (weeklyMove(glance)) return movedWeekly(glance)
  const swapped = swappedDays(glance)
  if (swapped) {
    const [one, other] = swapped
    return [changed(glance, one, detailsOn(glance, other)), changed(glance, other, detailsOn(glance, one))]
  }
  if (does === 'swap') return []
  const all = shifted(glance)
  return all.length ? all : moved(glance)
}

const PACE_ROOM = 10
/** Whatever came of it is as fast as it was wished. */
function paced(details: TrainSetDetails, question: string): TrainSetDetails {
  const pace = details.activityType === 'RUN' ? paceWanted(question) : null
  const paceRange = pace && `${formatClock(pace)}-${formatClock(pace)}`
  return paceRange && details.paceRange !== paceRange
    ? withOwnNotes(adjusted(details, { paceRange }), details)
    : details
}

/** Faster than what is planned there */
function wantsFaster(glance: Glance): boolean {
  if (/(?<!别|不|太)(跑|提)?快一?[点些]|提速|[提快]\D{0,2}[\d一二三四五六七八九十]+秒/.test(glance.question))
    return true
  const pace = paceWanted(glance.question)
  const [first] = runsMeant(glance)
  return pace !== null && pace < secondsPerKm(first?.session.plan.details?.paceRange ?? '') - PACE_ROOM
}

const SIZES: readonly (Does | null)[] = ['less', 'more', 'ease']
/** 长跑改到后天，再短点: what names no session of its own is said of the one that moves. */
function inTurn(all: Glance): string[] {
  const { question, ...rest } = all
  const glance = { ...rest, wishes: null }
  const parts = question.split(/[\s，,。]+(?!\d+\s*[×xX*])/)
  const isThen = (part: string) =>
    (SIZES.includes(changeAsked(part)) || /^\d+(公里|组|分钟)(就?[够行好]|吧|以内)?了?$/.test(part)) &&
    !namesSession({ ...glance, question: part })
  const then = doesOf(all) === 'move' ? parts.filter(isThen) : []
  // 长距离减到 20，再挪到周一: what becomes of it names it.
  const others = parts.filter((part) => !SIZES.includes(changeAsked(part)))
  const isNamedThere = !others.some((part) =>
    namesSession({ ...glance, question: part.replace(/[到成在].*/, '') }),
  )
  if (doesOf(all) === 'move' && !then.length && others.length && others.length < parts.length && isNamedThere)
    return [question, ...parts.filter((part) => !others.includes(part))]
  const first = parts.filter((part) => !then.includes(part))
  return then.length && first.length ? [first.join(' '), ...then] : [question]
}

/** 换个轻松点的, and then 再短一点: each is said of what came of the one before. */
function changesFor(glance: Glance): DayChange[] {
  if (doesOf(glance) === 'add') return added(glance)
  const hour = wishOf(glance)?.hour
  const [all = '', ...later] = glance.question.split(THEN)
  const [first = '', ...sized] = inTurn({ ...glance, question: all })
  const then = [...sized, ...later]
  const days = changesOfOne({ ...glance, question: first })
  const staying = new Set(days.flatMap(({ before }) => before))
  // What only moved is meant, too.
  if (then.length || hour)
    for (const { session } of sessionsMeant(glance)) staying.delete(session.plan.details!)
  const asWished = (made: TrainSetDetails) => atHour(refined(paced(made, first), then), hour)
  return days.map((day) => ({
    ...day,
    after: day.after.map((one) => (staying.has(one) ? one : asWished(one))),
  }))
}

// ---- Several wishes at once ----

const growthOf = (days: readonly DayChange[]) =>
  kmOf(days.flatMap(({ after }) => after)) - kmOf(days.flatMap(({ before }) => before))

/** Nobody who is hurt gets more to do, not by the way either. */
const isWise = (wish: Glance, days: readonly DayChange[]) =>
  !bodySituations.injured(wish) || doesOf(wish) !== 'more' || growthOf(days) <= 0

const togetherWise = (wishes: readonly Glance[]) =>
  together(
    wishes.flatMap((wish) => {
      const days = changesFor(wish)
      return isWise(wish, days) ? [days] : []
    }),
  )

const isSame = ({ before, after }: DayChange) =>
  before.length === after.length && before.every((one) => after.includes(one))

/** Null where nothing would change */
export const planChanges = once((glance): { reason: string; days: DayChange[] } | null => {
  const wishes = wishesIn(glance)
  const days = (wishes.length ? togetherWise(wishes) : changesFor(glance))
    .filter((day) => !isSame(day))
    .sort((a, b) => a.date.localeCompare(b.date))
  return days.length ? { reason: '', days } : null
})

/** What comes of all that is wanted by now */
export const changesWished = (glance: Glance, wishes: readonly Wish[]): readonly DayChange[] =>
  planChanges(wishes.length === 1 ? ofWish(glance, wishes[0]!) : { ...glance, wishes })?.days ?? []

// ---- In words ----

const growth = (glance: Glance) => growthOf(planChanges(glance)?.days ?? [])
/** Less than this comes of rounding. */
const FELT_KM = 0.1

/** What will wear out the legs on two days running, and didn't before */
export function clashOf(glance: Glance, days: readonly DayChange[]): readonly Due[] | undefined {
  const pairsIn = (dues: readonly Due[]) => {
    const wearing = dues.filter(({ session }) => isHard(session) || isLong(session))
    return wearing.flatMap((one) => {
      const next = wearing.find(({ day }) => day === shiftDateKey(one.day, 1))
      return next ? { key: one.day, pair: [one, next] } : []
    })
  }
  const known = new Set(pairsIn(ahead(glance)).map(({ key }) => key))
  const drafted = { sessions: [], changes: { reason: '', days } }
  return pairsIn(aheadAsDrafted({ ...glance, drafted })).find(({ key }) => !known.has(key))?.pair
}

/** 周三的 4 × 2500 米和周四的上坡 7 × 300 米 */
export function clashInWords(glance: Glance, days: readonly DayChange[]): string | undefined {
  const pair = clashOf(glance, days)
  return (
    pair &&
    spaced(pair.map(({ day, session }) => `${dayText(day, glance.today)}的${inWords(session)}`).join('和'))
  )
}

/** 周四换成间歇, where an easy run stands */
const hardens = (glance: Glance): boolean =>
  (planChanges(glance)?.days ?? []).some(({ date, before, after }) => {
    const isHardIn = (details: TrainSetDetails) => {
      const session = sessionIn({ day: date, details })
      return isHard(session) || isLong(session)
    }
    return after.some((one) => !before.includes(one) && isHardIn(one)) && !before.some(isHardIn)
  })

/** Of one run that only becomes shorter: more than half of it is left. */
function leavesMost(glance: Glance): boolean {
  const days = planChanges(glance)?.days ?? []
  const [before, after] = [days.flatMap((day) => day.before), days.flatMap((day) => day.after)].map(kmOf) as [
    number,
    number,
  ]
  return days.length === 1 && after > before * HALF
}
/** Rounded up, a half is still one. */
const HALF = 0.55

const LONG_KM = 16

const ASKS_LEAVE = /([行成好]不[行成好]?|[行可成]以?[吗么]|[吗么呢])[？?]*$/
/** 那周四补上行不, 周六跑可以吗 ask whether that is wise; 能挪到周六吗 has decided. */
export const asksToMakeUp = ({ question }: Pick<Glance, 'question'>): boolean =>
  !/[挪换改移调]|[跑练]不了.{0,3}$/.test(question) &&
  /[补跑练]/.test(question) &&
  (ASKS_LEAVE.test(question) || /(要不要|用不用|该不该|需不需要).{0,6}补/.test(question))

export const planChangeSituations = {
  asksToMakeUp,
  hardens,
  leavesMost,
  /** One session more that is a long run, whatever it is called */
  addsLong: (glance: Glance) => kmOf([sessionWanted(glance).details]) >= LONG_KM,
  /** 28 改成两个 14 */
  inParts: ({ question }: Glance) => IN_PARTS.test(question.replaceAll(/\s/g, '')),
  /** 周四换成慢跑, where nothing harder stands */
  easyAlready: (glance: Glance) =>
    !planChanges(glance) &&
    sessionsMeant(glance).some(({ session }) => session.isRun) &&
    /慢慢?跑|轻松|恢复|有氧|简单|容易/.test(glance.question),
  wantsPace: ({ question }: Glance) => wantsSlower(question) || paceWanted(question) !== null,
  /** 明天长距离按四分半跑 */
  wantsFaster,
  /** 还是四组, where there are four */
  staysSame: (glance: Glance) =>
    !planChanges(glance) &&
    sessionsMeant(glance).length === 1 &&
    /(改成|还是|就)\D{0,2}(\d|[一两二三四五六七八])/.test(glance.question),
  /** It becomes more, whatever it was asked for as: 4 组改 5 组 */
  grows: (glance: Glance) => growth(glance) > FELT_KM,
  shrinks: (glance: Glance) => planChanges(glance) !== null && growth(glance) <= FELT_KM,
}

/** Of several wishes the one that nothing comes of, and why */
function missedOf(glance: Glance): string | null {
  const missed = wishMissed(glance)
  if (missed) return kindFigures(missed).missed ?? null
  const unwise = wishesIn(glance).find((wish) => !isWise(wish, changesFor(wish)))
  const [due] = unwise ? sessionsMeant(unwise) : []
  return due ? `${dayText(due.day, glance.today)}先不加量，伤还没好` : null
}

/** What the day of one session more holds already */
function runThere(glance: Glance): string | undefined {
  const { date, details } = sessionWanted(glance)
  const run = detailsOn(glance, date).find(({ activityType }) => activityType === 'RUN')
  return run && details.activityType === 'RUN' ? nameOf({ day: date, details: run }) : undefined
}

/** 恢复跑 in the evening, where strength stands already */
function besideInWords(days: readonly DayChange[]): string | undefined {
  const [made] = days.flatMap(({ date, before, after }) =>
    after.flatMap((details) => (before.includes(details) ? [] : { date, details, after })),
  )
  const other = made?.after.find((one) => one !== made.details && one.slot === made.details.slot)
  return other && nameOf({ day: made!.date, details: other })
}

/** The plan knows two halves of a day, the runner an evening. */
const hourAsSaid = (told: string, question: string): string =>
  /[今明]?晚上?|下班|夜里/.test(question) && !/下午|中午/.test(question)
    ? told.replaceAll('放到下午', '放到晚上')
    : told

/** Each draft in words, read from what its card hands over: `told` of changed days, `gone` of a removal, `added` */
export function changeFigures(glance: Glance) {
  const { today } = glance
  const changes = planChanges(glance)
  const { date, details } = sessionWanted(glance)
  const gone = sessionsMeant(glance).map(({ day, session }) => ({ day, details: session.plan.details! }))
  const late = weeklyMove(glance)?.late
  return {
    told: changes && hourAsSaid(draftInWords(changes.days, today), glance.question),
    gone: goneInWords(gone, today),
    added: addedInWords([{ day: date, details }], today),
    taken: runThere(glance),
    clash: changes && clashInWords(glance, changes.days),
    missed: changes && missedOf(glance),
    beside: changes && besideInWords(changes.days),
    late: late && `${dayText(late.day, today)}的${inWords(late.session)}`,
  }
}
