/*
 * Turns a record and its summary into figures that are ready to show, with units, rounding and
 * texts. The sport is settled first, as it decides between pace and speed, the unit of the cadence
 * and whether a completion percentage makes sense. For records that aren't a training, the sources
 * of distance, duration and load are replaced by null, so those figures drop out without a check
 * of their own. Measured values such as heart rate and elevation are still read from the summary.
 */
import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import type { IntensityZone, TrainResult, TrainResultItem } from '@/lib/api/records'
import { formatHoursClock, formatIsoDurationClock } from '@/lib/durations'
import { cadenceUnitOf } from '@/training/activity/cadence'
import { recordActivityDate } from '@/training/entries/activity-entries'
import {
  isPaceAnchorMissing,
  loadStatusNote,
  PACE_LOAD_METHOD,
} from '@/training/zones/intensity-distribution'
import { finiteNumberOrNull, positiveNumberOrNull } from '@/lib/checks'
import { distance, pace, speed, type Quantity } from '@/training/quantities'
import {
  isStrengthCategory,
  isTrainingType,
  normalizeSportType,
  sportLabel,
  strengthCategoryLabel,
  strengthSubSportLabel,
} from '@/training/workout/sport'

/** An activity's figures; null if unknown, or if they don't apply to this activity */
export interface ActivityViewModel {
  id: number
  type: string
  title: string | null
  subtitle: string | null
  /** 2026/03/08 */
  date: string
  distance: Quantity | null
  duration: string | null
  absoluteLoad: number | null
  relativeLoadScore: number | null
  relativeLoadLevel: string | null
  /** 0 to 1 */
  effortScore: number | null
  dominantZone: IntensityZone | null
  /** There are too few runs yet to compare this one with. */
  relativeLoadBaselinePending: boolean
  tlCaveat: string | null
  tlIsManual: boolean
  /**
   * Not set for a load entered by hand, which needs no threshold.
   */
  tlNeedsThreshold: boolean
  isCycling: boolean
  /** Rides have `avgSpeed` and `fastestKmSpeed`, everything else `avgPace` and `fastestKm`. */
  avgPace: Quantity | null
  avgSpeed: Quantity | null
  fastestKm: Quantity | null
  fastestKmSpeed: Quantity | null
  /**
   * The plain numbers in km/h are filled whatever the sport, also where `avgSpeed` is null because
   * a pace is shown.
   */
  avgSpeedKmh: number | null
  fastestKmSpeedKmh: number | null
  /**
   * Already multiplied for `cadenceUnit`: a run recorded with 88 has 176 spm, a ride with 88 stays
   * at 88 rpm.
   */
  avgCadence: number | null
  cadenceLabel: string
  cadenceUnit: string
  avgPower: number | null
  avgHeartRate: number | null
  calories: number | null
  totalElevationGain: number | null
  totalElevationLoss: number | null
  /**
   * Rounded for display; `avgElevationMeters` keeps the fraction.
   */
  avgElevation: number | null
  elevationRange: string | null
  avgElevationMeters: number | null
  minElevationMeters: number | null
  maxElevationMeters: number | null
  /** Per cent of the planned session */
  trainingCompletion: number | null
  /** The watch recorded health data or sitting, not a training. */
  isHealthMonitor: boolean
}

// ---- Sports ----

const isRide = ({ activityType }: TrainResult) => normalizeSportType(activityType) === 'RIDE'

export function isStrengthConditioning({ activityType, activitySubType }: TrainResult): boolean {
  const sport = normalizeSportType(activityType)
  // Under the general sport OTHER, only the sub-sport tells: CORE counts as strength, for example.
  return sport === 'STRENGTH' || (sport === 'OTHER' && isStrengthCategory(activitySubType))
}

function typeLabel({ activityType: sport, activitySubType: subSport }: TrainResult): string {
  const ownLabel = strengthSubSportLabel(sport, subSport)
  // A label of its own for the pair wins. Without a sub-sport the sport's name stands alone;
  // otherwise both are joined, as in "跑步 · 越野跑".
  if (ownLabel || !subSport) return ownLabel ?? sportLabel(sport)
  return `${sportLabel(sport)} · ${strengthCategoryLabel(subSport) ?? sportLabel(subSport)}`
}

// ---- Texts ----

const rounded = (value: unknown): number | null => {
  // Null stays null and isn't turned into 0, so an unknown figure can't pass for a measured zero.
  const number = finiteNumberOrNull(value)
  return number === null ? null : Math.round(number)
}

/**
 * From km/h to seconds per kilometre: 12 km/h gives 300. A missing speed counts as 0 and the
 * division gives Infinity, which `pace` answers with null.
 */
const paceAt = (kmh: number | null | undefined) => pace(3600 / (kmh ?? 0))

const NOTABLE_RANGE_M = 10

