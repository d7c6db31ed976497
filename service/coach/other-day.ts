import { mondayOf, shiftDateKey, type DateKey, weekdayIndex } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { bodySituations } from '../figures/body.ts'
import { once, type Glance } from '../figures/glance.ts'
import { nameQuoted } from '../figures/question.ts'
import {
  ahead,
  demand,
  inWords,
  isHard,
  isInMorning,
  isOfTeam,
  ownAhead,
  plansOn,
  type Due,
} from '../figures/plan.ts'
import { dayText, spaced } from '../figures/words.ts'
import { doesOf, onlyEveningTaken, wishOf } from './reading/change.ts'
import { periodsIn } from '../figures/periods.ts'
import { isDayOff } from './reading/day-off.ts'
import { daysSpared } from './reading/week-wish.ts'
import { paceWanted } from './resized.ts'
import { hourNamed, thresholdOf } from './wanted-session.ts'
import { WHERE_TO, inOrder, isForGood, wantedDay } from './which-days.ts'
import { daysMeant, KINDS, allAhead, daysEachWeek, kindNamed, meant, sessionsMeant } from './which-session.ts'

/** Where a session goes, and what becomes of the one that stands there */

// ---- Another day for it ----

const REACH = [1, -1, 2, -2, 3, -3]
export const isLong = ({ name }: { name: string }) => /长距离|长跑/.test(name)

/**
 * A hard session wants easy days around it, any other one a day without a run; nothing comes earlier to the eve of a
 * long run. A long run without a free day takes that of an easy one.
 */
function newDayFor(glance: Glance, { day, session }: Due): DateKey | undefined {
  const othersOn = (other: DateKey) => plansOn(glance, other).filter((plan) => plan !== session)
  const isQuiet = (other: DateKey) =>
    [-1, 0, 1].every((distance) => !othersOn(shiftDateKey(other, distance)).some(isHard))
  const isFree = isHard(session) ? isQuiet : (other: DateKey) => !othersOn(other).some(({ isRun }) => isRun)
  const isEve = (other: DateKey) => other < day && othersOn(shiftDateKey(other, 1)).some(isLong)
  // On a day that it names for another reason the runner can't.
  const busy = [day, ...daysMeant(glance), ...(wishOf(glance)?.not ?? [])]
  const possible = REACH.map((days) => shiftDateKey(day, days)).filter(
    (other) =>
      !busy.includes(other) &&
      other > glance.today &&
      (!/往前|提前|提早/.test(glance.question) || other < day) &&
      (!/往后|推迟|延后/.test(glance.question) || other > day),
  )
  return (
    possible.find((other) => isFree(other) && !isEve(other)) ??
    (isLong(session) ? possible.find(isQuiet) : undefined) ??
    // 往前挪 means it, whatever stands beside it.
    (/往前挪|提前|提早/.test(glance.question) ? possible[0] : undefined)
  )
}

/** Nothing takes the place of the week's long run. */
const worth = (due: Due) => demand(due) + (isLong(due.session) ? 1500 : 0)

const matters = ({ session }: Due) => isHard(session) || isLong(session) || session.isRace

