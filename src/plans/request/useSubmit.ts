import { ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import type { PlanRequest } from '@/lib/api/generated-plans'
import { athleteProfileApi, profileKey, type AthleteProfile } from '@/lib/api/profile'
import { readNow } from '@/lib/requests/read'
import { trackEvent } from '@/lib/telemetry'
import { usePlanJob } from '../making/plan-job'

const isAnchored = (profile: AthleteProfile | null) =>
  profile?.planPaceAnchorReady ?? profile?.paceAnchorSource !== 'missing'

/** Asks for the plan once nothing stands in its way: her consent, and a time that all paces hang on. */
export function useSubmit(request: () => PlanRequest) {
  const job = usePlanJob()
  const { ensureAiConsent } = useAiConsent()
  const needsAnchor = ref(false)
  /** The profile lies open; what was asked for goes on by itself when it is saved. */
  const fillsProfile = ref(false)

  async function submit() {
    if (!(await ensureAiConsent())) return
    // An unread profile holds nobody up.
    const profile = readNow(profileKey, athleteProfileApi.getCurrentProfile)
    await goOn(await profile.catch(() => ({ planPaceAnchorReady: true })))
    fillsProfile.value = needsAnchor.value
  }

  async function goOn(profile: AthleteProfile | null) {
    needsAnchor.value = !isAnchored(profile)
    if (needsAnchor.value) return
    const wanted = request()
    if (!(await job.start(wanted))) return
    trackEvent('plan_submitted', {
      raceProject: wanted.raceProject,
      raceDate: wanted.raceDate,
      goal: wanted.goal,
      goalWeeks: wanted.goalWeeks,
      weeklyDays: wanted.weeklyTrainableDays,
      weekdayCount: wanted.availableWeekdays?.length ?? 0,
      hasTargetPace: wanted.targetPaceSecPerKm !== undefined,
      effort: wanted.reasoningEffort,
    })
  }

  return { submit, goOn, needsAnchor, fillsProfile }
}
