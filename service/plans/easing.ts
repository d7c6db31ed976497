import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { standsForRace } from '../../src/training/entries/plan-entries.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import type { Glance } from '../figures/glance.ts'
import { openOn } from '../figures/plan.ts'
import { dayText, shortNumber } from '../figures/words.ts'
import type { PlanSession } from '../maker/records.ts'
import { easyStretch, runOf } from '../maker/runs.ts'
import { plannedAs } from '../runs/plan-sessions.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { dayIn } from './changes.ts'
import { isRace } from './day-changes.ts'
import type { KeptPlan } from './library.ts'

/** What becomes of a plan's sessions when the runner has to do less, and how that is told */

export interface Care {
  /** No training at all */
  isStopped: boolean
  /** The day on which the body allows no run, whatever else may be trained */
  noRunOn: DateKey | null
  isHurt: boolean
  /** Whether anything but a race asks for less */
  isLess: boolean
  /** The runner's own, beside the plan */
  races: readonly TrainSet[]
}

export interface EasedSession {
  date: DateKey
  trainSet: TrainSet
  before: PlanSession
  /** Null where nothing takes its place */
  after: PlanSession | null
  /** The reason, where it isn't that less has to be done */
  race: TrainSet | null
}

// ---- Around a race ----

/** A long race asks for rested legs a week ahead, a short one for three days; afterwards the legs want theirs. */
const LONG_RACE_KM = 15
const EASY_DAYS = { long: { before: 7, after: 3 }, short: { before: 3, after: 1 } }
/** From then on every run is a short one. */
const LAST_DAYS = 2
const SHORT_RUN_KM = 5

const easyDaysOf = ({ details }: TrainSet) =>
  EASY_DAYS[treeDistanceKm(details?.trainTask) > LONG_RACE_KM ? 'long' : 'short']

export const firstEasyDay = (race: TrainSet): DateKey => shiftDateKey(race.date, -easyDaysOf(race).before)
export const lastEasyDay = (race: TrainSet): DateKey => shiftDateKey(race.date, easyDaysOf(race).after)

// ---- Sessions ----

const isLong = ({ purpose }: PlanSession) => purpose.startsWith('长距离')
const isKeyRun = ({ details }: TrainSet, { activityType }: PlanSession) =>
  details?.planKeySession === true && activityType === 'RUN'

const EASED = { key: 0.7, long: 0.8, longWithCare: 0.6 }

/** Repeats become an easy run, the long run a shorter one. */
function easyRun(session: PlanSession, km: number, { plan, threshold }: KeptPlan, coachIntent: string) {
  const frame = { bands: plan.paceBandTable, threshold }
  return runOf([easyStretch(km, frame, 'work')], frame, {
    sessionRole: 'SUPPORT',
    slot: session.slot,
    purpose: isLong(session) && km > SHORT_RUN_KM ? '长距离' : '有氧跑',
    coachIntent,
  })
}

const intentAround = (race: TrainSet, date: DateKey) =>
  date < race.date ? '腿留给比赛' : '刚比完，慢慢跑开，累就走'

/** The same session where it may stay */
function easedSession(trainSet: TrainSet, before: PlanSession, kept: KeptPlan, care: Care) {
  const { date } = trainSet
  const { isStopped, noRunOn, isHurt, isLess, races } = care
  const isRun = before.activityType === 'RUN'
  if (isStopped || (isRun && date === noRunOn)) return { after: null, race: null }
  const race =
    races.find((one) => date === one.date) ??
    races.find((one) => date >= firstEasyDay(one) && date <= lastEasyDay(one)) ??
    null
  if (date === race?.date) return { after: null, race }
  if (!race && !isLess) return { after: before, race }
  const km = before.distanceKm ?? 0
  const isKey = isKeyRun(trainSet, before)
  const intent = isHurt ? '全程能聊天，一疼就停' : race ? intentAround(race, date) : '全程能聊天，宁慢勿快'
  if (race && isRun && date >= shiftDateKey(race.date, -LAST_DAYS))
    return isKey || km > SHORT_RUN_KM
      ? { after: easyRun(before, Math.min(km, SHORT_RUN_KM), kept, intent), race }
      : { after: before, race }
  if (!isKey) return { after: before, race }
  const share = !isLong(before) ? EASED.key : isHurt || race ? EASED.longWithCare : EASED.long
  return { after: easyRun(before, Math.round(km * share), kept, intent), race }
}

/** What of the plan is still to do: neither done nor left out, and no race */
function openOf({ userId, trainSetIds }: KeptPlan, glance: Glance, dates: readonly DateKey[]): TrainSet[] {
  const { trainSets } = diaryOf(glance.world, userId)
  return dates.flatMap((date) => {
    const open = new Set(openOn(glance, date).map(({ plan }) => plan.id))
    return trainSets.filter(
      (one) => one.date === date && open.has(one.id) && trainSetIds.has(one.id) && !standsForRace(one),
    )
  })
}

export const easedOf = (
  kept: KeptPlan,
  glance: Glance,
  dates: readonly DateKey[],
  care: Care,
): EasedSession[] =>
  openOf(kept, glance, dates).flatMap((trainSet) => {
    const before = plannedAs(trainSet.details!)
    const { after, race } = easedSession(trainSet, before, kept, care)
    return after === before ? [] : [{ date: trainSet.date, trainSet, before, after, race }]
  })

export const longRunAmong = (
  kept: KeptPlan,
  glance: Glance,
  dates: readonly DateKey[],
): DateKey | undefined =>
  openOf(kept, glance, dates).find((one) => {
    const session = plannedAs(one.details!)
    return isKeyRun(one, session) && isLong(session)
  })?.date

/** Those that the plan wasn't made with, as long as the legs have to be spared for them or after them */
export const racesBeside = (world: World, kept: KeptPlan, today: DateKey): TrainSet[] =>
  diaryOf(world, kept.userId).trainSets.filter(
    (one) =>
      isRace(one) &&
      lastEasyDay(one) >= today &&
      !one.details?.planSkipped &&
      !dayIn(kept.first, one.date)?.sessions.some(({ purpose }) => purpose === '比赛'),
  )

// ---- In words ----

function changeText({ date, trainSet, before, after, race }: EasedSession, restDays: ReadonlySet<DateKey>) {
  if (!after) return race ? '只跑比赛' : restDays.has(date) ? '休息' : '不跑步'
  const [from, to] = [before, after].map(({ distanceKm = 0 }) => shortNumber(distanceKm))
  if (isLong(before)) return `的长距离从 ${from} 公里减到 ${to} 公里`
  return isKeyRun(trainSet, before) ? '的强度课换成轻松跑' : `的轻松跑减到 ${to} 公里`
}

/** 周三、周五的强度课换成轻松跑；今天的长距离从 28 公里减到 17 公里。 On `restDays` nothing is left to do. */
export function whatWasEased(
  eased: readonly EasedSession[],
  today: DateKey,
  restDays: ReadonlySet<DateKey>,
): string {
  const told = new Map<string, Set<string>>()
  for (const change of eased) {
    const text = changeText(change, restDays)
    told.set(text, (told.get(text) ?? new Set()).add(dayText(change.date, today)))
  }
  return `${Array.from(told, ([text, days]) => [...days].join('、') + text).join('；')}。`
}
