import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { daysBetween, mondayOf, shiftDateKey, type DateKey, weekdayIndex } from '../../src/lib/time.ts'
import { plannedSession } from '../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { once, type Glance } from '../figures/glance.ts'
import { nameQuoted } from '../figures/question.ts'
import { ahead, inWords, isHard, isOfTeam, ownAhead, plansOn, type Due } from '../figures/plan.ts'
import { dayText, numberIn } from '../figures/words.ts'
import { changeAsked } from './reading/change.ts'
import { periodsIn } from '../figures/periods.ts'
import { shorter } from './shorter.ts'

/** Which of the planned sessions a question is about, and what becomes of them */

// ---- The days that it names ----

/** 周五 in 提前到周五 is where a session goes, not where it stands. */
const WHERE_TO = /(?<=[挪换改移调前迟延推放排])[到成在](.+)/
/** 元旦前后 */
const AROUND = /前后/

export const daysMeant = once(({ question, today }): DateKey[] => {
  const words = question.replace(WHERE_TO, '')
  const more = AROUND.test(words) ? 1 : 0
  const named = periodsIn(words, today, 'future')
    .filter(({ to }) => to >= today)
    .flatMap(({ from, to }) => {
      const first = shiftDateKey(from, -more)
      const begins = first < today ? today : first
      return datesFrom(begins, daysBetween(begins, to) + 1 + more)
    })
  if (changeAsked(question) !== 'only') return [...new Set(named)]
  // 下周只能跑周二和周四: what is meant are the others of that week.
  const week = datesFrom(mondayOf(named[0] ?? today))
  const weekdays = new Set(named.map(weekdayIndex))
  return named.length > 6 ? [] : week.filter((day) => day >= today && !weekdays.has(weekdayIndex(day)))
})

// ---- The sessions ----

const KINDS: [asked: RegExp, name: RegExp][] = [
  [/长距离|长跑|拉练/, /长距离|长跑/],
  [/坡/, /坡/],
  [/间歇|重复跑/, /^\d+ ×/],
  [/节奏|阈值|乳酸/, /节奏|阈值|乳酸/],
  [/关键/, /^\d+ ×|节奏|阈值|乳酸|坡|长距离/],
  [/强度/, /^\d+ ×|节奏|阈值|乳酸|坡/],
  [/慢跑|恢复跑|轻松跑|有氧跑/, /慢跑|恢复|轻松|有氧/],
  [/力量/, /力量|下肢|臀腿/],
]

/** 4 × 2500 and 28 公里 name the session itself, unless that is what it shall become. */
function isCalled({ session }: Due, question: string): boolean {
  const words = question.replace(/([改换变减加][成到为]|到).*/, '').replaceAll(/\s/g, '')
  const [, times, metres] = /(\d+)[×xX*乘](\d+)/.exec(words) ?? []
  if (times) return session.name.replaceAll(/\s/g, '').includes(`${times}×${metres}`)
  const [, km] = /(\d+(?:\.\d+)?)公里/.exec(words) ?? []
  return Boolean(km) && Math.abs(session.km - Number(km)) < 0.5
}

const kindIn = (text: string): RegExp | undefined => KINDS.find(([asked]) => asked.test(text))?.[1]
/** 力量保留 names what stays. */
const STAYS = /[^\s，,。]{1,6}(保留|留着|照旧|不变|不动)/
const kindNamed = ({ question }: Glance) =>
  kindIn(question.replace(STAYS, '').replace(/[改换变]成.*|轻松一?[点些]/, ''))

/** By their name, their kind on the days that it names, these days, or their kind: the first that leads anywhere */
function chosenFrom(all: readonly Due[], glance: Glance): Due[] {
  const { question } = glance
  const staying = kindIn(STAYS.exec(question)?.[0] ?? '')
  const dues = all.filter(({ session }) => !staying?.test(session.name))
  const name = nameQuoted(question)
  const kind = kindNamed(glance)
  const isOfKind = ({ session }: Due) => kind?.test(session.name) === true
  const days = daysMeant(glance)
  const onDays = dues.filter(({ day }) => days.includes(day))
  // What it names is over.
  const isPast = !days.length && periodsIn(question.replace(WHERE_TO, ''), glance.today, 'future').length > 0
  const among = days.length || isPast ? onDays : dues
  const named = (onDays.length ? onDays : dues).filter(({ session }) => session.name === name)
  const called = among.filter((due) => isCalled(due, question))
  const ofKind = among.filter(isOfKind)
  const isEach = /都|全部?|所有|每/.test(question)
  const ways = [
    named,
    called.slice(0, 1),
    days.length || isEach ? ofKind : ofKind.slice(0, 1),
    kind ? [] : onDays,
  ]
  return ways.find(({ length }) => length) ?? []
}

