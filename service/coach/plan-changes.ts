import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { bodySituations } from '../figures/body.ts'
import { once, type Glance } from '../figures/glance.ts'
import { isHard } from '../figures/plan.ts'
import { easierDays } from '../plans/adaptive.ts'
import type { DayChange } from '../plans/day-changes.ts'
import { adjusted } from '../plans/single.ts'
import { scriptFor } from './choosing.ts'
import { kmOf } from './draft-told.ts'
import { asksGentle, freeDayOf, plannedMove, swappedDays, weeklyMove } from './other-day.ts'
import { changed, detailsOn, instead, openOn } from './planned-days.ts'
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
import { paceWanted, resized, withOwnNotes } from './resized.ts'
import { wishesIn } from './several-wishes.ts'
import { eased, runsMeant, sized, totalWanted } from './sized-days.ts'
import { together } from './together.ts'
import { hourNamed, oneMore, sessionOf, wantedInstead } from './wanted-session.ts'
import { daysToMove } from './which-days.ts'
import { namesSession, sessionsMeant } from './which-session.ts'

/** What becomes of the days that a question wants changed: as much as it asks for, and nothing else */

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
  const hour = hourNamed(glance.question)
  return weekly.dues.flatMap(({ day, to, session }) => {
    const [staying, there] = [detailsOn(glance, day), detailsOn(glance, to)]
    const own = session.plan.details
    // Strength goes by itself, and joins whatever is run there.
    return session.isRun || !own
      ? [changed(glance, day, there), changed(glance, to, staying)]
      : [
          changed(
            glance,
            day,
            staying.filter((one) => one !== own),
          ),
          changed(glance, to, [...there, atHour(own, hour ?? undefined)]),
        ]
  })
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

/** Whatever came of it is as fast as it was wished. */
function paced(details: TrainSetDetails, question: string): TrainSetDetails {
  const pace = details.activityType === 'RUN' ? paceWanted(question) : null
  const paceRange = pace && `${formatClock(pace)}-${formatClock(pace)}`
  return paceRange && details.paceRange !== paceRange
    ? withOwnNotes(adjusted(details, { paceRange }), details)
    : details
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
export function changesFor(glance: Glance): DayChange[] {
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

export const growthOf = (days: readonly DayChange[]) =>
  kmOf(days.flatMap(({ after }) => after)) - kmOf(days.flatMap(({ before }) => before))

const REMAKES: readonly (Does | null)[] = ['more', 'less', 'replace']
/** In kilometres: another session is never as long as the one before it. */
const LITTLE_MORE = 1

/** Nobody who is hurt gets more to do, not by the way either. */
export const isWise = (wish: Glance, days: readonly DayChange[]) =>
  !bodySituations.injured(wish) ||
  !REMAKES.includes(doesOf(wish)) ||
  growthOf(days) <= (doesOf(wish) === 'more' ? 0 : LITTLE_MORE)

const togetherWise = (wishes: readonly Glance[]) =>
  together(
    wishes.flatMap((wish) => {
      const days = changesFor(wish)
      return isWise(wish, days) ? [days] : []
    }),
    wishes[0]!.today,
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
