import type { SegmentFeedEntry, SegmentResultTag, TrainingSegment } from '@/lib/api/segments'
import { formatMetres } from '@/lib/durations'
import type { TrackPoint } from '@/maps/polyline'
import { nearestPointDistanceKm } from '../segment/geometry'
import { hillGradeText, primarySegmentResultTag } from '../segment/texts'
import { drawnTrackOf } from '../tracks'

/** The list of segments: its scopes, its order, and the texts in its rows */

export type SegmentListScope = 'team' | 'nearby' | 'mine' | 'routes' | 'all'
export const NEARBY_KM = 5

export interface ListedSegment {
  segment: TrainingSegment
  /** Distance from the runner; null if not known */
  km: number | null
}

export function listSegments(
  segments: readonly TrainingSegment[],
  position: TrackPoint | null,
): ListedSegment[] {
  if (!position) return segments.map((segment) => ({ segment, km: null }))
  const kmTo = ({ routePolyline }: TrainingSegment) =>
    nearestPointDistanceKm(position, drawnTrackOf(routePolyline).points)
  return segments
    .map((segment) => ({ segment, km: kmTo(segment) }))
    .sort((one, other) => (one.km === other.km ? 0 : one.km - other.km))
    .map(({ segment, km }) => ({ segment, km: Number.isFinite(km) ? km : null }))
}

/** 12 人上榜; empty if not known */
export function runnersText(
  { validResultCount, participantCount }: Partial<TrainingSegment>,
  standing = '人上榜',
): string {
  const runners = validResultCount ?? participantCount
  return runners === undefined ? '' : `${runners} ${standing}`
}

/** 1 公里 · 平路测速 */
export function segmentSubtitle(segment: TrainingSegment): string {
  const length = formatMetres(segment.distanceMeters)
  if (segment.kind === 'TRACK_400') return '400 米 · 标准跑道'
  if (segment.kind === 'HILL') return `${length} · ${hillGradeText(segment) || '爬坡'}`
  return segment.kind === 'FLAT' ? `${length} · 平路测速` : length
}

export function rankText({ personalRank }: TrainingSegment, scope: SegmentListScope): string {
  if (!personalRank) return '未跑过'
  if (personalRank > 1) return `第 ${personalRank} 名`
  return scope === 'team' ? '第 1 名 · 本队领跑' : '第 1 名 · 当前领跑'
}

const KIND_TAGS = { TRACK_400: '跑道', FLAT: '平路', HILL: '坡' } as const

/** 跑道, 平路 or 坡; empty without a kind. 平路 and 坡 are left out if the name contains them. */
export function kindTag({ kind }: TrainingSegment, name: string): string {
  const tag = kind ? KIND_TAGS[kind] : ''
  return kind !== 'TRACK_400' && name.includes(tag) ? '' : tag
}

/** The runner's latest record or personal best on each segment */
export function latestResultTags(feed: readonly SegmentFeedEntry[]): ReadonlyMap<number, SegmentResultTag> {
  const badges = new Map<number, SegmentResultTag>()
  for (const { currentUser, segmentId, tags } of feed) {
    const tag = currentUser && primarySegmentResultTag(tags)
    if (tag && tag !== 'FIRST' && !badges.has(segmentId)) badges.set(segmentId, tag)
  }
  return badges
}

export const emptyText = (scope: SegmentListScope, term: string): string =>
  ({
    team: `本队还没有${term}：一起跑过的路线会自动变成${term}`,
    nearby: `附近 ${NEARBY_KM} 公里暂无${term}`,
    mine: '暂无成绩',
    routes: '',
    all: `暂无${term}，可从训练新建或与队友同跑`,
  })[scope]
