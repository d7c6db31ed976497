/*
 * Turns an activity record and its summary into the flat entry that lists show.
 * `activityEntryFromRecord` does the whole conversion: it works out the day, intensity, pace or
 * speed and load, and looks up the linked plan in the maps it is given. Numbers that are missing
 * or unusable become null, so that a list can tell them from real values. The original item stays
 * on the entry as `raw`.
 */
import { finiteNumberOrNull, positiveNumberOrNull, trimmedText } from '@/lib/checks'
import type { TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'
import { parseDurationSeconds } from '@/lib/durations'
import { momentMillis } from '@/lib/time'
import { cadenceUnitOf } from '../activity/cadence'
import { INTENSITY_LABELS, type IntensityClass } from '../zones/anchors'
import type { ActivityEntry, EntryLoad, PlanLink } from './entries'
import { isLoadPending, isPaceAnchorMissing, PACE_LOAD_METHOD } from '../zones/intensity-distribution'
import { isPlanComplete, planEntryName } from './plan-entries'
import { personalTrainSetIdOf, teamTrainSetIdOf } from './plan-match'
import { sportTypeInfo, sportTypeLabel, strengthCategoryLabel, strengthSubSportLabel } from '../workout/sport'

/** A finished activity as lists show it. */

type PlansById = ReadonlyMap<number, TrainSet>

// ---- Intensity, as the service codes it ----

export const INTENSITY_DOMAINS: Record<string, { intensity: IntensityClass; name: string }> = {
  RECOVERY: { intensity: 'recovery', name: '恢复强度' },
  AEROBIC_BASE: { intensity: 'aerobic', name: '有氧基础' },
  THRESHOLD_OR_STEADY: { intensity: 'threshold', name: '阈值强度' },
  SEVERE_DOMAIN_INTERVAL: { intensity: 'interval', name: '最大摄氧量强度' },
  SPEED_EXPOSURE: { intensity: 'speed', name: '重复跑' },
  SPRINT_PROXY: { intensity: 'sprint', name: '冲刺' },
  ACTIVATION: { intensity: 'recovery', name: '激活区间' },
}

/** The domains of a code such as AEROBIC_BASE+ACTIVATION. */
export const domainsOf = (code: string | null | undefined) =>
  trimmedText(code)
    .split(/[+,]/)
    .flatMap((part) => INTENSITY_DOMAINS[part.trim().toUpperCase()] ?? [])

/**
 * The first known domain wins, so the order within the code matters: AEROBIC_BASE+ACTIVATION is
 * aerobic.
 */
export const domainIntensityClass = (code: string | null | undefined): IntensityClass =>
  domainsOf(code)[0]?.intensity ?? 'unknown'

/**
 * With no known domain the joined text is empty and becomes null, which lets a caller fall back
 * with `??`.
 */
export const domainIntensityLabel = (code: string | null | undefined): string | null =>
  domainsOf(code)
    .map(({ name }) => name)
    .join(' + ') || null

// ---- The record ----

export const isDateOnlyRecord = (record: TrainResult): boolean =>
  record.nativeMetricsJson?.datePrecision === 'DATE_ONLY'

/**
 * A date-only record yields just the ten characters of its day, so the clock that is later cut
 * from this text comes out empty. Other records keep their full date and time.
 */
export function recordActivityDate(record: TrainResult): string {
  const date = record.date ?? ''
  if (!isDateOnlyRecord(record)) return date
  const day = record.nativeMetricsJson?.activityDate
  return (typeof day === 'string' ? day : date).slice(0, 10)
}

/**
 * A team session takes precedence if the record names both kinds. Null also means that the linked
 * plan isn't in the map, or that no map was passed, so an entry can be `planned` and still have no
 * `plan`.
 */
function planLink(record: TrainResult, personalPlans?: PlansById, teamPlans?: PlansById): PlanLink | null {
  const teamId = teamTrainSetIdOf(record)
  const id = teamId ?? personalTrainSetIdOf(record)
  const plan = id && (teamId ? teamPlans : personalPlans)?.get(id)
  if (!plan) return null
  // A team plan's percentage isn't passed on; the link carries null in its place.
  const completionPercentage = teamId ? null : finiteNumberOrNull(plan.completionPercentage)
  return {
    id: plan.id,
    source: teamId ? 'team' : 'personal',
    name: planEntryName(plan.details),
    completionPercentage,
    complete: isPlanComplete(completionPercentage),
  }
}

/**
 * The order decides: a manual record is named as such whatever its subtype, and a subtype with
 * both treadmill and indoor gives 跑步机. The reason is worked out even if the activity has a route.
 */
export function noRouteReason({ trainResult }: TrainResultItem, sport: string): string {
  if (trainResult.entrySource === 'MANUAL') return '手动记录'
  const subType = trimmedText(trainResult.activitySubType).toLowerCase()
  if (subType.includes('treadmill')) return '跑步机'
  if (subType.includes('indoor') || subType.includes('virtual')) return '室内'
  // Only an explicit false counts; a record that doesn't say goes on to the last line.
  if (trainResult.hasTimeSeries === false) return '无时序'
  return sport === 'STRENGTH' || sport === 'SWIM' ? sportTypeLabel(sport) : '无轨迹'
}

type LoadWords = Pick<EntryLoad, 'kind' | 'unit' | 'hint'>

/** Loads that aren't based on pace, and can't be added to those that are */
const LOADS_OF_THEIR_OWN: Record<string, LoadWords> = {
  manual: { kind: 'manual', unit: '手动', hint: '手填负荷' },
  'hr-trimp-v1': { kind: 'hr', unit: '心率口径', hint: '心率口径，不与配速负荷合并或比较' },
}
/**
 * Also used if the summary has a load but names no method.
 */
const UNKNOWN_LOAD: LoadWords = {
  kind: 'unknown-method',
  unit: '口径未知',
  hint: '口径不明，不并入配速负荷统计',
}

function loadOf(summary: TrainResultItem['summary']): EntryLoad {
  const none = { value: null, unit: '', unanchored: false }
  // Must come before the value is read, because a pending load may already carry a 0 that would
  // pass for a result.
  if (isLoadPending(summary)) return { kind: 'pending', hint: '负荷计算中，暂非 0', ...none }
  const value = finiteNumberOrNull(summary?.avgTrainLoad)
  if (value === null) return { kind: 'none', hint: '', ...none }
  const method = summary?.trainLoadMethod
  if (method !== PACE_LOAD_METHOD) {
    return { value, unanchored: false, ...(LOADS_OF_THEIR_OWN[method ?? ''] ?? UNKNOWN_LOAD) }
  }
  const source = summary?.trainLoadThresholdSource
  // Without a threshold pace the load keeps its value, but is flagged as comparable only with the
  // runner's own.
  const unanchored = isPaceAnchorMissing(source)
  return {
    kind: 'pace',
    value,
    unit: source === 'race_result' ? '赛绩锚定' : '',
    unanchored,
    hint: unanchored ? '未设阈值配速，仅可自比、不能跨用户比较' : '',
  }
}

/**
 * The plan maps are keyed by plan id and only serve to fill `plan`; everything else comes from the
 * item itself.
 */
export function activityEntryFromRecord(
  item: TrainResultItem,
  personalPlans?: PlansById,
  teamPlans?: PlansById,
): ActivityEntry {
  const { trainResult: record, summary } = item
  const { key: sport, labelZh: sportLabel } = sportTypeInfo(record.activityType)
  const isRun = sport === 'RUN'
  const subType = record.activitySubType
  const subSportLabel = strengthSubSportLabel(sport, subType)
  const categoryLabel = strengthCategoryLabel(subType)

  const date = recordActivityDate(record)
  const purpose = summary?.dominantPurpose
  // Looks up the whole code, so a joined one such as AEROBIC_BASE+ACTIVATION finds nothing: its
  // intensity is unknown, and its label is put together by `domainIntensityLabel`.
  const domain = INTENSITY_DOMAINS[purpose ?? '']
  const intensity = domain?.intensity ?? 'unknown'

  const distanceKm = positiveNumberOrNull(summary?.distance)
  // A duration of zero counts as missing, so PT0S gives way to the total time.
  const durationSeconds =
    positiveNumberOrNull(parseDurationSeconds(summary?.exerciseTime)) ??
    positiveNumberOrNull(parseDurationSeconds(summary?.totalTime))
  // Only for sports other than running: 30 km in 3600 s make 30 km/h. Runs, and activities without
  // a distance or duration, take the recorded average speed.
  const ownSpeed = !isRun && distanceKm && durationSeconds ? distanceKm / (durationSeconds / 3600) : null
  const cadence = positiveNumberOrNull(summary?.avgCadence)
  // The multiplier fits the cadence to its unit: a run's 88 becomes 176 steps, a ride's 85 stays
  // 85 rpm.
  const steps = cadenceUnitOf(record)
  // In km/h, since 3600 divided by it gives the seconds for the kilometre: 12 becomes 300.
  const fastestKmSpeed = positiveNumberOrNull(summary?.fastestKmSpeed)

  // The day and clock are cut from fixed places in the date text: 2026-03-10T06:30 gives
  // 2026-03-10 and 06:30. `startedAt` is 0 if the moment can't be read. Elevation may be 0,
  // whereas a heart rate, cadence or calorie count of 0 becomes null.
  return {
    kind: 'activity',
    id: record.id,
    date: date.slice(0, 10),
    startedAt: momentMillis(record.date) || 0,
    name: trimmedText(record.name) || categoryLabel || subSportLabel || sportLabel,
    activityType: sport,
    activityLabel: subSportLabel || (sport === 'OTHER' && categoryLabel) || sportLabel,
    intensity,
    intensityLabel: domain?.name ?? domainIntensityLabel(purpose) ?? INTENSITY_LABELS[intensity],
    clock: date.slice(11, 16),
    aiNamed: record.nameSource === 'AI',
    aiNaming: record.nameGenerationStatus === 'PENDING',
    isRun,
    routePolyline: summary?.routePolyline || null,
    noRouteReason: noRouteReason(item, sport),
    distanceKm,
    durationSeconds,
    paceSecondsPerKm: isRun && distanceKm && durationSeconds ? durationSeconds / distanceKm : null,
    speedKmh: ownSpeed ?? positiveNumberOrNull(summary?.avgSpeed),
    heartRate: positiveNumberOrNull(summary?.avgBPM),
    cadence: cadence && cadence * steps.multiplier,
    cadenceLabel: steps.label,
    cadenceUnit: steps.unit,
    elevationMeters: finiteNumberOrNull(record.totalElevationGainMeters),
    calories:
      positiveNumberOrNull(record.activeKilocalories) ?? positiveNumberOrNull(summary?.caloricExpenditure),
    fastestKmSeconds: fastestKmSpeed && 3600 / fastestKmSpeed,
    load: loadOf(summary),
    planned: Boolean(teamTrainSetIdOf(record) ?? personalTrainSetIdOf(record)),
    plan: planLink(record, personalPlans, teamPlans),
    visibility: record.visibility ?? null,
    raw: item,
  }
}
