import type { Point } from '@/charts/plot'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { dayIn, fieldsIn, numberIn, recordsIn, textIn, type Fields } from '../frame/record'
import { formatSignatureDate, formatSignedDelta } from '../frame/format'
import { LOAD_TIME_CONSTANTS, type LoadPoint } from './load-projection'
import type { TaperOption, TaperPlan, TaperRequest } from './taper'

/** Fitness, fatigue and form: as measured until today, then as projected for the chosen plan */

interface HistoryDay {
  date: DateKey
  ctl: number | null
  atl: number | null
}

export interface FormForecast extends TaperRequest {
  days: HistoryDay[]
  /** Index of the day that is marked with a dashed line */
  changeAt: number | null
  injurySite: string
  injuryStatus: string
}

const HORIZON_DAYS = 21

export function readFormForecast(data: Fields): FormForecast {
  const days = recordsIn(data.history).map(({ date, ctl, atl }) => ({
    date: dayIn(date),
    ctl: numberIn(ctl) ?? null,
    atl: numberIn(atl) ?? null,
  }))
  const context = fieldsIn(data.profileContext)
  const injury = fieldsIn(context.injury)
  const horizonDays = Math.max(1, Math.round(numberIn(data.horizonDays) ?? HORIZON_DAYS))
  const raceDate = dayIn(data.raceDate)
  const changeAt = days.findIndex(({ date }) => date && date === dayIn(data.changePoint))
  return {
    days,
    history: days.flatMap(({ ctl, atl }) => (ctl === null || atl === null ? [] : [{ ctl, atl }])),
    weekly: Array.isArray(data.weekly) ? data.weekly.map((load) => numberIn(load) ?? 0) : [],
    todayIso: dayIn(data.today) || (days.at(-1)?.date ?? ''),
    horizonDays,
    ctlDays: numberIn(data.ctlDays) ?? LOAD_TIME_CONSTANTS.ctlDays,
    atlDays: numberIn(data.atlDays) ?? LOAD_TIME_CONSTANTS.atlDays,
    hasRaceDate: raceDate !== '',
    raceLabel: raceDate ? `比赛日 ${formatSignatureDate(raceDate)}` : `${horizonDays} 天后`,
    injury: injury.active === true ? { active: true } : null,
    injurySite: textIn(injury.site) || '当前伤病部位',
    injuryStatus: textIn(injury.statusLabel) || '恢复期',
    eventSpectrum: textIn(context.eventSpectrum) || null,
    changeAt: changeAt > 0 ? changeAt : null,
  }
}

// ---- The drawing ----

const FRESH = { low: 0, high: 20 }
/** The scale of form always includes these values. */
const USUAL_FORM = [-30, 25]

/** About the width of a label, as a share of the drawing's width */
const LABEL_SHARE = 0.22

const courseOf = (points: readonly LoadPoint[], today: number, value: keyof LoadPoint): Point[] =>
  points.map((point, index) => [today + index + 1, point[value]])

/** The x axis counts the days from the first day shown. */
export function forecastPlot(
  { days, horizonDays, hasRaceDate }: FormForecast,
  plan: TaperPlan,
  option: TaperOption,
) {
  const today = days.length - 1
  const last = today + horizonDays
  const before = (value: (day: HistoryDay) => number | null): Point[] =>
    days.map((day, index) => [index, value(day)])
  const form = before(({ ctl, atl }) => (ctl === null || atl === null ? null : ctl - atl))
  const now = form.slice(-1)
  const expected = [...now, ...courseOf(option.points, today, 'tsb')]
  const unchanged = [...now, ...courseOf(plan.keep, today, 'tsb')]
  const ctl = [...before((day) => day.ctl), ...courseOf(option.points, today, 'ctl')]
  const atl = [...before((day) => day.atl), ...courseOf(option.points, today, 'atl')]

  const valuesOf = (...lines: Point[][]) => lines.flat().flatMap(([, value]) => value ?? [])
  const loads = valuesOf(ctl, atl)
  const forms = [...valuesOf(form, expected, unchanged), ...USUAL_FORM]
  const { startDays, cutPercent } = option
  const isChanged = hasRaceDate || cutPercent !== 0
  return {
    today,
    last,
    ctl,
    atl,
    form,
    expected,
    unchanged,
    fresh: FRESH,
    loadScale: { low: Math.min(...loads), high: Math.max(...loads), ticks: [] },
    formScale: { low: Math.min(...forms), high: Math.max(...forms), ticks: [] },
    /** The days on which the chosen plan changes the training; null if there are none */
    window: !isChanged
      ? null
      : hasRaceDate
        ? { from: Math.max(today, last - startDays), to: last }
        : { from: today, to: Math.min(last, today + startDays) },
    /**
     * Labels the line of unchanged training; null if the plan changes nothing. The label is written at the right end,
     * under `below`: the lowest value there of this line and the chosen plan's.
     */
    unchangedLabel: isChanged
      ? {
          text: `${hasRaceDate ? '不减' : '按原节奏'} ${formatSignedDelta(plan.keepEndTsb)}`,
          below: Math.min(
            ...valuesOf(expected.slice(-LABEL_SHARE * last), unchanged.slice(-LABEL_SHARE * last)),
          ),
        }
      : null,
  }
}

/** Describes one day, measured or projected. */
export function dayReading({ days, todayIso }: FormForecast, { points }: TaperOption, index: number) {
  const known = days[index]
  const ahead = index - days.length + 1
  const { ctl, atl } = known ?? points[ahead - 1] ?? { ctl: null, atl: null }
  const date = formatSignatureDate(known?.date ?? shiftDateKey(todayIso, ahead))
  if (ctl === null || atl === null) return { title: `${date} · 暂无`, text: '' }
  return {
    title: `${date} · ${known ? '' : '预计'}状态 ${formatSignedDelta(ctl - atl)}`,
    text: `体能 ${Math.round(ctl)}，疲劳 ${Math.round(atl)}`,
  }
}
