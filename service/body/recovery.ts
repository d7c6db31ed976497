/*
 * Turns the nights recorded by watches into one result per metric, and into warnings when two
 * nights running were worse than usual. `recoveryOf` runs `metricOf` on each entry of `METRICS`.
 * That picks a watch, works out the latest night it can have sent, and compares this night with
 * the runner's usual range. It returns early with just a state where there is nothing to compare.
 * A choice saved by `preferSource` lives in the world and takes effect the next time `sourceOf`
 * looks for a watch.
 */
import type { BodySignal, DeviceSyncState, WearableMetric } from '../../src/lib/api/status.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey, toDateKey, zonedHour, type DateKey } from '../../src/lib/time.ts'
import { bindingsOf, healthSourcesOf } from '../devices/bindings.ts'
import { people, todayOf } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { diaryOf } from '../training/diary.ts'
import { nightsUntil, type Night } from './nights.ts'
import { round } from '../numbers.ts'

/** A runner's nights as measured by watches, compared with this runner's usual nights */

type Measure = Exclude<keyof Night, 'date'>

/**
 * `signals` holds a text only for the direction that is worth a warning. Long sleep or a low
 * resting heart rate finds no entry and so stays silent.
 */
export const METRICS: readonly {
  key: Measure
  label: string
  unit: string
  signals: Record<string, string>
}[] = [
  { key: 'sleep', label: '睡眠', unit: '小时', signals: { BELOW: '连着两晚睡得少' } },
  { key: 'hrv', label: 'HRV', unit: 'ms', signals: { BELOW: 'HRV 连着两晚偏低' } },
  { key: 'resting-heart-rate', label: '静息心率', unit: 'bpm', signals: { ABOVE: '静息心率连着两晚偏高' } },
]
const DELIVERED: Partial<Record<string, readonly Measure[]>> = {
  HUAWEI: ['sleep', 'resting-heart-rate'],
  SUUNTO: ['sleep', 'resting-heart-rate'],
  ZEPP: ['sleep', 'resting-heart-rate'],
}
/**
 * A provider without an entry counts as measuring everything, so the table only has to name those
 * with gaps: HUAWEI gives false for `hrv`.
 */
const delivers = (provider: string, measure: Measure) => DELIVERED[provider]?.includes(measure) ?? true

const GETTING_UP = 7
const SPAN_DAYS = 28
const CALIBRATION_DAYS = 14
/** A watch in one of these states sends nothing any more. */
const LOCKED_OUT = ['REAUTH_NEEDED', 'NO_DATA_FROM_SOURCE', 'PROVIDER_LIMITED']
/** How many days ago it last sent a night */
const LOCKED_OUT_DAYS = 9

/** The watch that a runner has chosen for a metric, and since when */
const preferredSources = worldPart(
  'preferred-health-sources',
  () => new Map<string, { provider: string; since: DateKey }>(),
)

/**
 * One standard deviation either side of the mean: nights of 7 and 8 hours give 7 to 8, from a mean
 * of 7.5 and a deviation of 0.5. An empty list would divide by zero, but `metricOf` only gets here
 * with enough nights.
 */
function usualOf(values: readonly number[], digits: number) {
  const mean = sumOf(values) / values.length
  const deviation = Math.sqrt(sumOf(values.map((value) => (value - mean) ** 2)) / values.length)
  return { low: round(mean - deviation, digits), high: round(mean + deviation, digits) }
}

/**
 * The bounds themselves still count as in range.
 */
const stateBeside = (value: number, { low, high }: { low: number; high: number }) =>
  value < low ? 'BELOW' : value > high ? 'ABOVE' : 'IN_RANGE'

/**
 * Takes the watch that the runner has chosen, otherwise preferably one that works. `able` are the watches that measure
 * this metric.
 */
function sourceOf(world: World, userId: number, key: Measure, able: readonly DeviceSyncState[]) {
  const preferred = preferredSources(world).get(`${userId} ${key}`)
  // A chosen watch that is no longer among `able` is passed over. The last fallback needs a
  // non-empty list, which `metricOf` checks beforehand.
  const source =
    able.find(({ provider }) => provider === preferred?.provider) ??
    able.find(({ state }) => state === 'OK') ??
    able[0]!
  return { ...source, since: preferred?.since }
}

