import { onSignOut, runnerId } from './session'
import { isRecord } from './checks'
import { readStoredJson, writeStored } from './storage'

/**
 * What waits on this device for the same runner's return: after a reload, a crash or an expired session, for a day if
 * nothing else is said. Signing out removes it. A visitor's words wait in their own tab only.
 */
const PREFIX = 'klvr.kept.v1'
const KEPT_MS = 24 * 3_600_000

const keyOf = (runner: number | null, name: string) => `${PREFIX}.${runner}.${name}`
const areaOf = (runner: number | null) => (runner === null ? 'session' : 'local')

/** Pages that close after the goodbye must leave nothing. */
let saidGoodbye: number | null = null

/** Answers whether it is kept. */
export function keep(name: string, value: unknown, runner = runnerId.value, days = 1): boolean {
  if (runner !== null && runner === saidGoodbye && runner !== runnerId.value) return false
  return writeStored(keyOf(runner, name), JSON.stringify({ at: Date.now(), days, value }), areaOf(runner))
}

export const dropKept = (name: string, runner = runnerId.value) =>
  writeStored(keyOf(runner, name), null, areaOf(runner))

/** What is kept under names that begin like this */
export function keptNames(beginning: string): string[] {
  const start = keyOf(runnerId.value, beginning)
  const past = start.length - beginning.length
  try {
    const store = runnerId.value === null ? sessionStorage : localStorage
    return Object.keys(store).flatMap((key) => (key.startsWith(start) ? [key.slice(past)] : []))
  } catch {
    return []
  }
}

/** Undefined when nothing waits. */
export function readKept(name: string): unknown {
  const stored = readStoredJson(keyOf(runnerId.value, name), areaOf(runnerId.value))
  if (!isRecord(stored) || typeof stored.at !== 'number') return undefined
  if (Date.now() - stored.at < KEPT_MS * (Number(stored.days) || 1)) return stored.value
  dropKept(name)
  return undefined
}

/**
 * So begin the keys that tell of whoever was signed in, though they don't say who. What this device was asked or set to
 * (`…dismissed…`, text size, consents) tells nothing of a person and stays.
 */
const OF_LAST_RUNNER = [
  'strivon.plan.raceAiStrategy.v1:',
  'klvr.calendarExport.labelEdits.v1',
  'klvr.team-workspace.',
  'garmin_device_bound',
  'klvr_garmin_analytics_attempt_v1',
  'klvr.ai.feedback.briefNudgeDismissedAt',
  'klvr.ai.feedback.tooLongVotes',
  'klvr.apple-health.last-auto-sync-at',
  'klvr.oauth.last-answered',
  'klvr.onboarding.pending-registration',
  'klvr_pending_app_url',
]
/** Of the service worker; satellite pictures show where somebody runs. */
const PICTURES = 'klvr-static-images'

function clearKeys(isTheirs: (key: string) => boolean) {
  try {
    for (const store of [localStorage, sessionStorage]) {
      for (const key of Object.keys(store).filter(isTheirs)) store.removeItem(key)
    }
  } catch {
    // A blocked store has kept nothing.
  }
}

onSignOut((runner) => {
  saidGoodbye = runner
  const criteria = `klvr.plan.criteria.${runner}`
  const beginnings = [keyOf(runner, ''), ...OF_LAST_RUNNER]
  const isTheirs = (key: string) =>
    key === criteria || beginnings.some((beginning) => key.startsWith(beginning))
  clearKeys(isTheirs)
  globalThis.caches?.delete(PICTURES).catch(() => {})
})

/** The account is gone, and with it whatever this device was set to for its runner. */
export function forgetRunner(runner: number) {
  clearKeys((key) => key.split(/[.:]/).includes(String(runner)))
}
