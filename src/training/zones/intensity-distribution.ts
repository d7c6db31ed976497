/*
 * Derives figures and labels from a training plan's sessions, and picks the note that explains how
 * a load was calculated. The plan functions walk from weeks to days to sessions to segments and
 * treat a missing list as empty, so an incomplete plan gives a smaller result instead of an error.
 * Sessions are sorted into zones and categories by tables whose first matching row counts, so
 * moving a row changes results. Codes are tried before free text, which is only a fallback for
 * whole sessions. The functions keep no state and may be called in any order.
 */
import { sumOf, trimmedText } from '@/lib/checks'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import { type ActivitySummary, type IntensityZone } from '@/lib/api/records'
import type { DateKey } from '@/lib/time'
import { zoneNumber } from '../workout/zone-names'

/** Intensities, paces and strength training of a plan, and how an activity's load was calculated */

export interface PlanWeekSessions {
  week?: number | null
  days?: { date?: DateKey | null; sessions?: AiPlanSession[] | null }[] | null
}

// ---- Intensity by distance ----

const INTENSITY_BUCKETS = [
  { key: 'easy', label: '有氧' },
  { key: 'threshold', label: '阈值' },
  { key: 'vo2', label: '最大摄氧量' },
  { key: 'high', label: '高强度' },
] as const

export type IntensityBucket = (typeof INTENSITY_BUCKETS)[number]['key']

export function planIntensityBucket(zone: string | null | undefined): IntensityBucket | null {
  // Only the digits count, so "Z2" and "2" both give 2. A zone without any digit gives 0, and the
  // distance that belongs to it then falls into no bucket.
  const number = Number(trimmedText(zone).replace(/\D/g, ''))
  if (!number) return null
  // Zones 1 and 2 are easy, 3 and 4 threshold, 5 is vo2, and whatever lies above is high.
  if (number <= 2) return 'easy'
  if (number <= 4) return 'threshold'
  return number === 5 ? 'vo2' : 'high'
}

/** The shares of the buckets in per cent, 100 in total. The day of the race and buckets with 0 % are left out. */
export function planIntensityDistribution(
  weeks: readonly PlanWeekSessions[] | null | undefined,
  raceDate?: DateKey | null,
): { key: IntensityBucket; label: string; pct: number }[] {
  const days = (weeks ?? []).flatMap((week) => week.days ?? [])
  // Only the first ten characters of a day's date are compared, so a date with a time after it
  // still matches the race day. A day without a date is kept.
  const sessions = days
    .filter(({ date }) => !raceDate || date?.slice(0, 10) !== raceDate)
    .flatMap((day) => day.sessions ?? [])

  const km = { easy: 0, threshold: 0, vo2: 0, high: 0 }
  for (const session of sessions) {
    // A session with segments counts through them alone, otherwise its distance would be added
    // twice. Without segments the session itself serves as the single part.
    const parts: readonly PlanSegment[] = session.segments?.length ? session.segments : [session]
    for (const { zone, distanceKm, repeat } of parts) {
      const bucket = planIntensityBucket(zone)
      // A segment of 0.4 km repeated 10 times adds 4 km. A missing distance adds nothing and a
      // missing repeat counts as one. Parts without a zone don't enter the total either, so the
      // shares refer to the zoned distance.
      if (bucket) km[bucket] += (distanceKm ?? 0) * (repeat ?? 1)
    }
  }

  const total = sumOf(Object.values(km))
  // Without any zoned distance the division below would give NaN.
  if (!total) return []
  const shares = INTENSITY_BUCKETS.map((bucket) => {
    const share = (km[bucket.key] / total) * 100
    return { ...bucket, pct: Math.floor(share), rest: share % 1 }
  })
  // Rounding down loses whole points, which go to the buckets with the largest remainders. With 2
  // km easy and 1 km threshold the shares are 66.67 and 33.33, rounded down to 66 and 33; the
  // missing point goes to easy, giving 67 and 33.
  const missing = 100 - shares.reduce((sum, { pct }) => sum + pct, 0)
  // The copy is sorted so that `shares` keeps the bucket order, while its objects are the same
  // ones and receive the extra point.
  for (const share of [...shares].sort((a, b) => b.rest - a.rest).slice(0, missing)) share.pct += 1
  // Zeros are dropped only after the points are handed out, because a share below 1 % may have
  // been raised to 1.
  return shares.filter(({ pct }) => pct > 0).map(({ key, label, pct }) => ({ key, label, pct }))
}

