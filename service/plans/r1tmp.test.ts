/*
 * Logs where the distances of sample plans disagree, for two sample people and each plan version
 * in their list. Every plan is looked at twice: as the API returns it, where the runs of a week
 * are added up and compared with the week's target, and as the service keeps it, where each run is
 * compared with the workout tree built for it. Nothing is asserted, so differences appear only in
 * the console.
 */
import { test } from 'vitest'
import { startOwnService } from '../../tests/support/own-service.ts'
import { callsOf } from '../../tests/support/people.ts'
import { parsePlanSkeleton } from '../../src/lib/api/plan-skeleton.ts'
import { sessionTotalKm } from '../../src/training/session/texts.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { planWithId } from './library.ts'
import { detailsOf } from './sessions.ts'
import { sampleId } from '../people.ts'
import { sumOf } from '../../src/lib/checks.ts'
test('x', async () => {
  const service = await startOwnService()
  for (const who of ['runner','veteran'] as const) {
  const call = callsOf(service, who)
  const { data: versions } = await call<any[]>('GET', '/ai/plan-skeletons')
  for (const { id } of versions) {
    const { data } = await call<any>('GET', `/ai/generated-plans/${id}`)
    const kept = planWithId(service.world, sampleId[who], id)!
    for (const week of parsePlanSkeleton(data.planResultJson)!.weeks) {
      const runs = week.days.flatMap(({ sessions }) => sessions ?? []).filter((s) => s.activityType === 'RUN')
      const sum = sumOf(runs.map((s) => sessionTotalKm(s) ?? 0))
      if (Math.abs(sum - week.targetKm!) > 0.051) console.log(who, id, 'week', week.week, week.targetKm, sum)
    }
    // The tree needs the kept plan, because detailsOf takes the saved record and its week.
    for (const week of kept.plan.weeks) for (const day of week.days) for (const s of day.sessions) {
      if (s.activityType !== 'RUN') continue
      const tree = treeDistanceKm(detailsOf(kept, week, s).trainTask)
      const km = sessionTotalKm(s as any) ?? 0
      if (Math.abs(tree - km) > 0.004) console.log(who, id, day.date, s.purpose, km, tree, JSON.stringify(s.segments!.map(x=>[x.segmentRole,x.distanceKm,x.repeat,x.recovery?.distanceKm])))
    }
  }}
})
