import { computed } from 'vue'
import { trimmedText } from '@/lib/api/records'
import { useWrite } from '@/lib/api/write'
import { isRecord } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { restoreDays } from '@/plans/calendar/restore-days'
import { useNewestPlan } from '@/plans/shown'
import { trainingChanged } from '@/training/reading'
import type { DayChanges } from './day-changes'
import { readSessions, sessionsText } from './draft-session'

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
  const { newestId, newestPlan } = useNewestPlan({ when: () => changes()?.scope === 'PLAN' })
  const last = computed(() => lastChanges(newestPlan.value?.adjustments))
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

  const { write, isSending } = useWrite(restoreDays, {
    failed: '恢复失败，请重试',
    // Some of the days may be back.
    onFailed: () => trainingChanged(),
  })

  async function restore() {
    const dates = changed.value.map(({ date }) => date)
    if (newestId.value === null || !(await write(newestId.value, dates))) return
    toast.success('已恢复，课表同步更新')
    await trainingChanged({ days: dates })
  }
  return { canRestore: computed(() => changed.value.length > 0), isRestored, isRestoring: isSending, restore }
}