// ---- The zone of a session ----

/** Hardest first, because the first match counts */
const ZONE_WORDS: readonly (readonly [RegExp, IntensityZone])[] = [
  [/冲刺/, 'Z7'],
  [/重复跑|短间歇/, 'Z6'],
  [/摄氧量|VO₂|VO2|间歇|金字塔/, 'Z5'],
  [/临界配速|比赛配速/, 'Z4'],
  [/阈值强度|有氧阈值|无氧阈值|节奏/, 'Z3'],
  [/有氧基础|轻松|长距离|耐力/, 'Z2'],
  [/恢复|放松|热身|组间|激活/, 'Z1'],
]

/**
 * A text with several matching words gets the hardest zone: "热身后间歇" matches both 热身 and 间歇 and
 * gives Z5, not Z1.
 */
export const zoneFromText = (text: string | null | undefined): IntensityZone | null =>
  ZONE_WORDS.find(([words]) => words.test(text ?? ''))?.[1] ?? null

/**
 * Tries the session's own zone, then the hardest zone among its segments, then the words of its
 * purpose. The own zone is returned in capitals without being checked against Z1 to Z7, so callers
 * can't rely on that form.
 */
export function dominantSessionZone(session: AiPlanSession | null | undefined): string | null {
  if (!session) return null
  const own = trimmedText(session.zone).toUpperCase()
  if (own) return own
  const zones = (session.segments ?? []).map(({ zone }) => trimmedText(zone).toUpperCase())
  // Names outside Z1 to Z7 are removed before the sort. If none remain, `hardest` is undefined and
  // the purpose decides.
  const hardest = zones
    .filter((zone) => /^Z[1-7]$/.test(zone))
    .sort((a, b) => zoneNumber(b) - zoneNumber(a))[0]
  return hardest ?? zoneFromText(session.purpose)
}

// ---- Strength and conditioning ----

export const STRENGTH_CATEGORY_ORDER = ['力量', '核心', '增强式', '技术', '代谢循环', '灵活性'] as const

export type StrengthWorkCategory = (typeof STRENGTH_CATEGORY_ORDER)[number]

/**
 * The keys are the category values that the code compares. Only 增强式 is shown under a different
 * word.
 */
export const STRENGTH_CATEGORY_LABELS: Readonly<Record<StrengthWorkCategory, string>> = {
  力量: '力量',
  核心: '核心',
  增强式: '爆发力',
  技术: '技术',
  代谢循环: '代谢循环',
  灵活性: '灵活性',
}

/** Category, its `conditioningKind`, its values of `auxType` or `format`. The first row that fits a session counts. */
const CATEGORY_CODES: readonly (readonly [StrengthWorkCategory, string, readonly string[]])[] = [
  ['代谢循环', 'METCON', ['metcon', 'tabata']],
  ['增强式', 'POWER', ['plyometric', 'ssc', 'power']],
  ['灵活性', 'MOBILITY', ['mobility']],
  ['技术', 'AGILITY', ['agility', 'technique', 'drill']],
  ['核心', 'CORE', ['core']],
]

/**
 * Used only where no code fits. A purpose that names both 技术 and 核心 counts as 技术, whose row comes
 * first.
 */
const PURPOSE_WORDS: readonly (readonly [StrengthWorkCategory, RegExp])[] = [
  ['灵活性', /灵活|柔韧/],
  ['技术', /技术/],
  ['增强式', /增强式|plyo/i],
  ['代谢循环', /tabata|代谢/i],
  ['核心', /核心/],
]

