import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { teamTrainingApi, teamTrainingKey } from '@/lib/api/team-training'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { invalidate, readOnce } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { whenIdle } from '@/lib/when-idle'
import { groupRunsByAndBy, type GroupRun } from '@/training/together/group-runs'

/** Ways that teammates have run together become segments; the service is told of each once. */

const LAST_DAYS = 30

const told = new Set<string>()
onAccountChange(() => told.clear())

/** Answers whether a segment came of it. */
async function tell(teamId: number, run: GroupRun): Promise<boolean> {
  const key = `${teamId}:${run.key}`
  if (run.activityType !== 'RUN' || !run.routePolyline || told.has(key)) return false
  told.add(key)
  try {
    const { data } = unwrapEnvelope(await trainingSegmentApi.discoverGroupRun(teamId, run.activityIds))
    return data.created > 0 || data.reused > 0
  } catch {
    told.delete(key)
    return false
  }
}

async function tellRunsOf(teamId: number, today: DateKey): Promise<boolean> {
  const days = { dateFrom: shiftDateKey(today, -LAST_DAYS), dateTo: today }
  const { trainResults, teamTrainSets } = await readOnce(
    teamTrainingKey(teamId, days.dateFrom, days.dateTo),
    () => teamTrainingApi.getTeamSchedule(teamId, days),
  )
  let hasChanged = false
  for (const runs of groupRunsByAndBy(trainResults ?? [], teamTrainSets ?? [])) {
    for (const run of runs) if (await tell(teamId, run)) hasChanged = true
    // A month of a large team is a fifth of a second.
    await new Promise<void>((goOn) => whenIdle(goOn))
  }
  return hasChanged
}

export async function discoverTeamGroupRuns(teamIds: readonly number[], today: DateKey) {
  const results = await Promise.allSettled(teamIds.map((id) => tellRunsOf(id, today)))
  if (results.some((result) => result.status === 'fulfilled' && result.value)) await invalidate(SEGMENTS_KEY)
}
