import { computed } from 'vue'
import { aiPlanApi, planSkeletonApi } from '@/lib/api/generated-plans'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { useRead } from '@/lib/api/read'
import { trimmedText } from '@/lib/api/records'
import { isRecord, positiveNumberOrNull } from '@/lib/checks'
import type { PaceBand } from '@/training/inputs/wheels'

/** The runner's own paces for every intensity, as their newest plan counts with them. */

/** Bands that are open at one end, such as all sprints, give nobody a pace to run. */
export const readPaceBandTable = (rows: unknown): PaceBand[] =>
  (Array.isArray(rows) ? rows : []).filter(isRecord).flatMap((row) => {
    const key = trimmedText(row.key) || trimmedText(row.zone)
    const zone = trimmedText(row.zone) || key
    const [fast, slow] = [positiveNumberOrNull(row.fast), positiveNumberOrNull(row.slow)]
    return zone && fast && slow ? [{ key, zone, name: trimmedText(row.name) || zone, fast, slow }] : []
  })

async function newestPlan() {
  const { data: versions } = unwrapEnvelope(await planSkeletonApi.listVersions(1))
  return versions[0] ? aiPlanApi.getGeneratedPlan(versions[0].id) : { code: 200, data: null }
}

/** Null until it is known; empty without a plan, and when it could not be read: nobody has to wait for it. */
export function usePaceBandTable() {
  const { data: plan, isError } = useRead(['pace-bands'], newestPlan)
  return computed(() =>
    plan.value === undefined && !isError.value
      ? null
      : readPaceBandTable(plan.value?.planResultJson?.paceBandTable),
  )
}
