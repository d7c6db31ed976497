import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, monthDayLabel, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { describeDaySessions } from '../../src/plans/changes/adjustments.ts'
import { mayRunWith, worstInjury } from '../../src/training/body/injury.ts'
import { shortSite } from '../../src/training/body/sites.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { injuriesOf, wasStoppedOn, type Injury } from '../body/injuries.ts'
import { glanceAt, runsOfDays, type Glance } from '../figures/glance.ts'
import { plansOn } from '../figures/plan.ts'
import { dayText, shortNumber } from '../figures/words.ts'
import { detailsOf, plannedAs } from '../runs/plan-sessions.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { weekOf } from './calendar.ts'
import { changeDays, openSessionsOn, type DayChange } from './day-changes.ts'
import {
  easedOf,
  firstEasyDay,
  lastEasyDay,
  longRunAmong,
  racesBeside,
  whatWasEased,
  type Care,
  type EasedSession,
} from './easing.ts'
import { daysOf, planOn, type KeptPlan } from './library.ts'

/** The coming days, as far as the body, a race or what was really run speaks against them */

interface Signal {
  code: string
  title: string
  detail: string
  /** Once the runner has answered, the same isn't brought up again for a while. */
  about: string
  /** The day until which a no holds, where that is longer */
  until?: DateKey
}

const DAYS_BACK = 7
const DAYS_AHEAD = 5
const MOST_MISSED = 1
/** Of what was planned */
const FAR_MORE = 1.25
/** Nobody is asked every day. */
const QUIET_DAYS = 3

// ---- Why ----

/** The runner's last word on it, where that is that it got worse */
function worseningOf({ events }: Injury) {
  const last = events.filter(({ kind }) => kind === 'CHECKIN').at(-1)
  return last?.trend === 'WORSE' ? last : null
}

/** For which the runner trains less, or shouldn't run at all */
const injuryOf = (world: World, userId: number): Injury | undefined =>
  worstInjury(
    injuriesOf(world, userId).filter((injury) => injury.status === 'REDUCED' || !mayRunWith([injury])),
  )

function injurySignal(injury: Injury): Signal {
  const { id, status, startedOn } = injury
  const site = shortSite(injury.bodySite)
  const worsening = worseningOf(injury)
  const since = `${site}从 ${monthDayLabel(startedOn)}起不舒服`
  return {
    code: 'INJURY',
    title: site + (status === 'STOPPED' ? '停练' : worsening ? '更疼了' : '还在疼'),
    detail: worsening ? `${since}，上次打卡说加重了` : `${since}，还没恢复`,
    about: `injury ${id} ${status} ${worsening?.id}`,
  }
}

const raceSignal = (race: TrainSet, today: DateKey): Signal => ({
  code: 'RACE',
  title: `${dayText(race.date, today)}有比赛`,
  detail: `${monthDayLabel(race.date)}跑${race.details?.name ?? '比赛'}，计划里还没有它`,
  about: `race ${race.id} ${race.date}`,
  until: shiftDateKey(lastEasyDay(race), 1),
})

function signalsOfRuns(glance: Glance, kept: KeptPlan): Signal[] {
  const { today } = glance
  const weekAgo = shiftDateKey(today, -DAYS_BACK)
  const first = daysOf(kept)[0]!.date
  /** Before it began, nothing spoke against it. */
  const since = first > weekAgo ? first : weekAgo
  const planned = daysOf(kept).filter(({ date }) => date >= since && date < today)
  const missed = datesFrom(since, daysBetween(since, today))
    .filter((day) => !wasStoppedOn(glance.world, kept.userId, day))
    .flatMap((day) => plansOn(glance, day))
    .filter(({ plan }) => kept.trainSetIds.has(plan.id))
  const runs = runsOfDays(glance, DAYS_BACK + 1).filter(({ day }) => day >= since && day < today)
  const km = Math.round(sumOf(runs.map(({ entry }) => entry.distanceKm ?? 0)))
  const plannedKm = sumOf(
    planned
      .flatMap(({ sessions }) => sessions)
      .map(({ activityType, distanceKm = 0 }) => (activityType === 'RUN' ? distanceKm : 0)),
  )
  const signals: (Signal | false)[] = [
    missed.length > MOST_MISSED && {
      code: 'MISSED',
      title: `${missed.length} 节课没练成`,
      detail: `这 ${DAYS_BACK} 天有 ${missed.length} 节课没有训练记录`,
      about: 'missed',
    },
    km > plannedKm * FAR_MORE && {
      code: 'MORE_THAN_PLANNED',
      title: '跑得比计划多',
      detail: `这 ${DAYS_BACK} 天跑了 ${km} 公里，计划是 ${Math.round(plannedKm)} 公里`,
      about: 'more',
    },
  ]
  return signals.filter((signal) => signal !== false)
}

