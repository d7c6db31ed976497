/*
 * Collects the reasons why a member needs attention, each with a weight, from open injuries, the
 * latest check-in, the last two runs and the age of the newest data. The texts and the score are
 * both derived from the same `reasonsOf` list, so they can't disagree as long as callers pass the
 * same `now`.
 */
import type { MemberStatus, OpenInjury } from '@/lib/api/status'
import { sumOf } from '@/lib/checks'
import { momentMillis } from '@/lib/time'

/** Why a member of a team needs attention, and how urgently. */

const FORTNIGHT_MS = 14 * 86_400_000
const MUCH_PAIN = 7

/**
 * Also serves as a marker: two functions below recognise the reason by comparing this text, so no
 * other reason may use it.
 */
export const STALE_ATTENTION_REASON = '两周没有任何数据'

interface Reason {
  text: string
  weight: number
}
/**
 * Weights are added up, so one urgent reason equals ten of the `SOON` ones.
 */
const URGENT = 100
const SOON = 10

/**
 * The first match wins, so an injury yields at most one reason: stopped and getting worse scores
 * 100, not 200.
 */
function injuryReason({ bodySite, status, trend, painScore }: OpenInjury): Reason | null {
  if (status === 'STOPPED') return { text: `停练 · ${bodySite}`, weight: URGENT }
  if (trend === 'WORSE') return { text: `${bodySite}在加重`, weight: URGENT }
  if ((painScore ?? 0) >= MUCH_PAIN) return { text: `${bodySite}疼痛 ${painScore} 分`, weight: URGENT }
  return status === 'REDUCED' ? { text: `减量练 · ${bodySite}`, weight: SOON } : null
}

/**
 * Relies on the newest runs coming first. Pain in either run hides illness and an unfinished run
 * in both.
 */
function runReason({ recentRuns }: MemberStatus): string | undefined {
  const runs = recentRuns.slice(0, 2)
  if (runs.some(({ painPresent }) => painPresent)) return '最近跑完报了疼'
  if (runs.some(({ illnessPresent }) => illnessPresent)) return '最近跑完报了不舒服'
  return runs.some(({ completionFeeling }) => completionFeeling === 'FAILED') ? '最近一次没跑完' : undefined
}

/** 0 if there has never been any data */
export const lastDataAt = ({ lastActivityAt, checkin }: MemberStatus) =>
  Math.max(...[lastActivityAt, checkin?.at].map((at) => momentMillis(at) || 0))

function reasonsOf(status: MemberStatus, now: number): Reason[] {
  const reasons = status.injuries.flatMap((injury) => injuryReason(injury) ?? [])
  // The check-in's age doesn't matter here; it counts until another one replaces it.
  if (status.checkin?.overall === 'HURT') reasons.push({ text: '打卡说有伤在身', weight: SOON })
  const ofRuns = runReason(status)
  if (ofRuns) reasons.push({ text: ofRuns, weight: SOON })
  // Without any data `lastDataAt` is 0, which makes the gap huge. Exactly 14 days is not yet
  // stale.
  if (now - lastDataAt(status) > FORTNIGHT_MS) reasons.push({ text: STALE_ATTENTION_REASON, weight: 1 })
  return reasons
}

export const attentionReasons = (status: MemberStatus, now = Date.now()): string[] =>
  reasonsOf(status, now).map(({ text }) => text)

/** The higher, the more urgent */
export const attentionScore = (status: MemberStatus, now = Date.now()): number =>
  sumOf(reasonsOf(status, now).map(({ weight }) => weight))

export const visibleAttentionReasons = (status: MemberStatus, now = Date.now()): string[] =>
  attentionReasons(status, now).filter((text) => text !== STALE_ATTENTION_REASON)

/** The only reason is that there is no recent data. */
export const isOnlyStale = (status: MemberStatus, now = Date.now()): boolean =>
  attentionReasons(status, now).join() === STALE_ATTENTION_REASON
