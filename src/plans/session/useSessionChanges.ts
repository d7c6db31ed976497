import { RefusedError } from '@/lib/requests/envelope'
import { planKeys, planSkeletonApi } from '@/lib/api/generated-plans'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { parsePlanSkeleton } from '@/lib/api/plan-skeleton'
import { cacheAnswer, readOnce } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import type { UnsavedWork } from '@/lib/form'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { loadPlan } from '@/training/plan/shown'
import { isSameSession, sessionAt, type PlanSessionRef } from '@/training/plan/session-ref'

const FAILED = '修改失败，请重试'
const TEXTS = {
  'plan-session-not-found': '未找到该课，请刷新后重试',
  'plan-session-not-editable': '该课暂不支持修改',
  'plan-session-invalid': '请检查分段距离与组数',
  'plan-skeleton-not-found': '未找到该课表',
}

/** Caches the changed plan if the service sent it, and reads again everything that may show the change. */
async function cachePlan({ planId, date }: PlanSessionRef, result: unknown) {
  const skeleton = parsePlanSkeleton(result)
  if (skeleton) {
    const cached = await readOnce(planKeys.plan(planId), () => loadPlan(planId))
    await cacheAnswer({ ...cached, skeleton }, ...planKeys.plan(planId))
  }
  void invalidateTraining({ days: [date] })
}

interface OpenedSession {
  sessionRef: PlanSessionRef
  session: AiPlanSession
}

/** Changes one session of a plan, or restores it. `save` and `restoreSession` resolve to whether that was done. */
export function useSessionChanges(
  opened: () => OpenedSession,
  editor?: {
    form: Pick<UnsavedWork, 'useWrite'>
    /** What to change in the session as it is stored now; null changes nothing. */
    changesTo: (stored: AiPlanSession) => Promise<object | null>
  },
) {
  const edit = (editor?.form ?? { useWrite }).useWrite(
    ({ planId, date, index }: PlanSessionRef, changes: object) =>
      planSkeletonApi.editSession(planId, { date, index, ...changes }),
    {
      failed: FAILED,
      texts: TEXTS,
      async overLatest(changed, changes) {
        const { data } = await loadPlan(changed.planId)
        const found = sessionAt(data.skeleton, changed)
        if (!found || !isSameSession(found.session, opened().session))
          throw new RefusedError('plan-session-not-found')
        const latest = editor ? await editor.changesTo(found.session) : changes
        return latest && [changed, latest]
      },
    },
  )

  async function change(changes: object, done: string): Promise<boolean> {
    const { sessionRef: changed } = opened()
    const answer = await edit.write(changed, changes)
    if (!answer) return false
    const followed = (answer.data?.pendingRefreshed ?? 0) > 0
    toast.success(followed ? `${done}，日历已同步` : done)
    await cachePlan(changed, answer.data?.planResultJson)
    return true
  }

  return {
    isSending: edit.isSending,
    save: (changes: object) => change(changes, '已修改'),
    /** Restores what the coach had planned. */
    restoreSession: () => change({ restoreCoach: true }, '已还原'),
  }
}
