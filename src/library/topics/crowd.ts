import type { ConfirmedTopic } from '@/lib/api/library'
import { businessCodeOf } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { readStoredJson, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'

/**
 * Asks readers which words mean a topic, and what chapters are about. The device remembers the last `KEPT` questions
 * that were closed, and doesn't ask them again.
 */

const STORED_AS = 'klvr.libraryCrowd.dismissed.v1'
const KEPT = 400

/** Two to twenty characters, not counting spaces, and none of `@`, `:` and `/`, which addresses contain */
export function isCrowdPhrase(text: string): boolean {
  const { length } = text.replaceAll(/\s/g, '')
  return length >= 2 && length <= 20 && !/[@:/]/.test(text)
}

export const crowdTermKey = (phrase: string) => `term|${phrase.replaceAll(/\s/g, '').toLowerCase()}`

/** The oldest first */
function dismissedKeys(): string[] {
  const stored = readStoredJson(STORED_AS)
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []
}

export const isCrowdDismissed = (key: string) => dismissedKeys().includes(key)

export function rememberCrowdDismissed(key: string) {
  const keys = [...dismissedKeys().filter((one) => one !== key), key]
  writeStored(STORED_AS, JSON.stringify(keys.slice(-KEPT)))
}

// ---- The answer ----

/**
 * The runner has answered enough today, or the question is no longer asked. That isn't a failure, so the question just
 * disappears.
 */
const ENDS = ['crowd-daily-limit', 'crowd-not-asked']
const FAILED = '没记上，请稍后再试'

export const crowdWriteOptions = (end: () => void) => ({
  failed: FAILED,
  quiet: true,
  onFailed(failure: unknown) {
    if (ENDS.includes(businessCodeOf(failure))) end()
    else toast.error(resolveErrorText(failure, FAILED))
  },
})

// ---- What a chapter is about ----

/** How long the end of a chapter has to stay in view before the runner is asked */
export const CROWD_DWELL_MS = 3000
export const CROWD_MAX_PICKS = 2
const FIRST_CHOICES = 12
const MAX_LINES = 2

export const crowdTagKey = (title: string, chapter: number | null) => `tag|${title}|${chapter ?? 'overview'}`

export const crowdTagQuestion = (name: string, isGuide = false) =>
  `${isGuide ? '这份导读' : '这一章'}主要讲的是不是「${name}」？`

/** The topics confirmed by the most readers */
export const crowdConfirmedLines = (confirmed: readonly ConfirmedTopic[] | null | undefined): string[] =>
  (confirmed ?? [])
    .filter(({ name, users }) => name && users > 0)
    .sort((one, other) => other.users - one.users)
    .slice(0, MAX_LINES)
    .map(({ name, users }) => `「${name}」· 由 ${users} 位书友确认`)

/** Adds or removes a pick; once there are `CROWD_MAX_PICKS`, no other is added. */
export function toggleCrowdPick(picks: readonly string[], key: string): string[] {
  if (picks.includes(key)) return picks.filter((one) => one !== key)
  return picks.length < CROWD_MAX_PICKS ? [...picks, key] : [...picks]
}

export const visibleCrowdChoices = <T>(choices: readonly T[] | null | undefined, isExpanded: boolean) =>
  (choices ?? []).slice(0, isExpanded ? Infinity : FIRST_CHOICES)
