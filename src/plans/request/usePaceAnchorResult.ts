import { computed, reactive, watch, type Ref } from 'vue'
import { athleteProfileApi, profileKey, type AthleteProfile } from '@/lib/api/profile'
import { isRecord } from '@/lib/checks'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { dataOf } from '@/lib/requests/envelope'
import { cacheAnswer } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import type { DateKey } from '@/lib/time'
import { buildProfilePayload, profileFormOf } from '@/profile/form'
import { PROFILE_ERROR_TEXTS } from '@/profile/rules'
import { estimateThresholdPace, PB_PACE_FACTORS, type BestTimeKey } from '@/training/ability/estimate'
import { formatClockDuration } from '@/training/format'
import { invalidateTraining } from '@/training/reading'

/** Whether the profile has what all paces are calculated from; true without a profile, so that nobody has to wait */
export const hasPaceAnchor = (profile: AthleteProfile | null | undefined) =>
  profile?.planPaceAnchorReady ?? profile?.paceAnchorSource !== 'missing'

const KEPT = 'plan-request-result'

/** The result that a plan needs if the profile has no pace anchor; `save` adds it to the profile. */
export function usePaceAnchorResult(
  profile: Readonly<Ref<AthleteProfile | null | undefined>>,
  today: Readonly<Ref<DateKey>>,
) {
  const kept = readSaved(KEPT)
  const result = reactive<{ distance: BestTimeKey | null; seconds: number | null }>({
    distance: null,
    seconds: null,
  })
  if (isRecord(kept) && typeof kept.seconds === 'number') {
    result.distance = PB_PACE_FACTORS.find(({ key }) => key === kept.distance)?.key ?? null
    result.seconds = result.distance && kept.seconds
  }
  watch(result, (typed) => saveForRunner(KEPT, typed))

  const isAsked = computed(() => !hasPaceAnchor(profile.value))
  const isMissing = computed(() => isAsked.value && !result.seconds)

  const { write, isSending, problem } = useWrite(
    async (distance: BestTimeKey, time: string) => {
      // Reads the profile again, so that nothing that was changed meanwhile is overwritten.
      const data = await dataOf(athleteProfileApi.getCurrentProfile())
      const stored = data ?? {}
      const form = { ...profileFormOf(stored, today.value), [distance]: time }
      return athleteProfileApi.upsertCurrentProfile(buildProfilePayload(form, stored))
    },
    {
      failed: '训练档案保存失败',
      texts: PROFILE_ERROR_TEXTS,
      quiet: true,
      needsRecord: 'empty-athlete-profile-response',
    },
  )

  /** False if the profile needs a result that is missing or can't be saved */
  async function save(): Promise<boolean> {
    if (!isAsked.value) return true
    const { distance, seconds } = result
    const answer = distance && seconds && (await write(distance, formatClockDuration(seconds)))
    if (!answer) return false
    await cacheAnswer(answer.data, ...profileKey)
    removeSaved(KEPT)
    void invalidateTraining()
    return true
  }

  return {
    result,
    isAsked,
    isMissing,
    isSending,
    problem,
    save,
    estimate: computed(() =>
      result.distance && result.seconds
        ? estimateThresholdPace({ [result.distance]: formatClockDuration(result.seconds) })
        : null,
    ),
  }
}
export type PaceAnchorResult = ReturnType<typeof usePaceAnchorResult>
