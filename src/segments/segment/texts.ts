/*
 * Turns segment data into short Chinese texts, plus a few checks and style classes, without
 * keeping any state. Elapsed times go through formatElapsedMillis and differences between two
 * times through formatMarginMillis, so summaries, rep splits, trends and notices round in the same
 * way. Missing data mostly gives an empty string, which a caller can leave out; an unknown time
 * gives a dash instead.
 */
import type {
  HeldAttempt,
  NotCountedStatus,
  SegmentAttempt,
  SegmentNotice,
  SegmentResult,
  SegmentResultTag,
  TrainingSegment,
} from '@/lib/api/segments'
import { meanOf } from '@/lib/checks'
import { formatClock, formatHoursClock } from '@/lib/durations'

/** Texts about segments, so that they read the same everywhere */

type Maybe<T> = T | null | undefined

// ---- Times and lengths ----

export function formatElapsedMillis(ms: Maybe<number>): string {
  // Number.isFinite is false for null, undefined, NaN and infinities, so they all give the dash,
  // while 0 is formatted as a time. It doesn't narrow the type, hence the assertion below.
  if (!Number.isFinite(ms)) return '—'
  const seconds = Math.round(ms! / 1000)
  // Chooses by the rounded seconds: 3,599,600 ms becomes 3600 and so already takes the hour
  // format.
  return seconds >= 3600 ? formatHoursClock(seconds) : formatClock(seconds)
}

