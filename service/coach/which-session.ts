import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { plannedSession } from '../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { once, type Glance } from '../figures/glance.ts'
import { daysNamed, nameQuoted } from '../figures/question.ts'
import { shorter } from './shorter.ts'
import { ahead, inWords, isHard, plansOn, type Due } from '../figures/plan.ts'
import { dayText } from '../figures/words.ts'

/** Which of the planned sessions a question is about, and what becomes of them */

// ---- The days that it names ----

const restOfWeek = (today: DateKey) => datesFrom(today, 7 - daysBetween(mondayOf(today), today))

const SPANS: [asked: RegExp, days: (today: DateKey) => DateKey[]][] = [
  [/这两天/, (today) => datesFrom(today, 2)],
  [/这几天/, (today) => datesFrom(today, 3)],
  [/下个?(周|星期|礼拜)(?![一二三四五六日天末])/, (today) => datesFrom(shiftDateKey(mondayOf(today), 7))],
  [/周末/, (today) => restOfWeek(today).slice(-2)],
  [/[这本]个?(周|星期|礼拜)(?![一二三四五六日天末])/, restOfWeek],
]

/** 周五 in 提前到周五 is where a session goes, not where it stands. */
const WHERE_TO = /(?<=[挪换改移调前迟延推放])到(.+)/

export function daysMeant({ question, today }: Glance): DateKey[] {
  const words = question.replace(WHERE_TO, '')
  const named = daysNamed(words, today, 'future')
  const [first, last] = named
  if (last && /[到至]/.test(words)) {
    // 周三到周五, asked on Thursday, begins with what is left of it.
    const from = first! < last ? first! : today
    return datesFrom(from, daysBetween(from, last) + 1)
  }
  return [...named, ...(SPANS.find(([asked]) => asked.test(words))?.[1](today) ?? [])]
}

// ---- The sessions ----

const KINDS: [asked: RegExp, name: RegExp][] = [
  [/长距离|长跑|拉练/, /长距离|长跑/],
  [/坡/, /坡/],
  [/间歇|重复跑/, /×/],
  [/节奏|阈值|乳酸/, /节奏|阈值|乳酸/],
  [/强度课/, /×|节奏|阈值|乳酸|坡/],
  [/慢跑|恢复跑|轻松跑|有氧跑/, /慢跑|恢复|轻松|有氧/],
  [/力量/, /力量|下肢|臀腿/],
]

/** By their name, their kind on the days that it names, these days, or their kind: the first that leads anywhere */
export const sessionsMeant = once((glance): Due[] => {
  const dues = ahead(glance)
  const name = nameQuoted(glance.question)
  const kind = KINDS.find(([asked]) => asked.test(glance.question))?.[1]
  const isOfKind = ({ session }: Due) => kind?.test(session.name) === true
  const days = daysMeant(glance)
  const onDays = dues.filter(({ day }) => days.includes(day))
  const named = (onDays.length ? onDays : dues).filter(({ session }) => session.name === name)
  const ways = [named, onDays.filter(isOfKind), onDays, dues.filter(isOfKind).slice(0, 1)]
  return ways.find(({ length }) => length) ?? []
})

/** Of several the first; where the question names none, the next one */
const meant = (glance: Glance): Due | undefined =>
  sessionsMeant(glance)[0] ?? (daysMeant(glance).length ? undefined : ahead(glance)[0])

export const askedSession = (glance: Glance) => {
  const due = meant(glance)
  return due && inWords(due.session)
}

// ---- Another day for it ----

const REACH = [1, -1, 2, -2, 3, -3]

/** 周四 in 把周三的间歇挪到周四, nearest to the day that it stands on now */
function wantedDay({ question, today }: Glance, from: DateKey): DateKey | undefined {
  const [, place = ''] = WHERE_TO.exec(question) ?? []
  const [day] = daysNamed(place, today, 'future')
  const isOfAnyWeek = /^(周|星期|礼拜)/.test(place)
  return day && isOfAnyWeek && daysBetween(day, from) > 3 ? shiftDateKey(day, 7) : day
}

/** A hard session wants easy days around it, any other one a day without a run. */
function newDayFor(glance: Glance, { day, session }: Due, wanted: DateKey | undefined): DateKey | undefined {
  const othersOn = (other: DateKey) => plansOn(glance, other).filter((plan) => plan !== session)
  const isFree = (other: DateKey) =>
    isHard(session)
      ? [-1, 0, 1].every((distance) => !othersOn(shiftDateKey(other, distance)).some(isHard))
      : !othersOn(other).some(({ isRun }) => isRun)
  const nearest = REACH.map((days) => shiftDateKey(day, days))
  // On a day that it names for another reason the runner can't.
  const busy = [day, ...daysMeant(glance)]
  return [wanted, ...nearest].find(
    (other) => other && !busy.includes(other) && other >= glance.today && isFree(other),
  )
}

