import type { ActivityFeedback } from '../../src/lib/api/activity-feedback.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { worldPart } from '../world.ts'
import { isRun, type Activity } from '../runs/activity.ts'
import { diaryOf } from './diary.ts'
import { round } from '../numbers.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'

/** From 1 to 10, by how high the heart rate rose, and by how much the load exceeded the usual one */
function effortOf({ item: { summary }, usualLoad }: Activity): number {
  const load = summary?.avgTrainLoad || 1
  const length = Math.max(0, Math.log2(load / (usualLoad || load)))
  return Math.min(10, Math.max(1, round(9 * (summary?.effortScore ?? 0.4) - 1 + length)))
}

const isCutShort = ({ item }: Activity) => (item.summary?.completePercentage ?? 100) < 70

function answersTo(activity: Activity): ActivityFeedback {
  const perceivedEffort = effortOf(activity)
  const asPlanned = perceivedEffort > 6 ? 'HARD' : perceivedEffort > 3 ? 'OK' : 'EASY'
  return {
    exists: true,
    completionFeeling: isCutShort(activity) ? 'FAILED' : asPlanned,
    perceivedEffort,
    painPresent: false,
    painKind: null,
    painSeverity: null,
    painLocations: null,
    painImpact: null,
    illnessPresent: false,
    note: null,
  }
}

/** Where it hurt: badly on the latest run that was cut short, and slightly on one run before and one after it */
const SORE_SPOTS: Partial<Record<SampleName, string>> = { runner: '右膝', member: '右小腿' }
const slightPain = { painPresent: true, painKind: 'STABBING', painSeverity: 1, painImpact: 'NONE' }
const strongPain = { ...slightPain, painSeverity: 2, painImpact: 'STOPPED' }

const RUNS_WITH_FEEDBACK = 120

function addSampleFeedback(
  name: SampleName,
  runs: readonly Activity[],
  feedback: Map<number, ActivityFeedback>,
) {
  const spot = SORE_SPOTS[name]
  const worst = spot ? runs.map(isCutShort).lastIndexOf(true) : -Infinity
  runs.forEach((run, index) => {
    const pain = { [worst - 2]: slightPain, [worst]: strongPain, [worst + 1]: slightPain }[index]
    feedback.set(run.item.trainResult.id, {
      ...answersTo(run),
      ...(pain && { ...pain, painLocations: [spot!] }),
    })
  })
}

const painOf = ({ painPresent, painSeverity }: ActivityFeedback) =>
  painPresent ? 1 + (painSeverity ?? 0) : 0

/** Of several activities that count as one: the first one's answers, with the worst pain and all places that hurt */
export function feedbackOnAll(told: readonly ActivityFeedback[]): ActivityFeedback {
  const [first] = told
  const byPain = [...told].sort((one, other) => painOf(other) - painOf(one))
  const { painPresent, painKind, painSeverity, painImpact } = byPain[0]!
  const places = new Set(byPain.flatMap(({ painLocations }) => painLocations ?? []))
  const notes = told.flatMap(({ note }) => note ?? [])
  return {
    ...first!,
    painPresent,
    painKind,
    painSeverity,
    painImpact,
    painLocations: places.size ? [...places] : null,
    illnessPresent: told.some(({ illnessPresent }) => illnessPresent) || first!.illnessPresent,
    note: notes.join('\n') || null,
  }
}

/** How activities felt, by their ids */
export const feedbackByActivity = worldPart('activity-feedback', (world) => {
  const all = new Map<number, ActivityFeedback>()
  const known = new Set<SampleName>()
  /** The feedback of a sample runner is generated when it is first needed. */
  function withOwners(activityId: number) {
    const ownerId = runnerOfActivity(activityId)
    const name = people(world).get(ownerId)?.name as SampleName
    if (sampleId[name] === ownerId && SAMPLE_RUNNERS[name] && !known.has(name)) {
      known.add(name)
      const runs = diaryOf(world, ownerId).activities.filter(isRun)
      // The latest run has none, so that the app asks about it.
      addSampleFeedback(name, runs.slice(-RUNS_WITH_FEEDBACK, -1), all)
    }
    return all
  }
  return {
    get: (activityId: number) => withOwners(activityId).get(activityId),
    has: (activityId: number) => withOwners(activityId).has(activityId),
    set: (activityId: number, feedback: ActivityFeedback) => withOwners(activityId).set(activityId, feedback),
  }
})
