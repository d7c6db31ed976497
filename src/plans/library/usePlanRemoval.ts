import { businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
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
      // Another device was quicker.
      if (businessCodeOf(failure) !== 'generated-plan-not-found') throw failure
    }
  }
  return { code: 200, data: null }
}

/** A long plan goes with all its blocks and versions, and with what waits of it in the calendar. */
export function usePlanRemoval() {
  const { write, isSending } = useWrite(removeAll, {
    failed: '删除失败，请重试',
    // Some of it may be gone.
    onFailed: () => invalidateTraining(),
  })
  async function removePlan(version: PlanVersion, all: readonly PlanVersion[], shownId: number | null) {
    const removed = versionsOfArc(all, version)
    if (!(await write(removed))) return
    // Before anybody reads one of them again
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