/** 这节课, 推迟一天: the one that is talked of, which is the next */
const MEANS_NEXT =
  /这[节堂个]?课|这[节堂](?!.*哪)|^[^周]{0,3}(换|挪|移|推迟|提前|延后|延期|往[前后]推?).{0,2}(一|两)?天|^(能|可以|帮我)?.{0,4}(短|长)一?点|按我的情况|^[少多][跑做练].{0,3}(组|公里)/

/** Of the runner's own plan: only those does he change. Where it is open which, none. */
export const sessionsMeant = once((glance): Due[] => {
  const own = ownAhead(glance)
  const chosen = chosenFrom(own, glance)
  const isNext = !chosen.length && !daysMeant(glance).length && MEANS_NEXT.test(glance.question)
  const hasSets = /组/.test(glance.question)
  const next = own.find(({ session }) => !hasSets || /^\d+ ×/.test(session.name))
  return isNext && next ? [next] : chosen
})

/** The team's session that it means, where it means none of the runner's own */
export const teamSessionMeant = once((glance): Due | undefined => {
  const isOfOwn = sessionsMeant(glance).length > 0 && !/团课|团训|队里|跑团/.test(glance.question)
  if (isOfOwn) return undefined
  const dues = ahead(glance).filter(isOfTeam)
  const days = daysMeant(glance)
  return days.length ? dues.find(({ day }) => days.includes(day)) : dues[0]
})

/** Of several the first */
const meant = (glance: Glance): Due | undefined => sessionsMeant(glance)[0]

export const askedSession = (glance: Glance) => {
  const due = meant(glance) ?? (daysMeant(glance).length ? undefined : ahead(glance)[0])
  return due && inWords(due.session)
}

// ---- Another day for it ----

const REACH = [1, -1, 2, -2, 3, -3]

/** 周四 in 把周三的间歇挪到周四, nearest to the day that it stands on now; the next one in 往后推一天 */
function wantedDay({ question, today }: Glance, from: DateKey): DateKey | undefined {
  const [, place = ''] = WHERE_TO.exec(question) ?? []
  const [named] = periodsIn(place, today, 'future')
  if (named) {
    const isOfAnyWeek = place.startsWith('周')
    const { from: day } = named
    return isOfAnyWeek && daysBetween(day, from) > 3 ? shiftDateKey(day, 7) : day
  }
  const [, count, unit] = /([一两二三1-7])个?(天|周)/.exec(question) ?? []
  if (!count || !unit || /换.{0,2}一天/.test(question)) return undefined
  const days = numberIn(count) * (unit === '周' ? 7 : 1)
  if (/提前|往前/.test(question)) return shiftDateKey(from, -days)
  return /推|延|迟|后|晚/.test(question) ? shiftDateKey(from, days) : undefined
}

/** A hard session wants easy days around it, any other one a day without a run. */
function newDayFor(glance: Glance, { day, session }: Due): DateKey | undefined {
  const othersOn = (other: DateKey) => plansOn(glance, other).filter((plan) => plan !== session)
  const isFree = (other: DateKey) =>
    isHard(session)
      ? [-1, 0, 1].every((distance) => !othersOn(shiftDateKey(other, distance)).some(isHard))
      : !othersOn(other).some(({ isRun }) => isRun)
  // On a day that it names for another reason the runner can't.
  const busy = [day, ...daysMeant(glance)]
  return REACH.map((days) => shiftDateKey(day, days)).find(
    (other) => !busy.includes(other) && other >= glance.today && isFree(other),
  )
}

/** The session that the question means, and where it would go; on a day that has a run already the two change places. */
export const plannedMove = once((glance) => {
  const due = meant(glance)
  // Of sessions on several days nobody knows which shall go there.
  if (
    !due ||
    (changeAsked(glance.question) === 'move' && sessionsMeant(glance).some(({ day }) => day !== due.day))
  )
    return null
  const wanted = wantedDay(glance, due.day)
  const isPossible = wanted !== undefined && wanted >= glance.today && wanted !== due.day
  const to = isPossible ? wanted : newDayFor(glance, due)
  const inItsPlace = isPossible ? ahead(glance).filter(({ day }) => day === wanted) : []
  const trades = due.session.isRun && inItsPlace.some((other) => other.session.isRun && !isOfTeam(other))
  return {
    ...due,
    isHard: isHard(due.session),
    wanted,
    to,
    trades,
    isAsWanted: to !== undefined && to === wanted,
  }
})