/**
 * The role TECHNIQUE outranks the activity type STRENGTH, and both outrank the codes and the
 * purpose. Null means that nothing fitted.
 */
export function strengthSessionCategory(session: AiPlanSession): StrengthWorkCategory | null {
  const { activityType, sessionRole, conditioningKind, auxType, format, purpose } = session
  if (sessionRole === 'TECHNIQUE') return '技术'
  if (activityType === 'STRENGTH') return '力量'
  const kind = trimmedText(conditioningKind).toUpperCase()
  const codes = [auxType, format].map((code) => trimmedText(code).toLowerCase())
  // Each row is tested against all the codes before the next row is tried, so row order outranks
  // the field: a session with the kind CORE and the format "tabata" becomes 代谢循环.
  const byCode = CATEGORY_CODES.find(
    ([, ofKind, known]) => kind === ofKind || codes.some((code) => known.includes(code)),
  )
  const byWord = PURPOSE_WORDS.find(([, words]) => words.test(purpose ?? ''))
  return (byCode ?? byWord)?.[0] ?? null
}

const SEGMENT_CATEGORIES: readonly (readonly [StrengthWorkCategory, readonly string[], RegExp])[] = [
  ['代谢循环', ['metcon', 'tabata'], /代谢|tabata/i],
  ['核心', ['core'], /核心/],
  ['增强式', ['plyometric', 'ssc', 'power'], /增强式|SSC|爆发/],
  ['灵活性', ['mobility', 'flexibility'], /灵活|柔韧/],
]

/**
 * A row fits by its code or by its words, so a word in an earlier row beats a code in a later one.
 * Drills that fit no row count as 技术, which is why the table has no row for it.
 */
function segmentCategory({ auxType, category }: PlanSegment): StrengthWorkCategory {
  const type = trimmedText(auxType).toLowerCase()
  const row = SEGMENT_CATEGORIES.find(
    ([, types, words]) => types.includes(type) || words.test(category ?? ''),
  )
  return row?.[0] ?? '技术'
}

/**
 * The session's own category comes first, followed by those of its technique segments. The set
 * keeps each category once, so five core drills count as one.
 */
export function strengthSessionCategories(session: AiPlanSession): StrengthWorkCategory[] {
  const own = strengthSessionCategory(session)
  const drills = (session.segments ?? []).filter(({ kind }) => kind === 'technique')
  return [...new Set([...(own ? [own] : []), ...drills.map(segmentCategory)])]
}

/**
 * Counts sessions, not drills. A session with two categories counts once in each, so the counts
 * can add up to more than the number of sessions.
 */
export function planStrengthCategoryCounts(
  weeks: readonly PlanWeekSessions[] | null | undefined,
): { kind: StrengthWorkCategory; count: number; weekNumbers: number[] }[] {
  const found = (weeks ?? []).flatMap(({ week, days }) =>
    (days ?? [])
      .flatMap((day) => day.sessions ?? [])
      .flatMap(strengthSessionCategories)
      .map((kind) => ({ kind, week })),
  )
  return STRENGTH_CATEGORY_ORDER.flatMap((kind) => {
    const ofKind = found.filter((entry) => entry.kind === kind)
    // A session in a week without a number still counts, but adds nothing to the week numbers.
    const weekNumbers = ofKind.map(({ week }) => week).filter((week): week is number => Number.isFinite(week))
    if (!ofKind.length) return []
    // Sessions in weeks 2, 2 and 1 give a count of 3 and the week numbers 1 and 2.
    return { kind, count: ofKind.length, weekNumbers: [...new Set(weekNumbers)].sort((a, b) => a - b) }
  })
}

// ---- Paces of a plan ----

/** Every m:ss of a text, in seconds */
export const paceSecondsInText = (text: string | null | undefined): number[] =>
  Array.from(
    (text ?? '').matchAll(/(\d{1,9}):(\d\d)/g),
    ([, minutes, seconds]) => Number(minutes) * 60 + Number(seconds),
  )

