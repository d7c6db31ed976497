import written from '../data/people.json'
import type { SampleName } from '../people.ts'
import { lineThrough, type Body } from '../fitness.ts'
import type { WatchFlaws } from './outing.ts'
import type { SessionKind } from './sessions.ts'

/** How a sample runner trains. Weeks are counted from the current one, which is 0. */
export interface SampleRunner {
  /** For how many weeks they have recorded their training */
  weeks: number
  /** Threshold pace in seconds per kilometre, from the first week (0) to the current one (1) */
  threshold: (life: number) => number
  weekKm: (life: number) => number
  body: Body
  habit: keyof typeof HABITS
  /** In minutes after midnight, for runners who usually start at the same time */
  startsAt?: number
  /** The week of the next race, the weeks between races, and the races' lengths in metres, from the next one back */
  races: { next: number; every: number; metres: number[] }
  /** For how many days an injury has kept them from training */
  restsFor?: number
  /** The last week in which they trained */
  until?: number
  /** The first and last week with planned sessions */
  planned?: { from: number; to: number }
  /** The plan for the next race: its length, and their weekly kilometres and longest run when they requested it */
  plan?: { weeks: number; usualKm: number; longestKm: number }
  /** Replaces the usual or planned session of a day, by `week:weekday` */
  replacements?: Record<string, SessionKind | SessionKind[]>
  /** Sessions that the watch recorded with flaws, by `week:weekday` */
  watches?: Record<string, WatchFlaws>
  /** Outcomes that aren't left to chance, by `week:weekday` or `week:weekday:kind` */
  recentOutcomes?: Record<string, Outcome>
}

/** `made up`: done on another day, so nobody can be sure which planned session it was */
export type Outcome = 'done' | 'cut short' | 'missed' | 'made up'

/** A runner whose threshold pace and weekly kilometres never change */
interface SteadyRunner extends Pick<SampleRunner, 'weeks' | 'body' | 'races'> {
  threshold: number
  weekKm: number
}

/** The session that several friends ran together, and the day after it */
const together: Partial<Record<string, SampleRunner['replacements']>> = {
  gaoming: { '-4:2': 'together', '-4:3': 'recovery' },
  tangguo: { '-4:2': 'together', '-4:3': 'recovery' },
}

const [EARLIEST, LATEST] = [320, 1200]
const GOLDEN = (Math.sqrt(5) - 1) / 2
/** In minutes after midnight, spread over the day, so that teammates only meet on purpose */
const ownHour = (place: number) => EARLIEST + Math.round((LATEST - EARLIEST) * ((place * GOLDEN) % 1))

const steadyRunners = Object.fromEntries(
  written.people.flatMap(({ name, trains }, place) => {
    if (!trains) return []
    const { threshold, weekKm, ...rest }: SteadyRunner = trains
    const habit = trains.habit as SampleRunner['habit']
    const startsAt = ownHour(place)
    const runner = { ...rest, habit, startsAt, threshold: () => threshold, weekKm: () => weekKm }
    return [[name, { ...runner, replacements: together[name] }]]
  }),
) as Partial<Record<SampleName, SampleRunner>>

