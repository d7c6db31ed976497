/*
 * Shows whether the heart rate drifts less on long easy runs than it did up to 16 weeks ago.
 * `draw` picks the runs of one to four hours without repetitions, gives each its drift in per
 * cent, and fits a line with a margin through them. The headline compares the two ends of that
 * line, not two single runs.
 */
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { formatClock } from '../../../src/lib/durations.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { halvesOf } from '../../figures/runs.ts'
import { isEasy, repsOf } from '../../figures/which-run.ts'
import { runsOfDays, type Run } from '../../figures/glance.ts'
import { round } from '../../numbers.ts'
import type { SignaturePicture } from '../index.ts'

const SPAN_DAYS = 112
const GOOD = 5
const MIN_MINUTES = 60
const LONGEST_MINUTES = 240
const MIN = 4

/** How many per cent more heartbeats a kilometre took in the second half. The first half counts without its warm-up. */
function decouplingOf(run: Run): number | null {
  // Seconds per kilometre times beats per minute is proportional to beats per kilometre. With 360
  // s at 140 before and 365 s at 145 after, 52925 / 50400 gives 5 %.
  const { warm, second } = halvesOf(run) ?? {}
  return warm?.pace && warm.heartRate && second?.pace && second.heartRate
    ? round(100 * ((second.pace * second.heartRate) / (warm.pace * warm.heartRate) - 1), 1)
    : null
}

const minutesOf = ({ entry }: Run) => Math.round((entry.durationSeconds ?? 0) / 60)

type Drift = { day: number; decoupling: number }

/** A line fitted to all runs, with its margin of error */
function trendOf(runs: readonly Drift[]) {
  const count = runs.length
  const [x, y] = [meanOf(runs.map(({ day }) => day))!, meanOf(runs.map(({ decoupling }) => decoupling))!]
  const spread = sumOf(runs.map(({ day }) => (day - x) ** 2)) || 1
  const slope = sumOf(runs.map(({ day, decoupling }) => (day - x) * (decoupling - y))) / spread
  const lineAt = (day: number) => y + slope * (day - x)
  // The line itself uses up two degrees of freedom; `MIN` runs keep the divisor at 2 or more.
  const error = Math.sqrt(
    sumOf(runs.map(({ day, decoupling }) => (decoupling - lineAt(day)) ** 2)) / (count - 2),
  )
  // The ends are taken from the first and last element, so the runs must come in order of date.
  const [from, to] = [runs[0]!.day, runs.at(-1)!.day]
  return Array.from({ length: 9 }, (_, step) => {
    const day = from + ((to - from) * step) / 8
    const off = 2 * error * Math.sqrt(1 / count + (day - x) ** 2 / spread)
    const middle = lineAt(day)
    return {
      day: round(day, 1),
      lo: round(middle - off, 2),
      mid: round(middle, 2),
      hi: round(middle + off, 2),
    }
  })
}

/**
 * Both ends are rounded before they are compared: 4.6 and 5.4 both become 5, which counts as no
 * change, but the unrounded 5.4 is still above `GOOD`.
 */
function messageOf(before: number, now: number): string {
  const change = Math.round(now) - Math.round(before)
  if (change < 0) return `长跑后半程，心率漂移小了`
  if (change > 0) return `长跑后半程，心率漂移大了`
  return now <= GOOD ? '长跑后半程，心率稳得住' : '长跑后半程，心率还在往上漂'
}

export default {
  kind: 'aerobic_decoupling',
  draw(glance) {
    const { today } = glance
    // Today is one of the days, so they are numbered from 0 to 111.
    const from = shiftDateKey(today, 1 - SPAN_DAYS)
    const runs = runsOfDays(glance, SPAN_DAYS)
      .filter((run) => isEasy(run) && !repsOf(run).length)
      .filter((run) => minutesOf(run) >= MIN_MINUTES && minutesOf(run) <= LONGEST_MINUTES)
      .flatMap((run) => {
        const decoupling = decouplingOf(run)
        return decoupling === null
          ? []
          : [
              {
                id: run.entry.id,
                day: daysBetween(from, run.day),
                date: run.day,
                decoupling,
                km: round(run.entry.distanceKm ?? 0, 1),
                minutes: minutesOf(run),
                pace: formatClock(run.entry.paceSecondsPerKm),
              },
            ]
      })
    if (runs.length < MIN) return null
    const trend = trendOf(runs)
    return {
      headline: messageOf(trend[0]!.mid, trend.at(-1)!.mid),
      context: `近 16 周 · ${runs.length} 次一小时以上的轻松跑`,
      method: '解耦是后半程同样的心跳少跑了百分之几，前面热身的 1 公里不算。天热和缺水时，这个数也会变大。',
      runs,
      trend,
      spanDays: SPAN_DAYS - 1,
      goodPercent: GOOD,
      from,
      to: today,
    }
  },
} satisfies SignaturePicture
