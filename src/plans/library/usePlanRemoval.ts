import { answerWith, businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { aiPlanApi, planKeys, type PlanVersion } from '@/lib/api/generated-plans'
import { cacheAnswer } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { showDefaultPlan } from '@/training/plan/shown'
import { versionsOfArc } from '@/training/plan/versions'

async function removeAll(versions: readonly PlanVersion[]) {
  for (const { id } of versions) {
    try {
      unwrapEnvelope(await aiPlanApi.deleteGeneratedPlan(id))
    } catch (failure) {
      // It has already been removed, for instance on another device.
      if (businessCodeOf(failure) !== 'generated-plan-not-found') throw failure
    }
  }
  return answerWith(null)
}

/** Removes a plan with all its blocks and versions, and its unfinished sessions in the calendar. */
export function usePlanRemoval() {
  const { write, isSending } = useWrite(removeAll, {
    failed: '删除失败，请重试',
    // Some of the versions may have been removed.
    onFailed: () => invalidateTraining(),
  })
  async function removePlan(version: PlanVersion, all: readonly PlanVersion[], shownId: number | null) {
    const removed = versionsOfArc(all, version)
    if (!(await write(removed))) return
    // Updates the list first, so that nothing reads a removed plan again.
    await cacheAnswer(
      all.filter((one) => !removed.includes(one)),
      ...planKeys.versions,
    )
    if (removed.some(({ id }) => id === shownId)) showDefaultPlan()
    void invalidateTraining()
    toast.success('已删除；日历里这份计划还没练的课一并撤掉了，练过的保留')
  }
  return { removePlan, isRemoving: isSending }
}
