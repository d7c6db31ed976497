/*
 * Saves a new weekly target and compares the progress before and after it. The answer goes into
 * the cache that `tasks` reads, and a celebration goes into the shared `celebration`, with a toast
 * beside it.
 */
import { setDisplayPreference } from '@/lib/account/preferences'
import { growthApi, growthKeys } from '@/lib/api/growth'
import { cacheAnswer } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { getSessionEpoch } from '@/lib/session'
import { toast } from '@/lib/toast'
import { useGrowth } from '../reading'
import { celebration, detectGrowthCelebration, type GrowthCelebration } from './celebration'

const noticeOf = ({ kind, level, weekActiveDays, weekRhythmTargetDays }: GrowthCelebration) =>
  kind === 'level_up'
    ? `恭喜升级 Lv.${level}！`
    : `本周训练节奏 ${weekActiveDays}/${weekRhythmTargetDays} 天达成！`

/** Sets how many days a week the runner wants to train. A lower target may be reached at once, which is celebrated. */
export function useWeeklyTarget() {
  const { tasks } = useGrowth()
  const { write, isSending } = useWrite(growthApi.setRhythmTarget, {
    failed: '没改成，请重试',
    needsRecord: true,
  })

  async function updateWeeklyTarget(days: number) {
    // Both are taken before sending: `tasks` is about to be replaced, and the epoch shows whether
    // the session changed meanwhile. If it did, the answer belongs to another session and is
    // dropped.
    const [before, epoch] = [tasks.value ?? null, getSessionEpoch()]
    const answer = await write(days)
    if (!answer || epoch !== getSessionEpoch()) return
    await cacheAnswer(answer.data, ...growthKeys.tasks)
    setDisplayPreference('growthRhythmDays', days)
    const found = detectGrowthCelebration(before, answer.data, '周节奏目标调整')
    if (!found.celebration) return
    celebration.value = found.celebration
    // The toast uses the measured gain and leaves out a 0, even where the celebration shows 20
    // points.
    toast.success(`${noticeOf(found.celebration)}${found.gained ? `+${found.gained} 经验` : ''}`)
  }
  return { tasks, isSending, updateWeeklyTarget }
}
