/*
 * Runs a chain of awaited steps before a plan job starts: consent, the profile's pace anchor, then
 * the request itself. A false result stops the chain at the anchor; true covers every other end,
 * so it doesn't prove that a job was started.
 */
import { useAiConsent } from '@/lib/account/consent'
import type { PlanRequest } from '@/lib/api/generated-plans'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'
import { readOnce } from '@/lib/requests/read'
import { trackEvent } from '@/lib/telemetry'
import { usePlanJob } from '../making/plan-job'
import { hasPaceAnchor } from './usePaceAnchorResult'

const submittedProps = (request: PlanRequest) => ({
  raceProject: request.raceProject,
  raceDate: request.raceDate,
  goal: request.goal,
  goalWeeks: request.goalWeeks,
  weeklyDays: request.weeklyTrainableDays,
  weekdayCount: request.availableWeekdays?.length ?? 0,
  hasTargetPace: request.targetPaceSecPerKm !== undefined,
  effort: request.reasoningEffort ?? 'low',
})

/**
 * Sends the request if the runner gives consent. Returns false, without sending it, only if the profile lacks what all
 * paces are calculated from.
 */
export function usePlanSubmit(request: () => PlanRequest) {
  const job = usePlanJob()
  const { ensureAiConsent } = useAiConsent()

  return async function submit(): Promise<boolean> {
    if (!(await ensureAiConsent())) return true
    // A failed read gives undefined, which skips the anchor check instead of blocking the runner.
    const profile = await readOnce(profileKey, athleteProfileApi.getCurrentProfile).catch(() => undefined)
    if (profile !== undefined && !hasPaceAnchor(profile)) return false
    // Built only after the waits, and once, so that the job and the event get the same request.
    const wanted = request()
    if (await job.start(wanted)) trackEvent('plan_submitted', submittedProps(wanted))
    return true
  }
}
