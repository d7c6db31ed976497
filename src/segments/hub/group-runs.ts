import { ref, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { teamTrainingApi, teamTrainingKey } from '@/lib/api/team-training'
import { dataOf } from '@/lib/requests/envelope'
import { afterAllReads, invalidate, readOnce } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { whenIdle } from '@/lib/when-idle'
import { groupRunsInSteps, type GroupRun } from '@/training/together/group-runs'

/**
 * Routes that team mates have run together become segments. During one visit, a run is only sent again if sending it
 * failed.
 */

const LAST_DAYS = 30

const sent = new Set<string>()
onAccountChange(() => sent.clear())

/** Returns whether the service has now made or found a segment for the run. */
async function sendRun(teamId: number, run: GroupRun): Promise<boolean> {
  const key = `${teamId}:${run.key}`
  if (run.activityType !== 'RUN' || !run.routePolyline || sent.has(key)) return false
  sent.add(key)
  try {
    const data = await dataOf(trainingSegmentApi.discoverGroupRun(teamId, run.activityIds))
    return data.created > 0 || data.reused > 0
  } catch {
    sent.delete(key)
    return false
  }
}

async function sendRunsOf(teamId: number, today: DateKey): Promise<boolean> {
  const days = { dateFrom: shiftDateKey(today, -LAST_DAYS), dateTo: today }
  const { trainResults, teamTrainSets } = await readOnce(
    teamTrainingKey(teamId, days.dateFrom, days.dateTo),
    () => teamTrainingApi.getTeamSchedule(teamId, days),
  )
  let hasChanged = false
  for (const runs of groupRunsInSteps(trainResults ?? [], teamTrainSets ?? [])) {
    for (const run of runs) if (await sendRun(teamId, run)) hasChanged = true
    // Grouping a month of a large team takes 0.2 seconds, so the browser can do other work in between.
    await new Promise<void>((goOn) => whenIdle(goOn))
  }
  return hasChanged
}

async function discoverTeamGroupRuns(teamIds: readonly number[], today: DateKey) {
  const results = await Promise.allSettled(teamIds.map((id) => sendRunsOf(id, today)))
  if (results.some((result) => result.status === 'fulfilled' && result.value)) await invalidate(SEGMENTS_KEY)
}

/** Searching weeks of team runs waits until the teams are known and everything on the screen is loaded. */
export function useGroupRunSegments(teamIds: () => readonly number[] | undefined) {
  const today = useToday()
  const isRead = ref(false)
  afterAllReads(() => {
    isRead.value = true
  })
  watch(
    () => isRead.value && teamIds()?.join(),
    (isKnown) => {
      if (isKnown) whenIdle(() => discoverTeamGroupRuns(teamIds() ?? [], today.value))
    },
  )
}
