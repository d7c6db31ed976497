import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { MadePlan } from '../plan-maker/plan.ts'
import { currentSamplePlan, sessionsOn } from './earlier-plans.ts'
import { seededRandom, type Random } from '../random.ts'
import { utcOffsetOn } from '../clock.ts'
import { HABITS, PHASE_KM, phaseOf, raceMetresIn, type Outcome, type SampleRunner } from './runners.ts'
import type { WatchFlaws } from './outing.ts'
import { sessionFor, type Session, type SessionKind } from './sessions.ts'
import { teamSessionFor } from './with-team.ts'

/** One session of a runner: what was intended, and what came of it */
export interface PlannedOuting {
  date: DateKey
  session: Session
  /** Seconds per kilometre */
  threshold: number
  /** The offset of the runner's time zone from UTC, in seconds */
  utcOffset: number
  /** There are two sessions on this day. */
  isDouble: boolean
  isPlanned: boolean
  outcome: Outcome
  watch: WatchFlaws
  /** A runner's sessions in a week share one generator; a team's session has its own. */
  random: Random
  /** The id of the team's session, if it was one */
  teamSession?: number
  /**
   * The runner trained with their team instead. Random numbers are still drawn for this session, or the rest of the
   * week would change.
   */
  isGivenUp?: boolean
}

type Setback = 'ill' | 'injured'

/** From this week on, nobody is ill or injured by chance. */
const WELL_SINCE = -9

function setbacksOf({ weeks }: SampleRunner, random: Random): Map<number, Setback> {
  const setbacks = new Map<number, Setback>()
  for (let week = 10 - weeks; week < WELL_SINCE; week++) {
    if (random.chance(0.035)) setbacks.set(week, 'ill')
    if (!random.chance(0.009)) continue
    const healed = Math.min(WELL_SINCE, week + random.whole(3, 6))
    for (; week < healed; week++) setbacks.set(week, 'injured')
  }
  return setbacks
}

const HOLIDAYS = [
  ['02-08', '02-14'],
  ['10-01', '10-07'],
] as const
const isHoliday = (date: DateKey) =>
  HOLIDAYS.some(([from, to]) => date.slice(5) >= from && date.slice(5) <= to)

function outcomeOf(kind: SessionKind, date: DateKey, setback: Setback | undefined, random: Random): Outcome {
  const chance = random.next()
  const isRace = kind === 'race'
  if (setback === 'ill') return isRace || chance < 0.85 ? 'missed' : 'cut short'
  if (isRace) return 'done'
  if (chance < (isHoliday(date) ? 0.45 : 0.05)) return 'missed'
  return chance > 0.95 ? 'cut short' : 'done'
}

const SEASONS = ['冬季', '春季', '夏季', '秋季']

function raceName(metres: number, date: DateKey): string {
  if (metres > 40_000) return `${SEASONS[Math.floor((Number(date.slice(5, 7)) % 12) / 3)]}马拉松`
  if (metres > 20_000) return '环湖半程马拉松'
  return metres > 5000 ? '滨江 10 公里赛' : '体育场 5000 米赛'
}

/** Done without having been planned */
const SPONTANEOUS = new Set<SessionKind>(['warmup', 'ride', 'parkRace'])

function* weekOf(
  runner: SampleRunner,
  userId: number,
  week: number,
  monday: DateKey,
  form: number,
  setback: Setback | undefined,
  plan: MadePlan | undefined,
) {
  const life = Math.min(1, (week + runner.weeks - 1) / (runner.weeks - 1))
  const threshold = Number((runner.threshold(life) * (1.05 - 0.05 * form)).toFixed(1))
  const phase = setback === 'injured' ? 'injured' : phaseOf(runner, week)
  const weekKm = runner.weekKm(life) * PHASE_KM[phase]
  const raceMetres = raceMetresIn(runner, week)
  for (const [weekday, day] of HABITS[runner.habit][phase].entries()) {
    const date = shiftDateKey(monday, weekday)
    const race = raceMetres ? { metres: raceMetres, name: raceName(raceMetres, date) } : undefined
    const instead = runner.replacements?.[`${week}:${weekday}`]
    const kinds: SessionKind[] = [instead ?? day ?? []].flat()
    const asked = instead || kinds.includes('race') ? undefined : sessionsOn(plan, date)
    const sessions = asked ?? kinds.map((kind) => sessionFor(kind, { weekKm, week, threshold, race }))
    const joint = race && kinds.includes('race') ? null : teamSessionFor(userId, week, weekday)
    const isDouble = sessions.length > 1
    for (const session of sessions)
      yield { date, weekday, session, threshold, isDouble, isGivenUp: joint !== null }
    if (joint)
      yield { date, weekday, session: joint.session, threshold, isDouble: false, teamSession: joint.id }
  }
}

/** Starts with the first week that was recorded. `monday` is this week's. */
export function* plannedOutingsOf(
  runner: SampleRunner,
  userId: number,
  monday: DateKey,
  zone: string,
): Generator<PlannedOuting> {
  const setbacks = setbacksOf(runner, seededRandom(userId))
  const { from: firstPlanned = Infinity, to: lastWeek = runner.until ?? 0 } = runner.planned ?? {}
  const plan = currentSamplePlan(runner, monday)
  /** 1 after steady training. A week of illness or injury lowers it quickly; it recovers more slowly. */
  let form = 1
  for (let week = 1 - runner.weeks; week <= lastWeek; week++) {
    const random = seededRandom(userId * 4099 + week)
    const setback = setbacks.get(week)
    form = setback ? Math.max(0, form - 0.2) : form + (1 - form) * 0.18
    const weekStart = shiftDateKey(monday, week * 7)
    const utcOffset = utcOffsetOn(weekStart, zone)
    for (const { weekday, ...meant } of weekOf(runner, userId, week, weekStart, form, setback, plan)) {
      if (meant.teamSession) {
        const ownRandom = seededRandom(userId * 8209 + meant.teamSession)
        const outcome = ownRandom.chance(0.1) ? 'cut short' : 'done'
        yield { ...meant, utcOffset, isPlanned: false, outcome, watch: {}, random: ownRandom }
        continue
      }
      const { kind } = meant.session
      const chance = outcomeOf(kind, meant.date, setback, random)
      const day = `${week}:${weekday}`
      const outcome = runner.recentOutcomes?.[`${day}:${kind}`] ?? runner.recentOutcomes?.[day] ?? chance
      const watch = runner.watches?.[day] ?? {}
      const isPlanned = week >= firstPlanned && !SPONTANEOUS.has(kind)
      yield { ...meant, utcOffset, isPlanned, outcome, watch, random }
    }
  }
}
