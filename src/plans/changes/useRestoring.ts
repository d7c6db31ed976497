import { RefusedError } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { todayKey, type DateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { loadPlan } from '@/training/plan/shown'
import { planDayKey } from '@/training/plan/weeks'
import { invalidateTraining } from '@/training/reading'
import { restoreDays } from '../calendar/restore-days'
import { daysToRestoreTogether } from './history'

/** Restores each day with all days that `daysToRestoreTogether` names, unless one of them is over. */
async function restoreTogether(planId: number, dates: readonly DateKey[]) {
  const { weeks, adjustments } = (await loadPlan(planId)).data.skeleton
  const changed = weeks.flatMap(({ days }) => days.filter(({ originalDay }) => originalDay).map(planDayKey))
  const wanted = dates
    .map((date) => daysToRestoreTogether(date, adjustments).filter((day) => changed.includes(day)))
    .filter((days) => days.every((day) => day >= todayKey()))
  if (!wanted.length) throw new RefusedError('plan-day-in-past')
  return restoreDays(planId, [...new Set(wanted.flat())])
}

/** 恢复原版: restores days of a plan as the coach planned them */
export function useRestoring() {
  const { write, isSending: isRestoring } = useWrite(restoreTogether, {
    failed: '还原失败，请重试',
    texts: {
      'plan-day-in-past': '原来那天已过，还原不了',
      'plan-day-not-restorable': '比赛改了期，或这天已经练过，还原不了',
    },
    touches: (days) => [invalidateTraining({ days })],
    onFailed: () => invalidateTraining(),
  })
  /** Returns the restored days, or null if it failed. */
  async function restore(planId: number, dates: readonly DateKey[]) {
    const answer = await write(planId, dates)
    if (!answer) return null
    toast.success('已还原，日历已同步')
    return answer.data
  }
  return { restore, isRestoring }
}
