import { normalizeSportType } from '../../../src/training/workout/sport.ts'
import type { DateKey } from '../../../src/lib/time.ts'
import { activitiesOf, runOf, type Glance, type Run } from '../../figures/glance.ts'
import { isEasy, isHard, isLong, isRace, repsOf } from '../../figures/which-run.ts'
import { dayOf, isRun, type Activity } from '../../runs/activity.ts'
import type { FigureAsked, Kind } from '../reading/figure.ts'
import type { Period } from '../../figures/periods.ts'

/** Whose records these are, and as much of them as the asking one may see */
export interface Teller {
  glance: Glance
  userId: number
  /** 你, or the teammate's name */
  name: string
  activities: readonly Activity[]
  isOwn: boolean
}

export const ownRecords = (glance: Glance): Teller => ({
  glance,
  userId: glance.userId,
  name: '',
  activities: activitiesOf(glance),
  isOwn: true,
})

const KINDS: Record<Kind, (run: Run) => boolean> = {
  race: isRace,
  trail: ({ activity, entry }) =>
    entry.name.includes('越野') || /trail/i.test(activity.item.trainResult.activitySubType ?? ''),
  reps: (run) => repsOf(run).length > 0,
  long: (run) => isLong(run) && !isRace(run),
  easy: isEasy,
  tempo: (run) => isHard(run) && !isRace(run) && !repsOf(run).length,
  hills: ({ entry }) => entry.name.includes('坡'),
  hard: isHard,
}

/** Nobody's half marathon is measured to the metre. */
const NEAR = 0.05

const fitsDistance = ({ entry }: Run, { km, isAtLeast, turn }: FigureAsked): boolean => {
  if (!km) return true
  const ran = entry.distanceKm ?? 0
  return isAtLeast || turn === 'last' ? ran >= km * (1 - NEAR / 2) : Math.abs(ran / km - 1) < NEAR
}

const isIndoor = ({ item }: Activity) => /treadmill|indoor/i.test(item.trainResult.activitySubType ?? '')

export const within =
  ({ from, to }: Pick<Period, 'from' | 'to'>) =>
  ({ day }: { day: DateKey }) =>
    day >= from && day <= to

/** What the question is about, oldest first */
export function runsMeant(
  { activities, glance }: Teller,
  asked: FigureAsked,
  period: Pick<Period, 'from' | 'to'> | undefined = asked.periods[0],
): Run[] {
  const { sport, kind, isThis } = asked
  if (isThis) {
    const known = activities.find(({ item }) => item.trainResult.id === glance.activityId)
    return [known ?? activities.filter(isRun).at(-1)].flatMap((activity) => (activity ? runOf(activity) : []))
  }
  return activities
    .filter((activity) => !period || within(period)({ day: dayOf(activity) }))
    .filter(({ item }) => normalizeSportType(item.trainResult.activityType) === sport)
    .map(runOf)
    .filter(({ activity }) => !asked.isIndoor || isIndoor(activity))
    .filter((run) => (sport !== 'RUN' || !kind || KINDS[kind](run)) && fitsDistance(run, asked))
}
