import type { InjuryRecord, InjurySharingTeam } from '@/lib/api/injuries'
import { formatShortDate } from '@/training/format'
import { isSameSpot, type BodySpot } from '@/training/body/spots'
import { isAdminsOnlySharing, viewersText } from '../sharing/sharing-texts'
import { injurySpots } from '@/training/body/sites'

/** What the injury book lists, and shows on the body. */

export const isHealed = ({ status }: InjuryRecord): boolean => status === 'RECOVERED'

/** 12/16 · 第 9 天 · 痛感 5/10 */
export const injuryLine = ({ startedOn, dayCount, painScore }: InjuryRecord): string =>
  [formatShortDate(startedOn), `第 ${dayCount} 天`, typeof painScore === 'number' && `痛感 ${painScore}/10`]
    .filter(Boolean)
    .join(' · ')

export const healedLine = ({ startedOn, recoveredOn }: InjuryRecord): string =>
  `${formatShortDate(startedOn)}–${formatShortDate(recoveredOn)}`

const SEVERITY: Readonly<Record<string, number>> = { STOPPED: 3, REDUCED: 2, NORMAL: 1 }

/** Of several at one place the one that holds the runner back most, else the first. */
export function injuryAt(injuries: readonly InjuryRecord[], spot: BodySpot): InjuryRecord | undefined {
  const here = injuries.filter((injury) => injurySpots(injury).some((other) => isSameSpot(other, spot)))
  const severityOf = ({ status }: InjuryRecord) => SEVERITY[status] ?? 0
  return here.sort((a, b) => severityOf(b) - severityOf(a))[0]
}

/** Who in the team sees the injuries */
export function audienceLine(team: InjurySharingTeam): string {
  if (!team.shared) return '仅自己可见'
  if (isAdminsOnlySharing(team)) return `仅管理员可见：${viewersText(team)}`
  const { teammateCount } = team
  const everyone = typeof teammateCount === 'number' ? `${teammateCount} 位队友` : '全队队友'
  return `${everyone}可见 · 管理：${viewersText(team)}`
}