/** For one session more in the week that the question means: the first day with easy ones around it */
export const freeDayOf = (glance: Glance): DateKey | undefined =>
  daysMeant(glance).find(
    (day) =>
      day > glance.today &&
      !plansOn(glance, day).some(({ isRun }) => isRun) &&
      [-1, 1].every((distance) => !plansOn(glance, shiftDateKey(day, distance)).some(isHard)),
  )

const WEEKLY = /以后|每个?周|都[放挪改换排]|一直/

/** 以后长距离都放周六: which of the coming weeks, and what it is called */
export const weeklyMove = once((glance) => {
  const { question, today } = glance
  const [, weekday] = /(?:放|挪|改|换|排|安排)[到在成]?周([一二三四五六日天])/.exec(question) ?? []
  const kind = kindNamed(glance)
  if (!weekday || !kind || !WEEKLY.test(question)) return null
  const place = '一二三四五六日'.indexOf(weekday === '天' ? '日' : weekday)
  const dues = ownAhead(glance)
    .filter(({ session }) => kind.test(session.name))
    .map(({ day, session }) => ({ day, session, to: shiftDateKey(mondayOf(day), place) }))
    .filter(({ day, to }) => to > today && to !== day)
  return dues.length ? { dues, weekday: `周${weekday}` } : null
})

// ---- Less of it ----

/** As it would stand in the plan; null where the question doesn't ask for less */
const lessOfIt = once((glance): TrainSetDetails | null => {
  const { plan } = meant(glance)?.session ?? {}
  return plan?.details ? shorter(plan.details, glance.question) : null
})

export const detailsInWords = (
  glance: Glance,
  { session: { plan } }: Due,
  details: TrainSetDetails,
): string => inWords(plannedSession(planEntryFromSchedule({ ...plan, details }, glance.today)))

function lessInWords(glance: Glance): string | null {
  const details = lessOfIt(glance)
  return details ? detailsInWords(glance, meant(glance)!, details) : null
}

// ---- Two days for one another ----

export const swappedDays = once((glance): [DateKey, DateKey] | null => {
  const { question, today } = glance
  if (changeAsked(question) !== 'swap') return null
  const days = periodsIn(question, today, 'future').filter(({ of }) => of === 'day')
  const [one, other] = days.map(({ from }) => from)
  const isPossible = one && other && one !== other && one >= today && other >= today
  return isPossible && ownAhead(glance).some(({ day }) => day === one || day === other) ? [one, other] : null
})

// ---- Figures, situations ----

/** Of a day that the question names, where the next session stands on another */
export function dayFigures(glance: Glance) {
  const { today } = glance
  const [day, another] = daysMeant(glance)
  const next = ahead(glance).find((due) => due.day > today)
  if (!day || another || day < today || day === next?.day) return {}
  const name = dayText(day, today)
  const sessions = plansOn(glance, day).map(inWords).join('、')
  return sessions ? { name, session: sessions } : { free: name }
}

export function moveFigures(glance: Glance) {
  const due = plannedMove(glance)
  if (!due) return {}
  const { day, session, wanted, to, trades } = due
  const inItsPlace = trades ? plansOn(glance, to!)[0] : undefined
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
  movesWeekly: (glance: Glance) => weeklyMove(glance) !== null,
  asksGentle: ({ question }: Glance) => /恢复|慢跑|轻松|有氧|力量|骑|游泳|走/.test(question),
  /** The session goes where the runner wants it. */
  asWanted: (glance: Glance) => plannedMove(glance)?.isAsWanted === true,
  /** It names the day of a session, not only its kind. */
  meansDay: (glance: Glance) =>
    daysMeant(glance).some((day) => sessionsMeant(glance).some((due) => due.day === day)),
  movesHard: (glance: Glance) => plannedMove(glance)?.isHard === true,
  /** Where it goes, another hard one stands the day before or after. */
  movesBesideHard(glance: Glance) {
    const { to, day, isHard: isFast } = plannedMove(glance) ?? {}
    const beside = to && isFast ? [-1, 1].map((days) => shiftDateKey(to, days)) : []
    return beside.some((other) => other !== day && plansOn(glance, other).some(isHard))
  },
  /** On the day that the runner wants stands a run already. */
  trades: (glance: Glance) => plannedMove(glance)?.trades === true,
  /** The question means one session, not several. */
  meansOne: (glance: Glance) => sessionsMeant(glance).length === 1,
  meansSeveral: (glance: Glance) => sessionsMeant(glance).length > 1,
  /** 这周的间歇, in a week that has none */
  noneSuch: (glance: Glance) =>
    !sessionsMeant(glance).length && daysMeant(glance).length > 0 && kindNamed(glance) !== undefined,
}
