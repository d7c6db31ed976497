/**
 * Everything that the client stores on a device, and when it is removed. Nothing can be stored under other keys. Braces
 * stand for a part that varies; `{runner}` is the owner's id.
 */

/**
 * Not removed with a runner's data: settings and state of the device, what was shown, asked or done on it, and values
 * that their own code removes.
 */
const STAYS = [
  'coros-workout-sent:{draft}',
  'groups.segment',
  'klvr.activity-share.look',
  'klvr.ai-floating-ball.hovering',
  'klvr.ai-floating-ball.patrol',
  'klvr.ai-floating-ball.position',
  'klvr.ai-pipo.hello.v1',
  'klvr.ai.depth',
  'klvr.ai.harness.enabled',
  'klvr.ai.harness.exportVisible',
  'klvr.ai.harness.traceId',
  'klvr.ai.model',
  'klvr.ai.reasoningEffort',
  'klvr.androidUpdateDismissedVersion',
  'klvr.appWeb.v1',
  'klvr.calendar.wide-view',
  'klvr.calendarExport.theme.v1',
  'klvr.calendarExport.view.v1',
  'klvr.deviceBindingHandoff',
  'klvr.display.colorMode',
  'klvr.display.fontScale',
  'klvr.firstLaunchPrivacyVersion',
  'klvr.followed-links',
  'klvr.inMiniProgram',
  'klvr.incentivePoster.style.v2',
  'klvr.landingLocale',
  'klvr.legalConsentGiven',
  'klvr.library.cardStyle.v1',
  'klvr.member-drawer.expanded',
  'klvr.miniProgramShareVersion',
  'klvr.planRatingDeclinedUpTo',
  'klvr.planShare.{link}',
  'klvr.records.view.v1',
  'klvr.review.context',
  'klvr.session.browser',
  'klvr.share.cardTheme',
  'klvr.shelfReader.settings',
  'klvr.signup-poster.style',
  'klvr.team.calendarGuide.v1',
  'klvr.team.calendarMode',
  'klvr.team.calendarSpan',
  'klvr.teamInjuryCard.collapsed.{team}',
  'klvr_analytics_device_id_v1',
  'klvr_analytics_enabled_v1',
  'klvr_analytics_queue_v1',
  'klvr_discussion_notifications_enabled',
  'klvr_discussion_notifications_prompted',
  'pending_logout',
  'strivon.injuryDraft.{draft}',
  'strivon.trainingPrimer.hintSeen',
  'strivon:stale-chunk-reload-at',
  'team.overview.mode',
] as const

export const STORAGE_KEYS = {
  /** Removed with the account: what a runner chose, saw or was asked on this device. It stays after a sign-out. */
  account: [
    'dm.runTogether.dismissed.{runner}',
    'growthLevelSeen.{runner}',
    'klvr.aiConsentGranted:{runner}:{version}',
    'klvr.beta-group.dismissed.{runner}',
    'klvr.calendar.parted.v1:{runner}',
    'klvr.clipboard.first-access.{runner}',
    'klvr.closed-session-link.{runner}.{session}',
    'klvr.feeling-prompt.{runner}.{activity}',
    // Only the ids of the service's import jobs
    'klvr.import.unfinished.{runner}',
    'klvr.notification-digest.disabled.{runner}',
    'klvr.notification-digest.popped-through.{runner}',
    'klvr.onboarding.gate-skipped.{runner}',
    'klvr.settings-confirm.dismissed-this-session:{runner}',
    'klvr.startup.claim-days.{runner}',
    'klvr.training-reminders.profile-dismissed.{runner}',
    'klvr_anchor_notice_dismissed_v1:{runner}',
    'klvr_home_ai_dismissed_v1:{runner}:{what}',
  ],
  /** Removed at sign-out: personal data. Most of it is still there after an expired session. */
  signOut: [
    'auth_token',
    'garmin_device_bound',
    'klvr.apple-health.last-auto-sync-at',
    'klvr.ai.feedback.briefNudgeDismissedAt',
    'klvr.ai.feedback.tooLongVotes',
    // From earlier versions: questions that weren't sent to the coach yet, and conversations with him
    'klvr.ai.sendQueue.v1',
    'klvr_ai_chat_v1',
    'klvr.calendarExport.labelEdits.v1',
    'klvr.chatBackground.v1.{runner}:{chat}',
    // From earlier versions, whose key didn't contain the runner
    'klvr.chatBackground.v1.{chat}',
    'klvr.display-preferences',
    // Each entry says for how many days it is valid.
    'klvr.kept.v1.{runner}.{name}',
    'klvr.library.share-teams',
    'klvr.libraryCrowd.dismissed.v1',
    'klvr.oauth.last-answered',
    'klvr.onboarding.pending-registration',
    'klvr.plan.criteria.{runner}',
    'klvr.schedule.invalidate.v1',
    'klvr.team-workspace.{runner}.last-team-id',
    'klvr.team-workspace.{team}.section',
    'klvr_garmin_analytics_attempt_v1',
    'klvr_pending_app_url',
    'strivon.plan.raceAiStrategy.v1:{plan}',
    'strivon:opens-for',
    'userInfo',
    '{vendor}_oauth_state',
  ],
} as const

/** Caches of the service worker. Satellite pictures show where somebody runs, so they are removed at sign-out. */
export const STORED_CACHES = {
  stays: ['klvr-app-shell', 'klvr-fonts', 'klvr-precache-v1'],
  signOut: ['klvr-static-images'],
} as const

/** Databases of files that wait to be sent. Their own code removes the files, for instance at sign-out. */
export const STORED_DATABASES = ['strivon-import', 'strivon-outbox'] as const

export type StorageLifetime = keyof typeof STORAGE_KEYS

type Filled<Row extends string> = Row extends `${infer Before}{${string}}${infer After}`
  ? `${Before}${string}${Filled<After>}`
  : Row
export type StorageKey = Filled<(typeof STAYS | (typeof STORAGE_KEYS)[StorageLifetime])[number]>
