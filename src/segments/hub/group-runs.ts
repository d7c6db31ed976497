import { SEGMENTS, trainingSegmentApi } from '@/lib/api/segments'
import { teamTrainingApi, teamTrainingKey } from '@/lib/api/team-training'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { changed, readNow } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { detectGroupRuns } from '@/training/together/group-runs'

/** Ways that teammates have run together become segments; the service is told of each once. */

const LAST_DAYS = 30

const told = new Set<string>()
onAccountChange(() => told.clear())

/** Answers whether a segment came of it. */
async function tellRunsOf(teamId: number, today: DateKey): Promise<boolean> {
  const days = { dateFrom: shiftDateKey(today, -LAST_DAYS), dateTo: today }
  const { trainResults, teamTrainSets } = await readNow(
    teamTrainingKey(teamId, days.dateFrom, days.dateTo),
    () => teamTrainingApi.getTeamSchedule(teamId, days),
  )
  let hasChanged = false
  for (const run of detectGroupRuns(trainResults ?? [], teamTrainSets ?? [])) {
    const key = `${teamId}:${run.key}`
    if (run.activityType !== 'RUN' || !run.routePolyline || told.has(key)) continue
    told.add(key)
    try {
      const { data } = unwrapEnvelope(await trainingSegmentApi.discoverGroupRun(teamId, run.activityIds))
      hasChanged ||= data.created > 0 || data.reused > 0
    } catch {
      told.delete(key)
    }
  }
  return hasChanged
}

export async function discoverTeamGroupRuns(teamIds: readonly number[], today: DateKey) {
  const results = await Promise.allSettled(teamIds.map((id) => tellRunsOf(id, today)))
  if (results.some((result) => result.status === 'fulfilled' && result.value)) await changed(SEGMENTS)
}