/** The session that the question means, and where it would go; two that matter change places. */
export const plannedMove = once((glance) => {
  const due = meant(glance)
  const wish = wishOf(glance)
  // Of sessions on several days nobody knows which shall go there.
  if (!due || (doesOf(glance) === 'move' && sessionsMeant(glance).some(({ day }) => day !== due.day)))
    return null
  const wanted = wantedDay(glance, due.day)
  const isPossible = wanted !== undefined && wanted >= glance.today
  const stays = wanted === due.day
  const to = stays ? undefined : isPossible ? wanted : newDayFor(glance, due)
  const inItsPlace = ahead(glance).filter(({ day }) => day === to)
  const there = due.session.isRun && inItsPlace.find((other) => other.session.isRun && !isOfTeam(other))
  const isTaken = wish?.isTaken ?? isDayOff(glance.question, glance.today)
  // An easy run gives way to what matters more; all else changes places, unless the day where it could go is taken.
  const givesWay = there && matters(due) && !matters(there)
  // After a night without sleep today gets nothing in exchange.
  const { night, hasFever, isIll } = glance.complaint ?? {}
  const isSpent = due.day === glance.today && Boolean(night || hasFever || isIll)
  // Nor does anything long or hard come sooner to somebody who is hurt.
  const isSpared =
    there && bodySituations.injured(glance) && matters(there) && !matters(due) && due.day < there.day
  const isAlone = wish?.isAlone
  const trades = Boolean(
    there && !givesWay && !there.session.isRace && !isTaken && !isSpent && !isAlone && !isSpared,
  )
  const isKept = (other: Due) =>
    other.session.isRace || (!isAlone && matters(other) && worth(other) > worth(due))
  return {
    ...due,
    /** Nobody runs twice on a day: an easy run gives way, and of two the one that matters less. */
    leftOut: there && !trades ? (isKept(there) ? due : there) : undefined,
    there: there || undefined,
    isHard: isHard(due.session),
    to,
    /** 长距离放周日, where it stands already */
    stays,
    isTaken,
    trades,
    /** 挪到今天晚上七点 */
    hour: wish?.hour ?? hourNamed(WHERE_TO.exec(inOrder(glance.question))?.[1] ?? ''),
    isAsWanted: to !== undefined && to === wanted,
  }
})

/** For one session more in the week that the question means: the first day with easy ones around it */
export function freeDayOf(glance: Glance): DateKey | undefined {
  const { question, today } = glance
  const isNamed = periodsIn(question, today, 'future').length > 0
  const days = isNamed ? daysMeant(glance) : datesFrom(shiftDateKey(today, 1))
  const free = days.filter((day) => day > today && !plansOn(glance, day).some(({ isRun }) => isRun))
  const isQuiet = (day: DateKey) =>
    [-1, 1].every((distance) => !plansOn(glance, shiftDateKey(day, distance)).some(isHard))
  return free.find(isQuiet) ?? (isNamed ? undefined : free[0])
}

const KIND_WORDS = /长距离|长跑|间歇|坡跑|力量|恢复跑|慢跑|节奏跑|强度课?/
const WEEKLY = /固定|以后|每个?周|都[放挪改换排]|都在周|一直/

/** 以后长距离都放周六: all that are planned */
export const weeklyMove = once((glance) => {
  const { question, today } = glance
  const [, weekday] =
    [...question.matchAll(/(?<!别)(?:放|挪|改|换|排|安排|固定|以后都)[到在成]?周([一二三四五六日天])/g)].at(
      -1,
    ) ?? []
  const kind = kindNamed(glance)
  // 这几周的周二都改到周一
  const [, stands] = kind ? [] : (/周([一二三四五六日天])[^，。周]{0,4}[都全]/.exec(question) ?? [])
  if (!weekday || !(kind ?? stands) || !WEEKLY.test(question) || wishOf(glance)?.to) return null
  const placeOf = (name: string) => '一二三四五六日'.indexOf(name === '天' ? '日' : name)
  const place = placeOf(weekday)
  const isMeant = ({ day, session }: Due) =>
    !session.isRace && (kind ? kind.test(session.name) : weekdayIndex(day) === placeOf(stands!))
  const all = (glance.wishes ? sessionsMeant(glance) : allAhead(glance))
    .filter(isMeant)
    .map(({ day, session }) => ({ day, session, to: shiftDateKey(mondayOf(day), place) }))
  const dues = all.filter(({ day, to }) => to > today && to !== day)
  /** Its new day is over already. */
  const late = all.find(({ day, to }) => to <= today && to !== day)
  return dues.length ? { dues, late } : null
})

// ---- Two days for one another ----

