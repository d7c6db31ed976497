import type { TrainResultItem } from '@/lib/api/records'
import { parseDurationSeconds } from '@/lib/durations'
import { normalizeSportType, type SportType } from '@/training/workout/sport'
import type { NamedMember } from '@/training/teams/own-teams'

/** How much each member of a team has done, by sport */

export interface Totals {
  km: number
  seconds: number
  sessions: number
}
export type RankedSport = SportType | 'ALL'
export type RankingKey = keyof Totals

const NOTHING: Totals = { km: 0, seconds: 0, sessions: 0 }

/** By member, then by sport: all that any ranking needs, summed in one pass. */
export type TeamTotals = ReadonlyMap<number, Partial<Record<RankedSport, Totals>>>

/** Leaves out private activities, even the viewer's own, because nobody else's ranking has them. */
export function teamTotals(results: readonly TrainResultItem[]): TeamTotals {
  const totals = new Map<number, Partial<Record<RankedSport, Totals>>>()
  for (const { trainResult, summary } of results) {
    if (trainResult.visibility === 'PRIVATE') continue
    const userId = trainResult.userId!
    const own = totals.get(userId) ?? {}
    totals.set(userId, own)
    for (const sport of ['ALL', normalizeSportType(trainResult.activityType)] as const) {
      const sum = (own[sport] ??= { ...NOTHING })
      sum.km += Number(summary?.distance) || 0
      sum.seconds += parseDurationSeconds(summary?.exerciseTime)
      sum.sessions += 1
    }
  }
  return totals
}

export interface RankedMember extends Totals {
  member: NamedMember
}

const byName = new Intl.Collator('zh-CN').compare

/**
 * Ranks all members, including those who did nothing. Of two that are equal, the one who trained longer comes first,
 * whatever the direction.
 */
export function rankTeam(
  members: readonly NamedMember[],
  totals: TeamTotals,
  { sport, by, descending = true }: { sport: RankedSport; by: RankingKey; descending?: boolean },
): RankedMember[] {
  const direction = descending ? 1 : -1
  return members
    .map((member) => ({ member, ...(totals.get(member.userId)?.[sport] ?? NOTHING) }))
    .sort(
      (one, other) =>
        direction * (other[by] - one[by]) ||
        other.seconds - one.seconds ||
        other.sessions - one.sessions ||
        byName(one.member.username, other.member.username),
    )
}

export const hasAnySession = ({ sessions }: Totals) => sessions > 0

export function sumOfTeam(totals: TeamTotals): Totals {
  const sum = { ...NOTHING }
  for (const { ALL } of totals.values()) {
    sum.km += ALL!.km
    sum.seconds += ALL!.seconds
    sum.sessions += ALL!.sessions
  }
  return sum
}

/** 1:30 for 90 minutes */
export function hoursText(seconds: number): string {
  const minutes = Math.round(seconds / 60)
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`
}