/** Never 0 seconds, unless both times are equal */
export function formatMarginMillis(ms: number): string {
  // Under a second, one decimal is kept and 0.1 is the least: 40 ms gives 0.1 秒. Number drops a
  // trailing zero, so 960 ms gives 1 秒, not 1.0 秒.
  if (ms > 0 && ms < 1000) return `${Number(Math.max(0.1, ms / 1000).toFixed(1))} 秒`
  const seconds = Math.round(ms / 1000)
  // Rounding came first, so 59,600 ms reads 1 分 0 秒 and the seconds never show as 60.
  return seconds < 60 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`
}

export function distanceFromYouText(km: Maybe<number>): string {
  if (!Number.isFinite(km)) return ''
  // Below 1 km the distance is rounded to tens of metres, with 10 as the least: 0.234 km gives 230
  // 米 and 0.003 km gives 10 米. From 1 km on it has one decimal.
  return km! < 1 ? `离你 ${Math.max(10, Math.round(km! * 100) * 10)} 米` : `离你 ${km!.toFixed(1)} 公里`
}

export const trackDistanceText = (metres: number) => (metres === 10_000 ? '1 万米' : `${metres} 米`)
export const trackDistanceShortText = (metres: number) => (metres === 10_000 ? '1 万' : String(metres))

/** Empty for the first two lanes, in which most people run, and if the lane isn't known */
export const laneText = (lane: Maybe<number>) => (lane && lane >= 3 ? `约第 ${lane} 道` : '')

// ---- Names and kinds ----

/** Whether the name contains a length, which then isn't shown again beside it */
export const nameHasDistance = (name: Maybe<string>) => /\d\s*(?:公里|米|km\b|m\b)/i.test(name ?? '')

type Kind = Maybe<Pick<TrainingSegment, 'kind'>>
/**
 * A missing segment is of no kind, so all three checks return false for it.
 */
export const isTrackSegment = (segment: Kind) => segment?.kind === 'TRACK_400'
export const isFlatSegment = (segment: Kind) => segment?.kind === 'FLAT'
export const isHillSegment = (segment: Kind) => segment?.kind === 'HILL'

/**
 * Empty if the climb or the length is zero or missing, which also prevents a division by zero. A
 * climb of 24 m over 400 m gives 6%.
 */
export const hillGradeText = ({ gainMeters, distanceMeters }: TrainingSegment) =>
  gainMeters && distanceMeters
    ? `平均 ${Math.round((100 * gainMeters) / distanceMeters)}%，爬 ${Math.round(gainMeters)} 米`
    : ''

export function measuredLengthText({ measuredMeters, measuredCount, measuredSpread }: TrainingSegment) {
  if (!measuredMeters || !measuredCount) return ''
  // The spread is rounded before it is tested, so a spread of 0.4 m counts as none and the text
  // says that all measured the same.
  const [median, spread] = [Math.round(measuredMeters), Math.round(measuredSpread ?? 0)]
  return `${measuredCount} 人量过 · ${spread ? `中位数 ${median} 米，相差 ±${spread} 米` : `都是 ${median} 米`}`
}

// ---- Results ----

export const SEGMENT_RESULT_TAG_LABELS: Record<SegmentResultTag, string> = {
  RECORD: '新纪录',
  PB: '个人最好',
  FIRST: '第一次',
}
export const SEGMENT_RESULT_TAG_CLASSES: Record<SegmentResultTag, string> = {
  RECORD: 'bg-plan-bar-race/14 text-plan-bar-race',
  PB: 'bg-secondary text-brand',
  FIRST: 'bg-warning text-warning-foreground',
}

/** The most important tag, for the badge */
export const primarySegmentResultTag = (tags: SegmentResult['tags']): SegmentResultTag | null =>
  (['RECORD', 'PB', 'FIRST'] as const).find((tag) => tags?.includes(tag)) ?? null

export function segmentResultSummary(
  { tags, recordMarginMillis, improvementMillis }: SegmentResult,
  team = '本队',
): string {
  // A record hides the other tags, even if PB or FIRST is set too. Without a margin it is worded
  // as the first finish in the team.
  if (tags?.includes('RECORD'))
    return recordMarginMillis
      ? `${team}第一，快了 ${formatMarginMillis(recordMarginMillis)}`
      : `${team}第一个跑完`
  // Both parts can appear together, and a PB without an improvement is left out. With no part left
  // the result is an empty string.
  return [
    tags?.includes('PB') && improvementMillis && `比自己快了 ${formatMarginMillis(improvementMillis)}`,
    tags?.includes('FIRST') && '第一次跑完',
  ]
    .filter(Boolean)
    .join('，')
}

/** The number of hill reps, the best one, and how the later ones compare with the earlier; empty for fewer than two */
export function repsSplitSummary(repMillis: Maybe<readonly number[]>): string {
  if (!repMillis || repMillis.length < 2) return ''
  // With an odd number the middle rep belongs to neither half: of 5 reps, the first 2 are compared
  // with the last 2.
  const half = Math.floor(repMillis.length / 2)
  const [first, last] = [meanOf(repMillis.slice(0, half))!, meanOf(repMillis.slice(-half))!]
  // Positive means that the later reps took longer. Means of 61 s and 67 s give 10, shown as 慢
  // 10%; a change that rounds to 0 counts as holding the pace.
  const change = Math.round((100 * (last - first)) / first)
  const verdict = change
    ? `后 ${half} 趟比前 ${half} 趟${change > 0 ? '慢' : '快'} ${Math.abs(change)}%`
    : '后面没掉速'
  return `${repMillis.length} 趟 · 最快 ${formatElapsedMillis(Math.min(...repMillis))} · ${verdict}`
}

/**
 * Expects three times with the latest last. Both steps must go strictly the same way, so 300, 290,
 * 290 is already 时快时慢.
 */
const trendOf = ([a, b, c]: readonly number[]) => {
  if (a! > b! && b! > c!) return '最近三次越来越快'
  return a! < b! && b! < c! ? '最近三次慢了下来' : '时快时慢'
}

export function attemptTrendText(attempts: readonly Pick<SegmentAttempt, 'elapsedMillis'>[]): string {
  // Math.min of no times would be Infinity, so an empty list must return here.
  if (!attempts.length) return ''
  const times = attempts.map(({ elapsedMillis }) => elapsedMillis)
  const best = `最好 ${formatElapsedMillis(Math.min(...times))}`
  // The trend looks at the last three times only, while the best is taken from all of them. The
  // attempts must therefore come in order, oldest first.
  return times.length < 3 ? best : `${trendOf(times.slice(-3))} · ${best}`
}

// ---- What isn't on the board ----

const NOT_COUNTED: Record<NotCountedStatus, { own: string; short: string }> = {
  SOURCE_GPS_UNAVAILABLE: {
    own: '无逐秒 GPS（跑步机或手动录入不计入）',
    short: '无逐秒 GPS（跑步机 / 手动录入）',
  },
  NO_COMPLETE_TRAVERSAL: {
    own: '未从起点完整跑到终点（可停，不能抄近路）',
    short: '未完整跑完该段',
  },
}

/** `long` gives the longer text that runners read about their own attempts. */
export const notCountedReasonText = (status: Maybe<NotCountedStatus>, long: boolean) =>
  (status && NOT_COUNTED[status]?.[long ? 'own' : 'short']) ?? ''

export function attemptReviewStatusText({
  status,
  speedKmh,
  ownerConfirmed,
}: Pick<HeldAttempt, 'status' | 'speedKmh' | 'ownerConfirmed'>): string {
  if (status === 'IMPLAUSIBLE') return speedKmh ? `均速 ${speedKmh} 公里/时，非跑步速度` : '速度不像跑步'
  if (status === 'PENDING')
    return ownerConfirmed ? '待确认 · 满 24 小时生效' : '待本人确认 · 确认后 24 小时生效'
  if (status === 'APPEALED') return '已申诉，待管理员审核'
  // Any status not handled above ends in the general text.
  return status === 'REVOKED' ? '已被管理员撤下' : '暂不计入'
}

// ---- What changed ----

/** Null for a kind that this version doesn't know */
export function segmentNoticeText(notice: SegmentNotice): { title: string; detail: string } | null {
  const { kind, otherElapsedMillis, myElapsedMillis, rank, days, first } = notice
  // An empty name falls back to 队友 as well, not only a missing one.
  const other = notice.otherName || '队友'
  const [theirs, mine] = [formatElapsedMillis(otherElapsedMillis), formatElapsedMillis(myElapsedMillis)]
  // Positive if the other time is the shorter one: 305,000 against 300,000 ms gives 5000. CLOSE
  // and PB expect the opposite and negate it; for PB the other time is the one that was improved
  // on. A missing time counts as 0 here, which is why OVERTAKEN checks for it before showing the
  // margin.
  const ahead = (myElapsedMillis ?? 0) - (otherElapsedMillis ?? 0)
  switch (kind) {
    case 'OVERTAKEN':
      return {
        title: `${other} 超过了你`,
        detail: [
          theirs + (myElapsedMillis == null ? '' : `，比你快 ${formatMarginMillis(ahead)}`),
          ...(rank == null ? [] : [`你现在第 ${rank}`]),
        ].join(' · '),
      }
    case 'CLOSE':
      return {
        title: `${other} 离你只差 ${formatMarginMillis(-ahead)}`,
        detail: [theirs, `你 ${mine}`, ...(rank == null ? [] : [`你第 ${rank}`])].join(' · '),
      }
    case 'HOLDING':
      return { title: `纪录已保持 ${days ?? 0} 天`, detail: `${mine} · 本队第 1` }
    case 'PB':
      return first
        ? { title: '第一次跑完', detail: mine }
        : { title: '刷新个人最好', detail: `${mine}，快了 ${formatMarginMillis(-ahead)}` }
    default:
      return null
  }
}