export const swappedDays = once((glance): [DateKey, DateKey] | null => {
  const { question, today } = glance
  if (doesOf(glance) !== 'swap') return null
  const known = wishOf(glance)?.to
  if (known) return [sessionsMeant(glance)[0]!.day, known]
  const named = periodsIn(question, today, 'future').filter(({ of }) => of === 'day')
  // 间歇和坡跑换一下
  const kinds = KINDS.filter(([asked]) => asked.test(question))
  const ofKinds = kinds.flatMap(
    ([, name]) => ownAhead(glance).find(({ session }) => name.test(session.name)) ?? [],
  )
  // On a Saturday 周五和周六 are those of next week.
  const last =
    named
      .map(({ from }) => from)
      .sort()
      .at(-1) ?? today
  const isLater = mondayOf(last) > mondayOf(today)
  const dayOf = ({ from, at }: (typeof named)[number]) =>
    from === today && isLater && question.slice(at).startsWith('周') ? shiftDateKey(from, 7) : from
  const days = named.length ? named.map(dayOf) : ofKinds.map(({ day }) => day)
  const [one, other] = [...new Set(days)].slice(-2)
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
  const { day, session, to, leftOut, there } = due
  return {
    stands:
      leftOut?.session === session && there && doesOf(glance) !== 'swap' ? inWords(there.session) : null,
    session: inWords(session),
    from: dayText(day, glance.today),
    to: to && dayText(to, glance.today),
    half: Math.round(session.km / 2),
  }
}

/** 周四是恢复跑 7 公里，周三的 4 × 2500 米才是间歇: where the day has none of that kind */
function missedInWords(glance: Glance, kind: string, nearest: Due | undefined): string | null {
  const { today } = glance
  const days = daysMeant(glance)
  const [day] = days
  if (!day || sessionsMeant(glance).length) return null
  const there = days.length === 1 ? plansOn(glance, day).map(inWords).join('、') : ''
  const next = nearest && `${dayText(nearest.day, today)}的${inWords(nearest.session)}`
  const first = there
    ? `${dayText(day, today)}是${there}`
    : `${days.length === 1 ? dayText(day, today) : '那几天'}没有${kind}`
  const rest = next ? (there ? `${next}才是${kind}` : `最近的是${next}`) : there && `没有${kind}`
  return spaced([first, rest].filter(Boolean).join('，'))
}

/** Of the coming week the one that is missed least: the lightest, or what is fast where somebody is hurt */
function firstToGo(glance: Glance): string | undefined {
  const { today } = glance
  const runs = ownAhead(glance)
    .filter(
      ({ day, session }) => day > today && day <= shiftDateKey(today, 7) && session.isRun && !session.isRace,
    )
    .sort((one, other) => demand(one) - demand(other))
  const due = bodySituations.injured(glance) ? runs.filter(({ session }) => isHard(session)).at(-1) : runs[0]
  return due && `${dayText(due.day, today)}的${inWords(due.session)}`
}

/** One session more, and a kind of session as the portrait has it: 近 16 周共 32 次 */
export function kindFigures(glance: Glance) {
  const day = freeDayOf(glance)
  const named = KIND_WORDS.exec(glance.question)?.[0]
  const kind = kindNamed(glance)
  const nearest = named && kind && ownAhead(glance).find(({ session }) => kind.test(session.name))
  const [, weeks, count] = /近\s*(\d+)\s*周共\s*(\d+)\s*次/.exec(glance.question) ?? []
  return {
    name: nameQuoted(glance.question),
    missed: named && kind ? missedInWords(glance, named, nearest || undefined) : null,
    kept: Math.max(0, daysEachWeek(glance)) || null,
    fewer: Math.max(0, -daysEachWeek(glance)) || null,
    spared: daysSpared(glance.question),
    first: spaced(firstToGo(glance) ?? '') || undefined,
    day: day && dayText(day, glance.today),
    ...(count && { count, weeks }),
  }
}

export function swapFigures(glance: Glance) {
  const [one, other] = swappedDays(glance) ?? []
  return one && other ? { one: dayText(one, glance.today), other: dayText(other, glance.today) } : {}
}

const EASY = 1.12
/** 10 公里 5 分配 is, for whoever runs an hour at 4:10. */
export function asksGentle(glance: Glance): boolean {
  const { question } = glance
  if (/恢复|慢跑|轻松|有氧|力量|骑|游泳|走|瑜伽|拉伸|普拉提|椭圆|核心/.test(question)) return true
  const isFast = /间歇|节奏|阈值|强度|坡|冲刺|测|[×xX*组]/.test(question)
  if (/跑步|跑一[天次]/.test(question) && !isFast) return true
  const pace = paceWanted(question)
  return /\d公里|\d分钟|半马/.test(question) && !isFast && (!pace || pace > thresholdOf(glance) * EASY)
}

function meansOne(glance: Glance): boolean {
  const dues = sessionsMeant(glance)
  // 周一改成 3 公里 means the run, whatever else there is.
  const isSized = ['less', 'more', 'replace'].includes(doesOf(glance) ?? '')
  return (isSized ? dues.filter(({ session }) => session.isRun) : dues).length === 1
}

/** What any wish for the plan holds, and 周三要出差三天 doesn't */
const WISHES =
  /跑(?!步机)|[练课歇休停挪换改删补推移调减加短少只留挑]|[放排][到在]?(周|明天|后天|\d+号)|空出|不[做上要]了|训|计划|怎么|咋|[吗么呢嘛?？]|[能要行可]不|不[要想]|可以|帮|给我|把|安排|取消|[去拿]掉|请假|算了|病|烧|感冒|疼|伤/

export const whichSessionSituations = {
  /** 那堂间歇怎么弄: he shall say it. */
  asksHowTo: ({ question }: Glance) => /(怎么|咋)(办|弄|搞|整|安排|处理)/.test(question),
  /** It only says what comes between: nothing is drafted yet. */
  wishesNothing: ({ question, wishes }: Glance) => !wishes && !WISHES.test(question),
  eveningTaken: ({ question }: Glance) => onlyEveningTaken(question),
  /** 明天给我 20 公里 */
  // 明天少跑 5 公里, where nothing stands, asks for none.
  namesLength: ({ question }: Glance) =>
    /\d公里|\d分钟|半小时|半马/.test(question) && !/[少减砍短多]\S{0,3}(\d|半小时)/.test(question),
  asksStrength: ({ question }: Glance) => /力量|核心|上肢|上半?身/.test(question),
  onTreadmill: ({ question }: Glance) => /跑步机(?!.{0,3}坏)|室内/.test(question),
  asksNextWeek: ({ question }: Glance) => /下个?周(?![一二三四五六日天])/.test(question),
  /** 以后别给我排力量了 */
  forGood: (glance: Glance) => isForGood(glance.question) && sessionsMeant(glance).length > 1,
  asksGentle,
  /** It names the day of a session, not only its kind. */
  meansDay: (glance: Glance) =>
    daysMeant(glance).some((day) => sessionsMeant(glance).some((due) => due.day === day)),
  /** 周三下雨，换跑步机: of what is fast */
  meansHard: (glance: Glance) => sessionsMeant(glance).some(({ session }) => isHard(session)),
  /** What is wanted of the evening leaves it alone. */
  standsInMorning: (glance: Glance) => sessionsMeant(glance).some(isInMorning),
  movesHard: (glance: Glance) => plannedMove(glance)?.isHard === true,
  wantsEarlier: ({ question }: Glance) => /提前|提早|往前/.test(question),
  /** Sports that ask more of a sore leg than running does */
  asksJolting: ({ question }: Glance) => /爬山|登山|爬楼|[毛足篮网]球|打球|跳绳/.test(question),
  staysThere: (glance: Glance) => plannedMove(glance)?.stays === true,
  movesRun: (glance: Glance) => plannedMove(glance)?.session.isRun === true,
  /** The question means one session, not several. */
  meansOne,
  /** What can't be moved goes only where one day was to be. */
  onOneDay: (glance: Glance) =>
    doesOf(glance) !== 'swap' && new Set(sessionsMeant(glance).map(({ day }) => day)).size === 1,
  /** 这周的间歇, in a week that has none */
  noneSuch: (glance: Glance) =>
    !sessionsMeant(glance).length && daysMeant(glance).length > 0 && kindNamed(glance) !== undefined,
}