/** The latest night that the watch has already sent */
export function lastNightOf(state: string, now: Date, zone: string): DateKey {
  // At 06:30 on 10 May in the runner's zone, a working watch has only sent the night of 9 May;
  // from 07:00 it has that of 10 May. A locked-out one stops at 1 May.
  const isNew = state === 'OK' && zonedHour(now, zone) >= GETTING_UP
  return shiftDateKey(toDateKey(now, zone), LOCKED_OUT.includes(state) ? -LOCKED_OUT_DAYS : isNew ? 0 : -1)
}

export function metricOf(world: World, userId: number, { key, label, unit }: (typeof METRICS)[number]) {
  const sources = healthSourcesOf(bindingsOf(world, userId))
  const able = sources.filter(({ provider }) => delivers(provider, key))
  const metric = { key, label, unit, providers: able.map(({ provider }) => provider) }
  const devicesWithout = sources.map(({ provider }) => provider)
  const without = (state: string): { metric: WearableMetric; nights?: undefined } => ({
    metric: { ...metric, state, devicesWithout },
  })
  if (!able.length) return without(sources.length ? 'NOT_RECORDED' : 'NO_DEVICE')
  const { provider, state, since } = sourceOf(world, userId, key, able)
  if (state === 'SCOPE_MISSING') return without('MISSING_FROM_SOURCE')

  const { createdAt, timezone } = people(world).get(userId)!
  const last = lastNightOf(state, world.now(), timezone)
  // No nights exist from before the account, so an account created nine days before `last` has 9.
  // For a brand-new one this can be zero or negative, which the next check catches.
  const recorded = Math.min(SPAN_DAYS, daysBetween(toDateKey(createdAt, timezone), last))
  if (state === 'FIRST_SYNC_PENDING' || recorded < 1) return without('NO_DATA')
  const digits = key === 'sleep' ? 1 : 0
  // Values are rounded before the range is computed, so the comparison uses the same figures that
  // are shown.
  const nights = nightsUntil(diaryOf(world, userId), last, recorded).map((night) => ({
    date: night.date,
    value: round(night[key], digits),
  }))
  const latest = nights.at(-1)!.value
  const common = { ...metric, provider, since, latest, latestDate: last }
  // With 9 nights, 5 days are left. Neither a range nor nights are returned, so no signal can
  // arise either.
  if (recorded < CALIBRATION_DAYS)
    return {
      metric: { ...common, state: 'CALIBRATING', calibratingDaysLeft: CALIBRATION_DAYS - recorded },
    }
  const usual = usualOf(
    nights.map(({ value }) => value),
    digits,
  )
  const isStale = LOCKED_OUT.includes(state)
  return { metric: { ...common, ...usual, state: isStale ? 'STALE' : stateBeside(latest, usual) }, nights }
}

export function recoveryOf(world: World, userId: number) {
  const metrics = METRICS.map((kind) => ({ kind, ...metricOf(world, userId, kind) }))
  return {
    recovery: metrics.map(({ metric }): WearableMetric => metric),
    /** Only shown if the last two nights were both worse than usual */
    signals: metrics.flatMap(({ kind, metric, nights }): BodySignal[] => {
      // Without evidence, `before` and `last` are both undefined and thus equal, but the lookup
      // with an empty key finds no text.
      const evidence = metric.state === 'STALE' ? [] : (nights?.slice(-2) ?? [])
      const usual = { low: metric.low ?? 0, high: metric.high ?? 0 }
      const [before, last] = evidence.map(({ value }) => stateBeside(value, usual))
      const text = before === last && kind.signals[last ?? '']
      return text
        ? [{ key: `${kind.key}-nights`, metric: kind.key, text, provider: metric.provider, evidence }]
        : []
    }),
  }
}

/** False if the runner has no watch from this provider that measures the metric */
export function preferSource(world: World, userId: number, metric: string, provider: string): boolean {
  // An unknown metric finds no record and is refused like a provider that doesn't measure it.
  const measured = recoveryOf(world, userId).recovery.find(({ key }) => key === metric)
  if (!measured?.providers.includes(provider)) return false
  preferredSources(world).set(`${userId} ${metric}`, { provider, since: todayOf(world, userId) })
  return true
}