// ---- What would change ----

/** The week's long run is among them, however early in the week it is. */
function lastDayAhead(today: DateKey): DateKey {
  const [soon, sunday] = [shiftDateKey(today, DAYS_AHEAD), shiftDateKey(mondayOf(today), 6)]
  return soon > sunday ? soon : sunday
}
const daysUntil = (first: DateKey, last: DateKey) => datesFrom(first, daysBetween(first, last) + 1)

/** Whoever hurts is spared today's session too, and the next long one. */
function easedSoon(kept: KeptPlan, glance: Glance, care: Care): EasedSession[] {
  const { today } = glance
  const tomorrow = shiftDateKey(today, 1)
  const ahead = care.isLess ? daysUntil(tomorrow, lastDayAhead(today)) : []
  const nextLong = care.isHurt && !care.isStopped && longRunAmong(kept, glance, datesFrom(tomorrow))
  const own = care.isLess && care.isHurt ? [today, ...(nextLong ? [nextLong] : [])] : []
  const ofRaces = care.races.flatMap((race) => daysUntil(today, lastEasyDay(race)))
  const dates = new Set([...ahead, ...own, ...ofRaces])
  return easedOf(kept, glance, [...dates].sort(), care)
}

function careFor(world: World, kept: KeptPlan, asked: Pick<Care, 'races' | 'isLess'>): Care {
  const { userId } = kept
  const injury = injuryOf(world, userId)
  return {
    isStopped: injury?.status === 'STOPPED',
    noRunOn: mayRunWith(injuriesOf(world, userId)) ? null : todayOf(world, userId),
    isHurt: injury !== undefined,
    ...asked,
  }
}

/** What else stands on these days stays. */
function dayChanges(world: World, kept: KeptPlan, eased: readonly EasedSession[]): DayChange[] {
  const diary = diaryOf(world, kept.userId)
  const dates = [...new Set(eased.map(({ date }) => date))]
  return dates.map((date) => {
    const open = openSessionsOn(diary, date)
    return {
      date,
      before: open.flatMap(({ details }) => details ?? []),
      after: open.flatMap((trainSet) => {
        const change = eased.find((one) => one.trainSet === trainSet)
        if (!change) return trainSet.details ?? []
        return change.after ? detailsOf(kept, weekOf(kept, date), change.after) : []
      }),
    }
  })
}

/** What the coach offers when the runner herself asks for less: in the next days, or in the week after this one */
export function easierDays(world: World, userId: number, isNextWeek = false): DayChange[] {
  const glance = glanceAt(world, userId)
  const { today } = glance
  const kept = planOn(world, userId, today)
  if (!kept) return []
  const care = careFor(world, kept, { races: [], isLess: true })
  const eased = isNextWeek
    ? easedOf(kept, glance, datesFrom(shiftDateKey(mondayOf(today), 7)), care)
    : easedSoon(kept, glance, care)
  return dayChanges(world, kept, eased)
}

// ---- Offered, and answered ----

interface Book {
  /** What the runner was shown; as soon as anything of it has changed, it has to be worked out anew. */
  shown: string | null
  /** Until when each reason rests */
  answered: ReadonlyMap<string, DateKey>
}
const books = worldPart('plan-adaptive', () => new Map<number, Book>())
const bookOf = (world: World, userId: number): Book =>
  books(world).get(userId) ?? { shown: null, answered: new Map() }

