import { computed } from 'vue'
import { RefusedError } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { planKeys, planSkeletonApi } from '@/lib/api/generated-plans'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { parsePlanSkeleton } from '@/lib/api/plan-skeleton'
import { holdAnswer, readNow } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import type { Unsaved } from '@/lib/form'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { loadPlan } from '@/training/plan/shown'
import { sessionAt, type PlanSessionPlace } from '@/training/plan/place'

const FAILED = '修改失败，请重试'
const TEXTS = {
  'plan-session-not-found': '未找到该课，请刷新后重试',
  'plan-session-not-editable': '该课暂不支持修改',
  'plan-session-invalid': '请检查分段距离与组数',
  'plan-skeleton-not-found': '未找到该课表',
  'plan-day-not-adjusted': '当日未修改',
}

/** The plan is here before anybody reads it again; the calendar and every other view follow. */
async function takeOver({ planId, date }: PlanSessionPlace, result: unknown) {
  const skeleton = parsePlanSkeleton(result)
  if (skeleton) {
    const held = await readNow(planKeys.plan(planId), () => loadPlan(planId))
    await holdAnswer({ ...held, skeleton }, ...planKeys.plan(planId))
  }
  void trainingChanged({ days: [date] })
}

/** Changes one session of a plan, or takes back what was changed. Each answers whether it was done. */
export function useSessionChanges(place: () => PlanSessionPlace, form?: Pick<Unsaved, 'useWrite'>) {
  const edit = (form ?? { useWrite }).useWrite(
    ({ planId, date, index }: PlanSessionPlace, changes: object) =>
      planSkeletonApi.editSession(planId, { date, index, ...changes }),
    { failed: FAILED, texts: TEXTS },
  )
  const restoring = useWrite(
    ({ planId, date }: PlanSessionPlace) => planSkeletonApi.restoreDay(planId, date),
    {
      failed: '还原失败，请重试',
      texts: TEXTS,
    },
  )

  async function change(changes: object, done: string): Promise<boolean> {
    const changed = place()
    const answer = await edit.write(changed, changes)
    if (!answer) return false
    const followed = (answer.data?.pendingRefreshed ?? 0) > 0
    toast.success(followed ? `${done}，日历已同步` : done)
    await takeOver(changed, answer.data?.planResultJson)
    return true
  }

  return {
    isSending: computed(() => edit.isSending.value || restoring.isSending.value),
    save: (changes: object) => change(changes, '已修改'),
    /** The session as the coach planned it */
    restoreSession: () => change({ restoreCoach: true }, '已还原'),
    async restoreDay(): Promise<boolean> {
      const changed = place()
      const answer = await restoring.write(changed)
      if (!answer) return false
      toast.success('已还原，日历已同步')
      await takeOver(changed, answer.data)
      return true
    },
    /** As it stands at this moment; null, and a notice, when that can't be told. */
    async storedNow(): Promise<AiPlanSession | null> {
      try {
        const { data } = await loadPlan(place().planId)
        const found = sessionAt(data.skeleton, place())
        if (!found) throw new RefusedError('plan-session-not-found')
        return found.session
      } catch (failure) {
        toast.error(resolveErrorText(failure, FAILED, TEXTS))
        return null
      }
    },
  }
}
