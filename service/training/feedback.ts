import type { ActivityFeedback } from '../../src/lib/api/activity-feedback.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { worldPart } from '../world.ts'
import { isRun, type Activity } from '../runs/activity.ts'
import { diaryOf } from './diary.ts'
import { round } from '../numbers.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'

/** Of ten: how hard the heart worked, and how much longer than usual it all took. */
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

/** What ended the latest run that was cut short, and was felt before and after it */
const SORE_SPOTS: Partial<Record<SampleName, string>> = { runner: '右膝', member: '右小腿' }
const slightPain = { painPresent: true, painKind: 'STABBING', painSeverity: 1, painImpact: 'NONE' }
const strongPain = { ...slightPain, painSeverity: 2, painImpact: 'STOPPED' }

const RUNS_TOLD_OF = 120

function tellOfRuns(name: SampleName, runs: readonly Activity[], told: Map<number, ActivityFeedback>) {
  const spot = SORE_SPOTS[name]
  const worst = spot ? runs.map(isCutShort).lastIndexOf(true) : -Infinity
  runs.forEach((run, place) => {
    const pain = { [worst - 2]: slightPain, [worst]: strongPain, [worst + 1]: slightPain }[place]
    told.set(run.item.trainResult.id, {
      ...answersTo(run),
      ...(pain && { ...pain, painLocations: [spot!] }),
    })
  })
}

/** How runs felt, by the activity's id. What is told of a painful run is read by injuries and the body's status too. */
export const feedbackOf = worldPart('activity-feedback', (world) => {
  const told = new Map<number, ActivityFeedback>()
  const known = new Set<SampleName>()
  /** What somebody told of their runs is thought of when the first of them is asked for. */
  function withOwners(activityId: number) {
    const ownerId = runnerOfActivity(activityId)
    const name = people(world).get(ownerId)?.name as SampleName
    if (sampleId[name] === ownerId && SAMPLE_RUNNERS[name] && !known.has(name)) {
      known.add(name)
      const runs = diaryOf(world, ownerId).activities.filter(isRun)
      // The newest waits to be told of.
      tellOfRuns(name, runs.slice(-RUNS_TOLD_OF, -1), told)
    }
    return told
  }
  return {
    get: (activityId: number) => withOwners(activityId).get(activityId),
    has: (activityId: number) => withOwners(activityId).has(activityId),
    set: (activityId: number, feedback: ActivityFeedback) => withOwners(activityId).set(activityId, feedback),
  }
})