function situationOf(world: World, userId: number) {
  const glance = glanceAt(world, userId)
  const { today } = glance
  const kept = planOn(world, userId, today)
  if (!kept) return null
  const { answered } = bookOf(world, userId)
  const isNews = ({ about }: Signal) => (answered.get(about) ?? '') <= today
  const injury = injuryOf(world, userId)
  const signals = [...(injury ? [injurySignal(injury)] : []), ...signalsOfRuns(glance, kept)].filter(isNews)
  const races = racesBeside(world, kept, today).filter(
    (race) => firstEasyDay(race) <= lastDayAhead(today) && isNews(raceSignal(race, today)),
  )
  const eased = easedSoon(kept, glance, careFor(world, kept, { races, isLess: signals.length > 0 }))
  const meant = races.filter((race) => eased.some((one) => one.race === race))
  return { today, kept, signals: [...signals, ...meant.map((race) => raceSignal(race, today))], eased }
}
type Situation = NonNullable<ReturnType<typeof situationOf>>

const inShort = (sessions: readonly TrainSetDetails[]): string =>
  sessions
    .map((details) => {
      const km = details.raceGoalId && shortNumber(treeDistanceKm(details.trainTask))
      return km ? `比赛 ${km} 公里` : describeDaySessions({ sessions: [plannedAs(details)] })
    })
    .join(' · ') || '休息'

const daysShown = (world: World, { kept, eased }: Situation) =>
  dayChanges(world, kept, eased).map(({ date, before, after }) => ({
    date,
    beforeSummary: inShort(before),
    afterSummary: inShort(after),
    restDay: !after.length,
  }))

export function adaptiveState(world: World, userId: number) {
  const situation = situationOf(world, userId)
  if (!situation?.signals.length) return { trigger: null, pending: null }
  const { kept, eased, today } = situation
  const signals = situation.signals.map(({ code, title, detail }) => ({ code, title, detail }))
  const summaryLine = signals.map(({ title }) => title).join('，')
  const days = daysShown(world, situation)
  const restDays = new Set(days.flatMap(({ date, restDay }) => (restDay ? date : [])))
  return {
    trigger: { eligible: days.length > 0, planId: kept.id, summaryLine, signals },
    pending:
      bookOf(world, userId).shown === JSON.stringify(days)
        ? {
            planId: kept.id,
            status: days.length ? 'PENDING' : 'NO_CHANGE',
            headline: summaryLine,
            coachRationale: days.length ? whatWasEased(eased, today, restDays) : null,
            signals,
            days,
          }
        : null,
  }
}

export function proposeEasing(world: World, userId: number) {
  const situation = situationOf(world, userId)
  const shown = situation && JSON.stringify(daysShown(world, situation))
  books(world).set(userId, { ...bookOf(world, userId), shown })
  return adaptiveState(world, userId)
}

export function answerEasing(world: World, userId: number, isWanted: boolean): DateKey[] {
  const situation = situationOf(world, userId)
  if (!situation) return []
  const { kept, signals, eased, today } = situation
  const changes = isWanted && adaptiveState(world, userId).pending ? dayChanges(world, kept, eased) : []
  if (isWanted && !changes.length) return []
  if (isWanted) {
    const reason = signals.map(({ title }) => title).join('，')
    changeDays(world, userId, changes, { source: 'ADAPTIVE', reason })
  }
  // Who rests today because it hurts may have to rest tomorrow, too.
  const isForToday = isWanted && !mayRunWith(injuriesOf(world, userId))
  const soon = shiftDateKey(today, isForToday ? 1 : QUIET_DAYS)
  const answered = new Map(bookOf(world, userId).answered)
  // Who keeps to the plan before a race has decided that for this race.
  for (const { about, until = soon } of signals) answered.set(about, isWanted ? soon : until)
  books(world).set(userId, { shown: null, answered })
  return changes.map(({ date }) => date)
}
