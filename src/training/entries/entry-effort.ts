import { PURPOSE_LABELS } from '../load/training-days'
import { intensityColor, type IntensityClass } from '../zones/anchors'
import { isActivityEntry, type ActivityEntry, type TrainingEntry } from './entries'
import { isPlannedRace } from './plan-entries'

/** How hard an entry is or was, in a class, a word and a colour, and whether it is a race. */

const NAMED_INTENSITIES: [RegExp, IntensityClass][] = [
  [/冲刺|sprint/i, 'sprint'],
  [/最大摄氧|vo2|间歇|interval|×|\d\s*[x*]\s*\d/i, 'interval'],
  [/阈值|节奏|乳酸|tempo|threshold/i, 'threshold'],
  [/恢复|放松|recovery/i, 'recovery'],
  [/长距离|lsd|有氧|慢跑|轻松跑|easy/i, 'aerobic'],
]

/** If the service didn't classify an activity, its name may tell. */
export function classifyRunIntensityByName(entry: TrainingEntry): IntensityClass | 'strength' {
  if (!isActivityEntry(entry)) return entry.intensity
  if (entry.activityType === 'STRENGTH') return 'strength'
  if (entry.intensity !== 'unknown') return entry.intensity
  return NAMED_INTENSITIES.find(([words]) => words.test(entry.name))?.[1] ?? 'unknown'
}

/** The effort as a word. Empty if it is unknown or the name contains it, and for finished strength training. */
export function effortWord(entry: TrainingEntry): string {
  const intensity = classifyRunIntensityByName(entry)
  if (intensity === 'strength' || intensity === 'unknown') return ''
  const word = intensity === 'interval' ? '间歇' : PURPOSE_LABELS[intensity]
  return entry.name.includes(word) ? '' : word
}

export const isRacePlan = (entry: TrainingEntry): boolean =>
  !isActivityEntry(entry) && entry.raw !== null && isPlannedRace(entry.raw)

/** 北京马拉松 2025, 滨江 10 公里赛; but neither 马拉松配速跑 nor 赛前热身 */
const RACE_NAMES = /(马拉松|半马|全马|赛|marathon|race)[\s\d年]*$/i

/** A run whose name or type says that it was a race, planned or not */
export const isRaceRun = ({ isRun, distanceKm, name, raw }: ActivityEntry): boolean =>
  isRun &&
  distanceKm !== null &&
  (RACE_NAMES.test(name) || /race|competition/i.test(raw.trainResult.activitySubType ?? ''))

export function timelineIntensityColor(entry: TrainingEntry): string {
  if (isRacePlan(entry)) return 'var(--race-ink)'
  const intensity = classifyRunIntensityByName(entry)
  return intensity === 'strength' ? 'var(--foreground)' : intensityColor(intensity)
}