export const SAMPLE_RUNNERS: Partial<Record<SampleName, SampleRunner>> = {
  ...steadyRunners,
  runner: {
    weeks: 161,
    threshold: lineThrough([0, 322], [0.15, 296], [0.4, 272], [0.7, 256], [1, 247]),
    weekKm: lineThrough([0, 24], [0.3, 42], [0.65, 60], [1, 78]),
    body: { restingHeartRate: 49, maxHeartRate: 189, kilograms: 53 },
    habit: 'keen',
    races: { next: 12, every: 14, metres: [42_195, 21_097, 10_000, 5000] },
    planned: { from: -58, to: 12 },
    plan: { weeks: 18, usualKm: 62, longestKm: 24 },
    // Her knee has hurt since Wednesday, `-1:2`, so Friday's session, `-1:4`, is an easy run.
    replacements: {
      '-5:6': 'parkRace',
      '-4:2': 'together',
      '-3:2': 'repeats',
      '-1:0': ['ride', 'strength'],
      '-1:4': 'easy',
      '-1:5': 'strides',
    },
    // Recordings that she can correct: a drive home, steps counted as heartbeats, short laps on the track
    watches: { '-1:6': { drivesHome: true }, '-1:4': { countsSteps: [3000, 6000] }, '-3:2': { reach: 0.97 } },
    recentOutcomes: {
      '-5:6': 'done',
      '-3:2': 'done',
      '-1:0': 'done',
      '-1:0:strength': 'missed',
      '-1:2': 'cut short',
      '-1:3': 'missed',
      '-1:4': 'done',
      '-1:5': 'made up',
      '-1:6': 'done',
      '0:3': 'made up',
    },
  },
  veteran: {
    weeks: 525,
    threshold: lineThrough([0, 285], [0.12, 252], [0.35, 226], [0.55, 219], [0.8, 224], [1, 231]),
    weekKm: lineThrough([0, 45], [0.2, 80], [0.5, 96], [1, 82]),
    body: { restingHeartRate: 44, maxHeartRate: 176, kilograms: 66 },
    habit: 'devoted',
    races: { next: 4, every: 12, metres: [21_097, 42_195, 5000, 10_000] },
    replacements: {
      '-2:5': 'cruise',
      '-3:2': 'shortRepeats',
      '-4:2': 'together',
      '-4:6': 'ultra',
      '-55:6': 'ultra',
    },
    watches: { '-1:6': { every: 8 }, '-1:3': { every: 35 }, '-3:3': { stumbles: true } },
    recentOutcomes: {
      '-4:6': 'done',
      '-3:2': 'done',
      '-3:3': 'done',
      '-2:5': 'done',
      '-1:3': 'done',
      '-1:6': 'done',
    },
  },
  captain: {
    weeks: 52,
    threshold: lineThrough([0, 246], [1, 238]),
    weekKm: lineThrough([0, 48], [1, 56]),
    body: { restingHeartRate: 47, maxHeartRate: 182, kilograms: 68 },
    habit: 'keen',
    races: { next: 12, every: 16, metres: [42_195, 10_000] },
  },
  admin: {
    weeks: 52,
    threshold: lineThrough([0, 292], [1, 279]),
    weekKm: lineThrough([0, 30], [1, 36]),
    body: { restingHeartRate: 54, maxHeartRate: 186, kilograms: 55 },
    habit: 'casual',
    races: { next: 12, every: 20, metres: [21_097, 10_000] },
  },
  member: {
    weeks: 52,
    restsFor: 4,
    threshold: lineThrough([0, 318], [1, 288]),
    weekKm: lineThrough([0, 18], [1, 34]),
    body: { restingHeartRate: 58, maxHeartRate: 194, kilograms: 74 },
    habit: 'casual',
    races: { next: 12, every: 18, metres: [21_097, 10_000] },
  },
  friend: {
    weeks: 52,
    threshold: lineThrough([0, 274], [1, 262]),
    weekKm: lineThrough([0, 34], [1, 40]),
    body: { restingHeartRate: 52, maxHeartRate: 188, kilograms: 52 },
    habit: 'casual',
    races: { next: 9, every: 15, metres: [10_000, 21_097] },
    replacements: { '-4:2': 'together', '-4:3': 'recovery' },
  },
  // Hasn't run for two months
  luoyi: {
    weeks: 31,
    until: -9,
    threshold: lineThrough([0, 330], [1, 306]),
    weekKm: lineThrough([0, 16], [1, 30]),
    body: { restingHeartRate: 57, maxHeartRate: 190, kilograms: 71 },
    habit: 'casual',
    races: { next: 15, every: 30, metres: [10_000] },
  },
  // Four weeks of records
  weilai: {
    weeks: 4,
    threshold: () => 312,
    weekKm: () => 28,
    body: { restingHeartRate: 56, maxHeartRate: 196, kilograms: 64 },
    habit: 'keen',
    races: { next: 12, every: 30, metres: [10_000] },
  },
  // Started last week
  rentian: {
    weeks: 2,
    threshold: () => 345,
    weekKm: () => 18,
    body: { restingHeartRate: 61, maxHeartRate: 192, kilograms: 78 },
    habit: 'casual',
    races: { next: 14, every: 30, metres: [5000] },
  },
}

