/*
 * Gathers the runner's settings from several requests and from this device into one object of
 * switches, and saves such an object again. Saving takes the edited settings and those that were
 * shown, and compares them to find which sharing switches were turned. Teams carry their original
 * level or scope beside isShown, so their changes show without the second object.
 */
import { isNotificationDigestEnabled, setNotificationDigestEnabled } from '@/inbox/digest'
import { requestDiscussionNotificationPermission } from '@/inbox/phone/permission'
import { useAiConsent } from '@/lib/account/consent'
import { answerWith, dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { injuryApi } from '@/lib/api/injuries'
import {
  heartRateAutoCorrectionApi,
  memberStatusSharingApi,
  teamSharingApi,
  trainingReminderPreferencesApi,
} from '@/lib/api/preferences'
import { teamVisibilityApi } from '@/lib/api/profile'
import { runnerId } from '@/lib/session'
import { analyticsSwitchOn, setAnalyticsEnabled } from '@/lib/telemetry'

/**
 * The settings as switches. Those in `PrivateSettings` are off until the runner switches them on, most others on until
 * they are switched off.
 */
export async function readSettings() {
  // If one of these reads fails, the whole call fails, so no switch is shown with a guessed value.
  // The consent is only refreshed here; its result isn't used.
  const [reminders, heartRate, body, profile, teams, injuries] = await Promise.all([
    dataOf(trainingReminderPreferencesApi.get()),
    dataOf(heartRateAutoCorrectionApi.get()),
    dataOf(memberStatusSharingApi.get()),
    dataOf(teamVisibilityApi.get(runnerId.value!)),
    dataOf(teamSharingApi.get()),
    dataOf(injuryApi.sharing()),
    useAiConsent().refreshAiConsent(),
  ])
  // Comparing with false makes a missing value count as on, also when there is no profile.
  const settings = {
    /** Always on at first. The phone asks for permission once the runner has confirmed. */
    tellsOfTalk: true,
    popsUpMessages: isNotificationDigestEnabled(runnerId.value!),
    asksFeeling: reminders.dailyFeedbackReminderEnabled !== false,
    correctsHeartRate: heartRate.heartRateAutoCorrectionEnabled !== false,
    sharesBody: body.memberStatusShared !== false,
    shareFitnessWithTeam: profile?.shareFitnessWithTeam !== false,
    shareStaminaWithTeam: profile?.shareStaminaWithTeam !== false,
    shareBestEffortsWithTeam: profile?.shareBestEffortsWithTeam !== false,
    sendsAnalytics: analyticsSwitchOn(),
    teams: teams.map((team) => ({
      ...team,
      isShown: team.level !== 'NONE',
    })),
    injuryTeams: injuries.teams.map((team) => ({ ...team, isShown: team.scope === 'TEAM' })),
    allowsAi: false,
  }
  return answerWith(settings)
}

/**
 * Derived from what is read, so a switch added there is known to saveSettings too.
 */
export type Settings = Awaited<ReturnType<typeof readSettings>>['data']

const CURVES = ['shareFitnessWithTeam', 'shareStaminaWithTeam', 'shareBestEffortsWithTeam'] as const

/**
 * Saves the settings. What team mates see is only sent if the runner changed it here, because it may have been changed
 * on another device since. Returns the names of the settings that weren't saved.
 */
export async function saveSettings(settings: Settings, shown: Settings): Promise<ApiEnvelope<string[]>> {
  // The two arguments must be separate objects, or no change would be found. This suits plain
  // switches; the team lists are compared entry by entry below.
  const isTurned = (name: keyof Settings) => settings[name] !== shown[name]
  const lost: string[] = []
  // Turns a failed request into an entry in the list, so that one failure neither rejects the save
  // nor hides the results of the others.
  const save = (name: string, answer: Promise<ApiEnvelope<unknown>>) =>
    dataOf(answer).catch(() => lost.push(name))

  // Analytics and the digest are set directly, outside save, so they never appear among the lost
  // names.
  setAnalyticsEnabled(settings.sendsAnalytics)
  setNotificationDigestEnabled(runnerId.value!, settings.popsUpMessages)
  // Not awaited, so an unanswered permission prompt doesn't hold up the save.
  if (settings.tellsOfTalk) void requestDiscussionNotificationPermission('settings')
  const curves = CURVES.filter(isTurned).map((name) => [name, settings[name]])
  // Only a team whose switch was turned is sent. One with a level other than NONE that stays shown
  // keeps that level, instead of being overwritten with FULL.
  const changedTeams = settings.teams.filter(({ level, isShown }) => isShown !== (level !== 'NONE'))
  const changedInjuryTeams = settings.injuryTeams.filter(
    ({ scope, isShown }) => isShown !== (scope === 'TEAM'),
  )
  // The first two are sent on every save, changed or not. A condition that is false just leaves
  // false in the list, which Promise.all accepts.
  await Promise.all([
    save('训练感受', trainingReminderPreferencesApi.update(settings.asksFeeling)),
    save('心率自动矫正', heartRateAutoCorrectionApi.update(settings.correctsHeartRate)),
    isTurned('sharesBody') && save('身体摘要', memberStatusSharingApi.update(settings.sharesBody)),
    curves.length > 0 &&
      save('队友能看到', teamVisibilityApi.patch(runnerId.value!, Object.fromEntries(curves))),
    ...changedTeams.map(({ teamId, teamName, isShown }) =>
      save(`${teamName} 的可见性`, teamSharingApi.update(teamId, isShown ? 'FULL' : 'NONE')),
    ),
    ...changedInjuryTeams.map(({ teamId, teamName, isShown }) =>
      save(`公开给 ${teamName}`, injuryApi.setSharing(teamId, isShown)),
    ),
  ])
  return answerWith(lost)
}