/**
 * Fewer seconds are faster, so the order in the text doesn't matter: "5:30-5:00" gives fast 300
 * and slow 330. A single pace without a limiting word fills both ends.
 */
export function parsePaceRange(text: string | null | undefined): {
  fast: number | null
  slow: number | null
} {
  const paces = paceSecondsInText(text)
  if (!paces.length) return { fast: null, slow: null }
  const fast = Math.min(...paces)
  const slow = Math.max(...paces)
  // "快于4:30" sets only the slow limit, 270, and "慢于6:00" only the fast one, 360. With two paces
  // these words are ignored.
  if (paces.length === 1 && text!.includes('快于')) return { fast: null, slow }
  if (paces.length === 1 && text!.includes('慢于')) return { fast, slow: null }
  return { fast, slow }
}

export interface PlanPaceBand {
  label?: string | null
  paceRange?: string | null
  hasRange?: boolean | null
  color?: string | null
}

export interface PaceBandRow {
  label: string
  /** The slowest pace that the band names */
  seconds: number
  range: string
  color: string | null | undefined
  fast: number | null
  slow: number | null
}

/** The bands that name a pace, slowest first. */
export function paceBandRows(bands: readonly PlanPaceBand[] | null | undefined): PaceBandRow[] {
  const rows = (bands ?? []).flatMap(({ label, paceRange, hasRange, color }) => {
    const paces = paceSecondsInText(paceRange)
    // This also keeps `Math.max` below from getting an empty list, for which it returns -Infinity.
    if (!paces.length) return []
    const range = hasRange ? paceRange! : ''
    return {
      label: label || '未命名档位',
      seconds: Math.max(...paces),
      range,
      color,
      ...parsePaceRange(paceRange),
    }
  })
  return rows.sort((a, b) => b.seconds - a.seconds)
}

// ---- How an activity's load was computed ----

type LoadFields = Pick<
  ActivitySummary,
  'trainLoadMethod' | 'trainLoadStatus' | 'trainLoadThresholdSource' | 'trainLoadSegmentationSource'
>

/** Loads that were calculated by this method can be added up. */
export const PACE_LOAD_METHOD = 'external-pace-load-v1.6.0'

export const isLoadPending = (summary: LoadFields | null | undefined): boolean =>
  summary?.trainLoadStatus === 'pending'

export const isPaceAnchorMissing = (source: string | null | undefined): boolean =>
  source === 'missing' || source === 'missing_short_only'

export const isSessionFallbackSegmentation = (source: string | null | undefined): boolean =>
  source === 'session_fallback'

/**
 * The order decides which note wins. A manual record is named before any status, and the notes on
 * anchors and laps apply only to loads from `PACE_LOAD_METHOD`.
 */
export function loadStatusNote(summary: LoadFields | null | undefined): string | null {
  if (!summary) return null
  if (summary.trainLoadMethod === 'manual') return '手填记录值；日负荷和体能趋势仍按原始数据计算'
  if (isLoadPending(summary)) return '负荷待重新计算'
  if (summary.trainLoadStatus === 'not_applicable') return '本次数据不足，无法计算完整训练负荷'
  if (summary.trainLoadMethod !== PACE_LOAD_METHOD) return null
  if (isPaceAnchorMissing(summary.trainLoadThresholdSource)) return '未填阈值配速，负荷为粗略估算'
  if (isSessionFallbackSegmentation(summary.trainLoadSegmentationSource))
    return '本次无分圈数据，按整次活动计算负荷'
  return null
}

/**
 * Missing methods are ignored, so the note needs at least two different named ones.
 */
export const mixedSportsNote = (loadMethods: readonly (string | null | undefined)[]): string | null =>
  new Set(loadMethods.filter(Boolean)).size > 1 ? '含非跑步项目，口径不同，仅供参考' : null