// ---- Weeks, from Monday ----

type Day = SessionKind | SessionKind[] | null

const RACE_WEEK: Day[] = ['recovery', 'intervals', null, 'easy', 'activation', null, ['warmup', 'race']]

export const HABITS = {
  keen: {
    base: [null, 'recovery', 'repeats', 'hills', null, 'tempo', 'long'],
    build: ['recovery', 'easy', 'intervals', 'recovery', 'strength', 'tempo', 'long'],
    ease: ['ride', 'recovery', 'easy', 'strength', 'easy', 'strides', 'long'],
    taper: ['recovery', 'easy', 'intervals', null, 'easy', 'strides', 'easy'],
    race: RACE_WEEK,
    injured: [null, 'ride', 'strength', null, 'strength', 'ride', null],
  },
  casual: {
    base: [null, 'easy', null, 'tempo', null, null, 'long'],
    build: [null, 'easy', null, 'intervals', null, 'recovery', 'long'],
    ease: [null, 'recovery', null, 'easy', null, null, 'strides'],
    taper: [null, 'easy', null, 'tempo', null, null, 'easy'],
    race: [null, 'easy', null, 'activation', null, null, ['warmup', 'race']],
    injured: [null, null, 'strength', null, null, 'ride', null],
  },
  devoted: {
    base: ['recovery', ['easy', 'strength'], 'repeats', 'hills', ['easy', 'strength'], 'tempo', 'long'],
    build: ['recovery', ['easy', 'strength'], 'intervals', ['recovery', 'strength'], 'easy', 'tempo', 'long'],
    ease: ['recovery', 'easy', ['recovery', 'strength'], 'easy', 'recovery', 'strides', 'long'],
    taper: ['recovery', 'easy', 'intervals', 'recovery', 'easy', 'strides', 'easy'],
    race: RACE_WEEK,
    injured: ['strength', 'ride', null, 'strength', 'ride', null, 'ride'],
  },
} satisfies Record<string, Record<Phase, Day[]>>

type Phase = 'base' | 'build' | 'ease' | 'taper' | 'race' | 'injured'

/** Compared to the distance of a usual week */
export const PHASE_KM: Record<Phase, number> = {
  base: 0.86,
  build: 1,
  ease: 0.68,
  taper: 0.62,
  race: 0.72,
  injured: 0.5,
}

/** The length of the race in a week, in metres; null if there is none */
export function raceMetresIn({ races, weeks }: SampleRunner, week: number): number | null {
  const turn = (races.next - week) / races.every
  if (!Number.isInteger(turn) || turn < 0 || week < 12 - weeks) return null
  return races.metres[turn % races.metres.length]!
}

export function phaseOf(runner: SampleRunner, week: number): Phase {
  const isMarathonIn = (other: number) => (raceMetresIn(runner, other) ?? 0) > 30_000
  if (raceMetresIn(runner, week)) return 'race'
  if (raceMetresIn(runner, week - 1) || isMarathonIn(week - 2)) return 'ease'
  if (isMarathonIn(week + 1) || isMarathonIn(week + 2)) return 'taper'
  if ((runner.races.next - week) % 4 === 1) return 'ease'
  return (week + 50_000) % 5 === 2 ? 'base' : 'build'
}
