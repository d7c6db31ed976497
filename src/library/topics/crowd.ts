import type { ConfirmedTopic } from '@/lib/api/library'
import { businessCodeOf } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { readStoredJson, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'

/** Readers teach the library their words. Whatever a reader answered or passed over isn't asked again on this device. */

const STORED_AS = 'klvr.libraryCrowd.dismissed.v1'
const KEPT = 400

/** Two to twenty characters that are no address */
export function isCrowdPhrase(text: string): boolean {
  const { length } = text.replaceAll(/\s/g, '')
  return length >= 2 && length <= 20 && !/[@:/]/.test(text)
}

export const crowdTermKey = (phrase: string) => `term|${phrase.replaceAll(/\s/g, '').toLowerCase()}`

/** The oldest first */
function answered(): string[] {
  const stored = readStoredJson(STORED_AS)
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []
}

export const isCrowdDismissed = (key: string) => answered().includes(key)

export function rememberCrowdDismissed(key: string) {
  const keys = [...answered().filter((one) => one !== key), key]
  writeStored(STORED_AS, JSON.stringify(keys.slice(-KEPT)))
}

// ---- The answer ----

/** Enough was answered today, or it isn't asked any more: that is no failure, the question only goes. */
const ENDS = ['crowd-daily-limit', 'crowd-not-asked']
const FAILED = '没记上，请稍后再试'

export const answeringCrowd = (end: () => void) => ({
  failed: FAILED,
  quiet: true,
  onFailed(failure: unknown) {
    if (ENDS.includes(businessCodeOf(failure))) end()
    else toast.error(resolveErrorText(failure, FAILED))
  },
})

// ---- What a chapter is about ----

/** So long its end has to stay in view before anybody is asked. */
export const CROWD_DWELL_MS = 3000
export const CROWD_MAX_PICKS = 2
const FIRST_CHOICES = 12
const MOST_LINES = 2

export const crowdTagKey = (title: string, chapter: number | null) => `tag|${title}|${chapter ?? 'overview'}`

export const crowdTagQuestion = (name: string, isGuide = false) =>
  `${isGuide ? '这份导读' : '这一章'}主要讲的是不是「${name}」？`

/** What most readers say */
export const crowdConfirmedLines = (confirmed: readonly ConfirmedTopic[] | null | undefined): string[] =>
  (confirmed ?? [])
    .filter(({ name, users }) => name && users > 0)
    .sort((one, other) => other.users - one.users)
    .slice(0, MOST_LINES)
    .map(({ name, users }) => `「${name}」· 由 ${users} 位书友确认`)

/** A third one is refused. */
export function toggleCrowdPick(picks: readonly string[], key: string): string[] {
  if (picks.includes(key)) return picks.filter((one) => one !== key)
  return picks.length < CROWD_MAX_PICKS ? [...picks, key] : [...picks]
}

export const visibleCrowdChoices = <T>(choices: readonly T[] | null | undefined, isExpanded: boolean) =>
  (choices ?? []).slice(0, isExpanded ? Infinity : FIRST_CHOICES)
