import { computed } from 'vue'
import { businessCodeOf, unwrapEnvelope } from '@/lib/api/envelope'
import { aiPlanApi, planSkeletonApi } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/api/read'
import { trimmedText } from '@/lib/api/records'
import { TRAINING } from '@/lib/api/schedule'
import { useWrite } from '@/lib/api/write'
import { isRecord } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import type { DayChanges } from './day-changes'
import { readSessions, sessionsText } from './draft-session'

async function newestPlan() {
  const { data: versions } = unwrapEnvelope(await planSkeletonApi.listVersions(1))
  return versions?.[0] ? aiPlanApi.getGeneratedPlan(versions[0].id) : { code: 200, data: null }
}

interface LastChange {
  isRestored: boolean
  /** What it left on the day */
  holds: string
}

/** By day; the plan tells its changes in the order of their time. */
function lastChanges(adjustments: unknown): Map<DateKey, LastChange> {
  const list = (Array.isArray(adjustments) ? adjustments : [])
    .filter(isRecord)
    .sort((a, b) => trimmedText(a.at).localeCompare(trimmedText(b.at)))
  return new Map(
    list.flatMap(({ source, days }) =>
      (Array.isArray(days) ? days : []).filter(isRecord).map(({ date, after }) => {
        const day = trimmedText(date).slice(0, 10)
        const holds = sessionsText(readSessions(isRecord(after) ? after.sessions : [], day))
        return [day, { isRestored: source === 'RESTORE', holds }] as const
      }),
    ),
  )
}

/**
 * Days of the plan come back as they were planned. The plan itself tells which have, so that another device, or a
 * reload, offers nothing twice.
 */
export function useRestoring(changes: () => DayChanges | null) {
  const { data: plan } = useRead([TRAINING, 'plan-adjustments'], newestPlan, {
    when: () => changes()?.scope === 'PLAN',
  })
  const last = computed(() => lastChanges(plan.value?.planResultJson?.adjustments))
  const days = computed(() => changes()?.days ?? [])
  /** Those that still hold what the draft put there */
  const changed = computed(() =>
    days.value.filter(({ date, after }) => {
      const change = last.value.get(date)
      return change && !change.isRestored && change.holds === sessionsText(after)
    }),
  )
  const isRestored = computed(
    () => days.value.length > 0 && days.value.every(({ date }) => last.value.get(date)?.isRestored),
  )

  async function restoreAll(planId: number, dates: readonly DateKey[]) {
    for (const date of dates) {
      try {
        unwrapEnvelope(await planSkeletonApi.restoreDay(planId, date))
      } catch (failure) {
        // It is as planned already.
        if (businessCodeOf(failure) !== 'plan-day-not-adjusted') throw failure
      }
    }
    return { code: 200, data: null }
  }
  const { write, isSending } = useWrite(restoreAll, {
    failed: '恢复失败，请重试',
    // Some of the days may be back.
    onFailed: () => trainingChanged(),
  })

  async function restore() {
    const dates = changed.value.map(({ date }) => date)
    if (!plan.value || !(await write(plan.value.id, dates))) return
    toast.success('已恢复，课表同步更新')
    await trainingChanged({ days: dates })
  }
  return { canRestore: computed(() => changed.value.length > 0), isRestored, isRestoring: isSending, restore }
}