function rangeText(min: number | null, max: number | null): string | null {
  // Compares the unrounded heights: 20.4 to 29.9 m is a range of 9.5 m and gives no text, 20.4 to
  // 31 m gives "20-31 米".
  if (min === null || max === null || max - min < NOTABLE_RANGE_M) return null
  return `${Math.round(min)}-${Math.round(max)} 米`
}

/**
 * The plan match affects the completion percentage alone; the other figures come from the record
 * and its summary.
 */
export function buildActivityViewModel(
  { trainResult: record, summary }: TrainResultItem,
  planMatch?: ActivityPlanMatch | null,
): ActivityViewModel {
  const isHealthMonitor = !isTrainingType(record.activityType)
  const isCycling = isRide(record)
  const isStrength = isStrengthConditioning(record)
  const cadence = cadenceUnitOf(record)
  // For health data and sitting, no distance, duration or load is shown, even if one was typed by hand.
  const [training, entry] = isHealthMonitor ? [null, null] : [summary, record]

  // The summary's distance comes first. One of 0 isn't positive and so gives way to the distance
  // typed by hand, which `??` alone wouldn't do.
  const distanceKm = positiveNumberOrNull(training?.distance) ?? positiveNumberOrNull(entry?.manualDistanceKm)
  // Only a fallback: it is formatted if the summary's duration yields no text.
  const manualSeconds = positiveNumberOrNull(entry?.manualDurationSeconds)
  const method = training?.trainLoadMethod
  const relativeLoadScore = rounded(training?.relativeLoadScore)
  // Strength training without an applicable load gets no note about it, while another sport with
  // this status still goes through `loadStatusNote`.
  const isLoadMeaningless = isStrength && summary?.trainLoadStatus === 'not_applicable'
  // Read from `summary` rather than `training`, so a record of health data keeps its elevations.
  const minElevationMeters = finiteNumberOrNull(summary?.minElevationMeters)
  const maxElevationMeters = finiteNumberOrNull(summary?.maxElevationMeters)

  // Empty names and descriptions become null through `||`. The baseline is pending only if a load
  // by pace was computed successfully but has no relative score yet. A missing cadence is replaced
  // by NaN before the multiplication, because null times 2 would be 0 and show as a real cadence.
  return {
    id: record.id,
    type: typeLabel(record),
    title: record.name || null,
    subtitle: record.description || null,
    date: recordActivityDate(record).slice(0, 10).replaceAll('-', '/'),
    distance: distanceKm ? distance(distanceKm, 2) : null,
    duration:
      formatIsoDurationClock(training?.exerciseTime) ||
      (manualSeconds ? formatHoursClock(manualSeconds) : null),
    absoluteLoad: rounded(training?.avgTrainLoad),
    relativeLoadScore,
    relativeLoadLevel: training?.relativeLoadLevel ?? null,
    effortScore: finiteNumberOrNull(training?.effortScore),
    dominantZone: training?.dominantZone ?? null,
    relativeLoadBaselinePending:
      method === PACE_LOAD_METHOD && training?.trainLoadStatus === 'ok' && relativeLoadScore === null,
    tlCaveat: training && !isLoadMeaningless ? loadStatusNote(summary) : null,
    tlIsManual: method === 'manual',
    tlNeedsThreshold: method !== 'manual' && isPaceAnchorMissing(training?.trainLoadThresholdSource),
    isCycling,
    avgPace: isCycling ? null : paceAt(training?.avgSpeed),
    avgSpeed: isCycling ? speed(training?.avgSpeed) : null,
    fastestKm: isCycling ? null : paceAt(training?.fastestKmSpeed),
    fastestKmSpeed: isCycling ? speed(training?.fastestKmSpeed) : null,
    avgSpeedKmh: finiteNumberOrNull(summary?.avgSpeed),
    fastestKmSpeedKmh: finiteNumberOrNull(summary?.fastestKmSpeed),
    avgCadence: rounded((summary?.avgCadence ?? NaN) * cadence.multiplier),
    cadenceLabel: cadence.label,
    cadenceUnit: cadence.unit,
    avgPower: rounded(summary?.avgPower),
    avgHeartRate: rounded(summary?.avgBPM),
    calories: rounded(training?.caloricExpenditure ?? entry?.activeKilocalories),
    totalElevationGain: rounded(record.totalElevationGainMeters),
    totalElevationLoss: rounded(record.totalElevationLossMeters),
    avgElevation: rounded(summary?.avgElevationMeters),
    elevationRange: rangeText(minElevationMeters, maxElevationMeters),
    avgElevationMeters: finiteNumberOrNull(summary?.avgElevationMeters),
    minElevationMeters,
    maxElevationMeters,
    trainingCompletion: isStrength || planMatch?.changed ? null : rounded(training?.completePercentage),
    isHealthMonitor,
  }
}
