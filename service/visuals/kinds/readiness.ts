/*
 * Gathers today's readiness score, the nightly recovery metrics and the recent training loads into
 * one picture. Score and metrics are independent: either is enough to draw, and only the lack of
 * both gives null. The headline weighs more than the score, since an injury comes first and any
 * limit on training replaces the advice with a neutral line.
 */
import { finiteNumberOrNull } from '../../../src/lib/checks.ts'
import { providerName } from '../../../src/training/stamina/labels.ts'
import { normalizeReadiness, readinessLedgerText } from '../../../src/training/stamina/readings.ts'
import { tierOf } from '../../../src/training/stamina/stamina-model.ts'
import { metricOf, METRICS } from '../../body/recovery.ts'
import { bodyStatusOf } from '../../body/status.ts'
import { activitiesOf, type Glance } from '../../figures/glance.ts'
import { limitsOn } from '../../figures/limits.ts'
import { round } from '../../numbers.ts'
import { dailyLoadsUntil } from '../../training/loads.ts'
import { injuryContext } from '../injury.ts'
import type { SignaturePicture } from '../index.ts'

const SHOWN_DAYS = 28

const MESSAGES = {
  ramp: '今天可以上强度',
  hold: '今天可以上强度',
  cut: '今天轻松跑就好',
  recover: '今天先歇一天',
  stop: '今天先歇一天',
}

const KEYS: Record<string, string> = { 'resting-heart-rate': 'resting_hr' }
/**
 * Current metrics take the places 0 to 2. Stale or empty ones move back by three, so a stale 'hrv'
 * at 3 follows a current 'sleep' at 2.
 */
const ORDER = ['hrv', 'resting_hr', 'sleep']
/** Metrics without any nights, or without recent ones, come last. */
const orderOf = ({ key, state, series }: { key: string; state: string; series: readonly unknown[] }) =>
  ORDER.indexOf(key) + (series.length && state !== 'STALE' ? 0 : ORDER.length)
/** A higher resting heart rate is worse, so it counts as a negative deviation. */
const signOf = (key: string) => (key === 'resting_hr' ? -1 : 1)

function nightMetrics({ world, userId }: Glance) {
  return METRICS.flatMap((kind) => {
    const { metric, nights = [] } = metricOf(world, userId, kind)
    const [low, high] = [finiteNumberOrNull(metric.low), finiteNumberOrNull(metric.high)]
    // A metric without a usable normal range is left out whole. Equal limits would make `sd` zero
    // and the division below meaningless.
    if (low === null || high === null || high <= low) return []
    const key = KEYS[kind.key] ?? kind.key
    // Treats the normal range as one deviation to either side of its middle. A resting heart rate
    // range of 48 to 56 gives mean 52 and sd 4, so 58 beats become -1.5.
    const [mean, sd] = [(low + high) / 2, (high - low) / 2]
    // Today's value and the past nights share this scale, so they can be compared directly.
    const z = (value: number) => round((signOf(key) * (value - mean)) / sd, 2)
    return [
      {
        key,
        label: kind.label,
        unit: kind.unit,
        today: metric.latest,
        todayZ: metric.latest === undefined || metric.latest === null ? null : z(metric.latest),
        todayDate: metric.latestDate,
        mean,
        sd,
        series: nights.map(({ date, value }) => ({ date, value, z: z(value) })),
        source: providerName(metric.provider),
        state: metric.state,
      },
    ]
  }).sort((one, other) => orderOf(one) - orderOf(other))
}

export default {
  kind: 'readiness',
  draw(glance) {
    const { world, userId, today } = glance
    const readiness = normalizeReadiness(bodyStatusOf(world, userId))
    const metrics = nightMetrics(glance)
    if (!readiness && !metrics.length) return null
    const injury = injuryContext(glance)
    const isFit = limitsOn(glance).allowed === 'all'
    // The score's advice appears only when everything is allowed, so it can't suggest intensity
    // against a limit.
    const message = readiness && isFit ? MESSAGES[tierOf(readiness.score)] : '夜里的数据都在这里'
    return {
      headline: injury ? `${injury.site}还没好，别上强度` : message,
      method:
        '就绪分看近来的训练负荷和夜间恢复，把握带是它的误差范围。σ 是和自己近 28 天的常态差了几个标准差；静息心率偏高记为负。',
      readiness: readiness && { ...readiness, ledgerSummary: readinessLedgerText(readiness) },
      metrics,
      loads: dailyLoadsUntil(activitiesOf(glance), today)
        .slice(-SHOWN_DAYS)
        .map(({ date, load }) => ({ date, load: round(load, 1) })),
      today,
    }
  },
} satisfies SignaturePicture
