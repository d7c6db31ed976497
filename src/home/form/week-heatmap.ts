import type { IntensityZone, ScheduleData, TrainSet } from '@/lib/api/records'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'
import { datesFrom, mondaysUntil } from '@/training/load/training-weeks'
import { slashDate, weekdayName } from '@/training/format'
import { isTrainingType, normalizeSportType } from '@/training/workout/sport'
import { zoneName } from '@/training/workout/zone-names'
import { zoneFromText } from '@/training/zones/intensity-distribution'
import { personalTrainSetIdOf } from '@/training/entries/plan-match'

/** Twelve weeks at a glance: how far and how hard the runner trained, and what was or is planned */

const WEEKS = 12

export const heatmapRange = (today: DateKey): WeekRange => ({
  dateFrom: mondaysUntil(today, WEEKS)[0]!,
  dateTo: shiftDateKey(mondayOf(today), WEEK_LENGTH - 1),
})

export interface HeatCell {
  date: DateKey
  /** Of runs only */
  km: number
  /** The hardest zone of what was done or, if nothing was, of what was planned */
  zone: IntensityZone | null
  state: 'done' | 'planned' | 'none'
  today: boolean
  future: boolean
}

interface HeatWeek {
  monday: DateKey
  cells: HeatCell[]
  /** Unrounded, so that the weeks add up */
  km: number
}

const TRAINING_CLASS_ZONES: Record<string, IntensityZone> = {
  RECOVERY: 'Z1',
  ACTIVATION: 'Z1',
  AEROBIC_BASE: 'Z2',
  THRESHOLD_OR_STEADY: 'Z3',
  SEVERE_DOMAIN_INTERVAL: 'Z5',
  SPEED_EXPOSURE: 'Z6',
  SPRINT_PROXY: 'Z7',
}

type MaybeZone = IntensityZone | null | undefined
const hardest = (...zones: MaybeZone[]): IntensityZone | null =>
  zones
    .filter((zone) => zone != null)
    .sort()
    .at(-1) ?? null

/** The hardest zone in a code such as AEROBIC_BASE+ACTIVATION */
const dominantPurposeZone = (purpose: string | null | undefined): IntensityZone | null =>
  hardest(...(purpose ?? '').split(/[+,]/).map((name) => TRAINING_CLASS_ZONES[name.trim().toUpperCase()]))

const plannedZone = ({ details }: TrainSet): IntensityZone | null =>
  zoneFromText(details?.purpose) ?? zoneFromText(details?.name)

export const roundToTenth = (km: number) => Math.round(km * 10) / 10

/** For each day, the zones of its planned sessions, or of its activities */
type DayZones = Map<DateKey, MaybeZone[]>
const note = (days: DayZones, date: DateKey, zone: MaybeZone) =>
  days.set(date, [...(days.get(date) ?? []), zone])

/** Oldest week first, Monday first */
export function buildWeekHeatmap(training: ScheduleData, today: DateKey): HeatWeek[] {
  const { soloTrainSets, teamTrainSets, trainResults } = training
  const planned: DayZones = new Map()
  for (const set of [...soloTrainSets, ...teamTrainSets]) note(planned, set.date, plannedZone(set))

  const setZones = new Map(soloTrainSets.map((set) => [set.id, plannedZone(set)]))
  const done: DayZones = new Map()
  const distances = new Map<DateKey, number>()
  for (const { trainResult, summary } of trainResults) {
    if (!isTrainingType(trainResult.activityType)) continue
    const date = trainResult.date.slice(0, 10)
    const ownZone = dominantPurposeZone(summary?.dominantPurpose)
    note(done, date, ownZone ?? setZones.get(personalTrainSetIdOf(trainResult) ?? 0))
    if (normalizeSportType(trainResult.activityType) === 'RUN')
      distances.set(date, (distances.get(date) ?? 0) + (positiveNumberOrNull(summary?.distance) ?? 0))
  }

  const cellOn = (date: DateKey): HeatCell => ({
    date,
    km: roundToTenth(distances.get(date) ?? 0),
    zone: hardest(...(done.get(date) ?? planned.get(date) ?? [])),
    state: done.has(date) ? 'done' : planned.has(date) ? 'planned' : 'none',
    today: date === today,
    future: date > today,
  })
  return mondaysUntil(today, WEEKS).map((monday) => {
    const dates = datesFrom(monday)
    const km = sumOf(dates.map((date) => distances.get(date) ?? 0))
    return { monday, cells: dates.map(cellOn), km }
  })
}

// ---- Texts ----

export const zoneText = (zone: IntensityZone | null): string => zoneName(zone, 'RUNNING_PACE') || '强度未知'

/** 12 月 23 日 周三，跑了 12.5 公里，最大摄氧量强度 */
export function heatCellTitle({ date, km, zone, state, today, future }: HeatCell): string {
  const [, month, day] = date.split('-').map(Number)
  const what = { done: km ? `跑了 ${km} 公里` : '练了', planned: '排了课', none: future ? '还没到' : '没练' }[
    state
  ]
  const effort = state !== 'none' && zone ? `，${zoneText(zone)}` : ''
  return `${month} 月 ${day} 日 ${weekdayName(date)}${today ? '（今天）' : ''}，${what}${effort}`
}

export const heatWeekLabel = ({ monday }: HeatWeek, today: DateKey): string =>
  monday === mondayOf(today) ? '本周' : slashDate(monday)

export function heatWeekTitle(week: HeatWeek, today: DateKey): string {
  const isThisWeek = week.monday === mondayOf(today)
  const days = isThisWeek
    ? '本周'
    : `${slashDate(week.monday)}–${slashDate(shiftDateKey(week.monday, WEEK_LENGTH - 1))}`
  return `${days}，跑了 ${roundToTenth(week.km)} 公里`
}