/** The session that the question means, and where it would go */
export const plannedMove = once((glance) => {
  const due = meant(glance)
  if (!due) return null
  const wanted = wantedDay(glance, due.day)
  const to = newDayFor(glance, due, wanted)
  return { ...due, isHard: isHard(due.session), wanted, to, isAsWanted: to !== undefined && to === wanted }
})

/** For one session more in the week that the question means: the first day with easy ones around it */
export const freeDayOf = (glance: Glance): DateKey | undefined =>
  daysMeant(glance).find(
    (day) =>
      day > glance.today &&
      !plansOn(glance, day).some(({ isRun }) => isRun) &&
      [-1, 1].every((distance) => !plansOn(glance, shiftDateKey(day, distance)).some(isHard)),
  )

// ---- Less of it ----

/** As it would stand in the plan; null where the question doesn't ask for less */
export const lessOfIt = once((glance): TrainSetDetails | null => {
  const { plan } = meant(glance)?.session ?? {}
  return plan?.details ? shorter(plan.details, glance.question) : null
})

function lessInWords(glance: Glance): string | null {
  const details = lessOfIt(glance)
  if (!details) return null
  const { plan } = meant(glance)!.session
  return inWords(plannedSession(planEntryFromSchedule({ ...plan, details }, glance.today)))
}

// ---- Two days for one another ----

const SWAPS = /对调|互换|交换|换一下|换过来/

export const swappedDays = once((glance): [DateKey, DateKey] | null => {
  const { question, today } = glance
  const [one, other] = SWAPS.test(question) ? daysNamed(question, today, 'future') : []
  const isPossible = one && other && one !== other && one >= today && other >= today
  return isPossible && [one, other].some((day) => plansOn(glance, day).length) ? [one, other] : null
})

// ---- Figures, situations ----

/** Of a day that the question names, where the next session stands on another */
export function dayFigures(glance: Glance) {
  const { today } = glance
  const [day, another] = daysMeant(glance)
  const next = ahead(glance).find((due) => due.day > today)
  if (!day || another || day <= today || day === next?.day) return {}
  const name = dayText(day, today)
  const sessions = plansOn(glance, day).map(inWords).join('、')
  return sessions ? { name, session: sessions } : { free: name }
}

export function moveFigures(glance: Glance) {
  const due = plannedMove(glance)
  if (!due) return {}
  const { day, session, wanted, to } = due
  const inItsPlace = wanted && wanted !== to ? plansOn(glance, wanted)[0] : undefined
  return {
    session: inWords(session),
    from: dayText(day, glance.today),
    to: to && dayText(to, glance.today),
    wanted: wanted && dayText(wanted, glance.today),
    taken: inItsPlace && inWords(inItsPlace),
    less: lessInWords(glance),
  }
}

/** One session more, and a kind of session as the portrait has it: 近 16 周共 32 次 */
export function kindFigures(glance: Glance) {
  const day = freeDayOf(glance)
  const [, weeks, count] = /近\s*(\d+)\s*周共\s*(\d+)\s*次/.exec(glance.question) ?? []
  return {
    name: nameQuoted(glance.question),
    day: day && dayText(day, glance.today),
    ...(count && { count, weeks }),
  }
}

export function swapFigures(glance: Glance) {
  const [one, other] = swappedDays(glance) ?? []
  return one && other ? { one: dayText(one, glance.today), other: dayText(other, glance.today) } : {}
}

export const whichSessionSituations = {
  asksGentle: ({ question }: Glance) => /恢复|慢跑|轻松|有氧|力量/.test(question),
  /** The session goes where the runner wants it. */
  asWanted: (glance: Glance) => plannedMove(glance)?.isAsWanted === true,
  /** It names the day of a session, not only its kind. */
  meansDay: (glance: Glance) =>
    daysMeant(glance).some((day) => sessionsMeant(glance).some((due) => due.day === day)),
  movesHard: (glance: Glance) => plannedMove(glance)?.isHard === true,
  /** The question means one session, not several. */
  meansOne: (glance: Glance) => sessionsMeant(glance).length === 1,
}
