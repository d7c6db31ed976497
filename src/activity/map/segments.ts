/*
 * Both colourings follow the same path: the service's segments or loads become parts with a span
 * of samples, parts without a span are dropped, neighbours are joined, and each part with a line
 * on the map becomes a section. `structureColouring` takes its colours from the roles of the
 * segments, `intensityColouring` from the zones of the training loads. The parts are computed when
 * the colouring is created, but joined only when `sections` is called.
 */
import { zoneIntensityClass } from '@/training/zones/anchors'
import { isAtLeastZero } from '@/lib/checks'
import { segmentIdsOf } from '@/training/zones/lap-zones'
import type { ActivitySegment } from '@/training/zones/segmentation'
import { repNumbers, spanOf } from '../chart/efforts'
import type { ChartedActivity } from '../chart/figures'
import { segmentSampleSpans } from '../chart/samples'
import { withRoutes, type Colouring } from './sections'
import { joinNeighbours } from './splits'

/**
 * Colours the route by what the service found out about the activity: the parts of a session, and how hard each was.
 */

const UNKNOWN = { name: '没认出', color: '--intensity-unknown' }
/**
 * The code below compares these objects by identity, so a role has to be taken from this map,
 * never copied. Their order is also that of the legend.
 */
const ROLES = new Map<string | null | undefined, typeof UNKNOWN>([
  ['WARMUP', { name: '热身', color: '--map-quiet' }],
  ['WORK', { name: '主课', color: '--intensity-interval' }],
  ['RECOVERY', { name: '组间', color: '--intensity-recovery' }],
  ['COOLDOWN', { name: '放松', color: '--muted-foreground' }],
  ['CONTINUOUS', { name: '持续跑', color: '--intensity-aerobic' }],
])
const EASY_ROLES = ['WARMUP', 'RECOVERY', 'COOLDOWN']

/**
 * A recovery that starts and ends at 800 m fails here, and so does a segment without an end, since
 * neither NaN nor 0 exceeds a valid start.
 */
const hasDistance = ({ distanceStartM, distanceEndM }: ActivitySegment) =>
  isAtLeastZero(distanceStartM) && Number(distanceEndM) > distanceStartM

export function structureColouring(activity: ChartedActivity): Colouring {
  const { track, segmentation } = activity
  const numbers = segmentation ? repNumbers(segmentation) : []
  // `numbers` is looked up by the index in the full list, before segments without a span are
  // dropped; otherwise the later reps would get the wrong numbers.
  const parts = (segmentation?.segments ?? []).flatMap((segment, index) => {
    const role = ROLES.get(segment.role) ?? UNKNOWN
    const span = hasDistance(segment) && spanOf(segment, track)
    return span ? [{ span, role, number: numbers[index] }] : []
  })
  const has = (key: string) => parts.some(({ role }) => role === ROLES.get(key))
  // Work alone is no session, in one segment or several; an easy part has to go with it. A warm-up
  // followed by one work segment is enough.
  const isSession = parts.length > 1 && has('WORK') && EASY_ROLES.some(has)
  return {
    key: 'structure',
    name: '课的结构',
    missing: isSession ? null : '非分组课或未识别分段',
    labels: '线旁为组号',
    legend: () => ({
      names: [...ROLES.values(), UNKNOWN].filter((role) => parts.some((part) => part.role === role)),
    }),
    sections: () =>
      withRoutes(track, joinNeighbours(parts)).map(({ span, route, role, number }) => {
        // Parts outside the reps have no number and go by the name of their role.
        const name = number ? `第 ${number} 组` : role.name
        return {
          span,
          route,
          color: role.color,
          isWork: role === ROLES.get('WORK'),
          label: number?.toString(),
          reading: name,
          title: name,
          value: role.name,
        }
      }),
  }
}

export function intensityColouring(activity: ChartedActivity): Colouring {
  const { track, segmentation, trainingLoadSegments: loads } = activity
  // Without a segmentation this is empty, and the loads get their spans from `byDistance`.
  const segments = new Map(segmentation?.segments?.map((segment) => [segment.segmentId, segment]))
  const byDistance = segmentSampleSpans(track, loads)
  const parts = loads.flatMap((load, index) => {
    const covered = segmentIdsOf(load).flatMap((id) => {
      const segment = segments.get(id)
      return (segment && spanOf(segment, track)) ?? []
    })
    // Reaches from the first segment found to the last, including whatever lies between them, so
    // the ids have to be in the order of the route.
    const span = covered.length ? { from: covered[0]!.from, to: covered.at(-1)!.to } : byDistance[index]
    // `withRoutes` keeps an index that is already there, so the titles count the loads, including
    // those without a span.
    return span ? [{ span, load, index }] : []
  })
  // A span is not enough to be available: at least one part must also have coordinates to draw.
  return {
    key: 'intensity',
    name: '强度',
    missing: parts.some((part) => withRoutes(track, [part]).length) ? null : '无强度分段',
    labels: '线旁数字是这一段的值',
    legend: () => ({ note: '颜色与训练强度分段一致' }),
    sections: () =>
      withRoutes(track, joinNeighbours(parts)).map(({ span, route, load, index }) => {
        const { zone, zoneName, trainingClass } = load
        const name = zoneName || zone || undefined
        return {
          span,
          route,
          color: `--intensity-${zoneIntensityClass(zone, trainingClass)}`,
          label: zone ?? undefined,
          reading: name ?? '训练强度',
          title: `强度第 ${index + 1} 段`,
          value: name,
        }
      }),
  }
}
