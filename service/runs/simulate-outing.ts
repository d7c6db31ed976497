import type { Random } from '../random.ts'
import type { CourseName } from './courses.ts'
import type { PlannedOuting } from './occasions.ts'
import type { Outing, OutingStep, WatchFlaws } from './outing.ts'
import type { SampleRunner } from './runners.ts'
import { isRepeats, USUAL_START, type Session, type SessionKind } from './sessions.ts'

/** Turns a session into what was actually done: when, where, in which weather, and never exactly as intended. */

const COURSES: Partial<Record<SessionKind, CourseName[]>> = {
  recovery: ['riverside', 'park', 'northBank'],
  easy: ['riverside', 'bridges', 'northBank', 'park', 'streets'],
  long: ['longBridges', 'wholeRiver', 'lake'],
  strides: ['riverside', 'northBank'],
  intervals: ['bridges', 'riverside'],
  together: ['track'],
  cruise: ['riverside'],
  repeats: ['track'],
  shortRepeats: ['track'],
  tempo: ['riverside', 'bridges', 'northBank'],
  activation: ['park'],
  ride: ['wholeRiver', 'lake'],
}

/** Null for the treadmill and the gym */
function courseFor({ kind, course }: Session, heat: number, random: Random): CourseName | null {
  if (course) return course
  const isIndoors = (kind === 'easy' || kind === 'tempo') && random.chance(0.03 + 0.08 * heat)
  const courses = COURSES[kind]
  return courses && !isIndoors ? random.pick(courses) : null
}

const gymSteps = (share: number, random: Random): OutingStep[] =>
  Array.from({ length: Math.round(10 * share) }, () => ({
    role: 'WORK',
    effort: random.between(0.38, 0.62),
    metres: 0,
    seconds: random.whole(215, 260),
  }))

function runSteps({ kind, parts }: Session, share: number, threshold: number, random: Random): OutingStep[] {
  const isRace = kind === 'race'
  const form = 1 + random.normal() * (isRace || parts.length > 1 ? 0.005 : 0.008)
  return parts.flatMap((part): OutingStep[] => {
    if (!isRepeats(part)) {
      const { role, effort, metres = (part.seconds! * 1000 * effort) / threshold } = part
      // Nobody stops exactly at the planned distance, and a watch always measures more than a race's official length.
      const more = isRace ? metres * 0.004 : random.between(-20, 260)
      return [{ role, effort: effort * form, metres: Math.round((metres + more) * share) }]
    }
    const times = Math.max(1, Math.round(part.times * share))
    return Array.from({ length: times }, (_, rep) =>
      part.steps.map(({ role, effort, metres = 0, seconds }) => ({
        role,
        effort: effort * form * (1 + (rep - times / 2) * 0.0022 + random.normal() * 0.003),
        metres: Math.round(metres * (1.003 + random.normal() * 0.004)),
        ...(seconds && { seconds: seconds + random.whole(-4, 6) }),
      })),
    ).flat()
  })
}

/** How long a team waits for latecomers */
const WAITS_MINUTES = 2

/** These start at their usual time, even for runners with a starting time of their own. */
const ARRANGED = new Set<SessionKind>(['warmup', 'parkRace', 'together'])

/**
 * In seconds after midnight. On days with two sessions, an easy run moves from the evening to the morning, unless the
 * runner has a starting time of their own.
 */
function startOf(
  { kind, clock }: Session,
  isDouble: boolean,
  startsAt: number | undefined,
  random: Random,
): number {
  if (clock) {
    const [hour, minute] = clock.split(':').map(Number) as [number, number]
    return (hour * 60 + minute + WAITS_MINUTES) * 60 + random.whole(0, 40)
  }
  if (kind === 'race') return USUAL_START.race * 60 + random.whole(5, 90)
  const usual = isDouble && kind === 'easy' ? USUAL_START.recovery : USUAL_START[kind]
  const [minute, early, late] =
    startsAt === undefined || ARRANGED.has(kind) ? [usual, -18, 24] : [startsAt, -6, 6]
  return (minute + random.whole(early, late)) * 60 + random.whole(0, 59)
}

/** At the car, then across town with a red light */
const DRIVE_HOME: OutingStep[] = [
  { metres: 0, seconds: 74 },
  { metres: 700, seconds: 76 },
  { metres: 0, seconds: 27 },
  { metres: 1900, seconds: 143 },
].map((stretch) => ({ ...stretch, role: 'WORK', effort: 0, continues: true }))

/** The steps as the watch measures them */
function recorded(steps: OutingStep[], { reach = 1, drivesHome }: WatchFlaws): OutingStep[] {
  const measured = steps.map((step) => ({
    ...step,
    effort: step.effort * reach,
    metres: Math.round(step.metres * reach),
  }))
  return drivesHome ? [...measured, ...DRIVE_HOME] : measured
}

/** For each month from January: 0 for cool, 1 for the hottest */
const HEAT = [0, 0, 0, 0, 0.3, 0.7, 1, 0.95, 0.5, 0.1, 0, 0]

export function simulateOuting(occasion: PlannedOuting, { body, startsAt }: SampleRunner): Outing {
  const { date, session, threshold, utcOffset, isDouble, outcome, watch, random } = occasion
  const heat = HEAT[Number(date.slice(5, 7)) - 1]!
  const share = outcome === 'cut short' ? random.between(0.5, 0.72) : 1
  const steps = recorded(
    session.sport === 'STRENGTH' ? gymSteps(share, random) : runSteps(session, share, threshold, random),
    watch,
  )
  const metres = steps.reduce((sum, step) => sum + step.metres, 0)
  const course = courseFor(session, heat, random)
  const [part] = session.parts
  const isRace = session.kind === 'race' || session.kind === 'parkRace'
  return {
    seed: random.whole(1, 2 ** 31),
    sport: session.sport,
    startedAt:
      Date.parse(`${date}T00:00Z`) + (startOf(session, isDouble, startsAt, random) - utcOffset) * 1000,
    utcOffset,
    steps,
    route: course && { course, metres },
    threshold,
    body,
    heat,
    watch,
    ...(isRace && part && !isRepeats(part) && { raceMetres: part.metres }),
  }
}
