import type { SegmentPbCard } from '@/lib/api/talk'
import { formatMetres } from '@/lib/durations'
import { formatElapsedMillis } from '../segment/texts'

/** 45.3 秒; 1:05 from a minute on */
export const cardTimeText = (ms: number) =>
  ms < 59_950 ? `${(ms / 1000).toFixed(1)} 秒` : formatElapsedMillis(ms)

/** 赛段 · 400 米 · 本队 6 人跑过，近 30 天 12 次; without the length if the name has it */
export function segmentCardCaption(card: SegmentPbCard | null | undefined): string {
  if (!card) return '赛段'
  const { name, recommended, distanceMeters: metres, teamRunners, teamRecentRuns } = card
  const written = Number.isFinite(metres)
    ? [String(Math.round(metres!)), ...(metres! >= 1000 ? [(metres! / 1000).toFixed(2)] : [])]
    : []
  const recent = teamRecentRuns ? `，近 30 天 ${teamRecentRuns} 次` : ''
  return [
    recommended ? '推荐给全队的赛段' : '赛段',
    written.length > 0 && !written.some((length) => name?.includes(length)) && formatMetres(metres!),
    teamRunners && `本队 ${teamRunners} 人跑过${recent}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
