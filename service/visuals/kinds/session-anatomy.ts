import { peakLine } from '../../../src/activity/chart/bins.ts'
import { samplesBetween } from '../../../src/activity/chart/samples.ts'
import { spanOfRep } from '../../../src/activity/overview/bar-spans.ts'
import { monthDayLabel } from '../../../src/lib/time.ts'
import type { ActivityTrack, SampleSpan } from '../../../src/training/track.ts'
import type { RepBout } from '../../../src/training/zones/reps.ts'
import { EVEN_SECONDS, halvesOf, repsFigures, runSituations } from '../../figures/runs.ts'
import { lastReps, repsOf, runInQuestion } from '../../figures/which-run.ts'
import type { Glance, Run } from '../../figures/glance.ts'
import { round } from '../../numbers.ts'
import { segmentationOf } from '../../runs/segmentation.ts'
import type { SignaturePicture } from '../index.ts'
import { kmSplitsOf, trackOf, type RunTrack } from '../run-detail.ts'

/** Questions about reps or hard sessions mean a run with reps, if there is one. */
const requestedRun = (glance: Glance): Run | undefined =>
  ['reps', 'hard'].includes(glance.parsed.kind ?? '')
    ? (lastReps(glance) ?? runInQuestion(glance))
    : runInQuestion(glance)

// ---- The heart rate ----

type Beats = [seconds: number, beats: number | null]

/** The heart rate by seconds since `from`, with only as many points as a drawing can show */
const beatsWithin = ({ seconds, heartRate }: ActivityTrack, from: number, to: number): Beats[] =>
  peakLine(seconds, heartRate, { min: from, max: to }, true)
    .filter(([time]) => !(time < from || time > to))
    .map(([time, beats]) => [round(time - from), Number.isNaN(beats) ? null : beats])

/** Seconds until two thirds of the heart rate's change are done; undefined unless it changes by more than 10 beats */
function lagOf({ seconds, heartRate }: ActivityTrack, { from, to }: SampleSpan): number | undefined {
  const change = heartRate[to]! - heartRate[from]!
  if (!(Math.abs(change) > 10)) return undefined
  const within = heartRate.subarray(from, to + 1)
  const offset = within.findIndex((beats) => (beats - heartRate[from]!) / change >= 0.63)
  return offset < 0 ? undefined : Math.round(seconds[from + offset]! - seconds[from]!)
}

/** The heart rate's fall after a rep only counts for so many seconds. */
const LONGEST_RECOVERY = 180

function heartOfRep(track: ActivityTrack, span: SampleSpan, next: SampleSpan | undefined) {
  const { seconds, heartRate } = track
  const end = seconds[span.to]!
  const until = Math.min(next ? seconds[next.from]! : end, end + LONGEST_RECOVERY)
  const recovery = next && samplesBetween(seconds, end, until)
  const drop = recovery && heartRate[recovery.from]! - heartRate[recovery.to]!
  const peak = Math.max(...heartRate.subarray(span.from, span.to + 1).filter((beats) => beats > 0))
  return {
    ...(Number.isFinite(peak) && { peakBpm: peak }),
    riseTau: lagOf(track, span),
    ...(recovery &&
      drop! > 0 && {
        recoveryDrop: Math.round(drop!),
        recoverySeconds: Math.round(until - end),
        recoveryTau: lagOf(track, recovery),
      }),
    curve: beatsWithin(track, seconds[span.from]!, end),
  }
}

// ---- Reps ----

const ROLES: Record<string, string> = {
  WARMUP: 'warmup',
  WORK: 'work',
  RECOVERY: 'recovery',
  COOLDOWN: 'cooldown',
}

export function repsIn(run: Run, track: ActivityTrack, bouts: readonly RepBout[]) {
  const { segmentation } = segmentationOf(run.activity)!
  const spans = bouts.map((rep) => spanOfRep(rep, segmentation, track))
  const reps = bouts.flatMap((rep, index) => {
    const span = spans[index]
    return span
      ? [
          {
            n: index + 1,
            pace: round(rep.paceSecPerKm!, 1),
            start: track.seconds[span.from]!,
            end: track.seconds[span.to]!,
            ...heartOfRep(track, span, spans[index + 1] ?? undefined),
          },
        ]
      : []
  })
  const timeline = (segmentation.segments ?? []).map(({ role, elapsedStartS, elapsedEndS }) => ({
    role: ROLES[role ?? ''],
    start: elapsedStartS,
    end: elapsedEndS,
  }))
  return { mode: 'reps', reps, timeline }
}

/** Judges the reps as the coach's answer does. */
function repsMessage(glance: Glance, reps: ReturnType<typeof repsIn>['reps']): string {
  const { steady, faded, rising } = runSituations
  const drops = reps.flatMap(({ recoveryDrop }) => recoveryDrop ?? [])
  const heart = drops.length && drops.every((drop) => drop >= 28) ? '，心率降得下来' : ''
  if (steady(glance)) return `每组一样快${heart}`
  if (faded(glance)) return '第一组快了，后面在还债'
  return rising(glance) ? `越跑越快${heart}` : `第 ${repsFigures(glance).slowest} 组最慢${heart}`
}

// ---- Kilometres ----

/** The halves of which the coach's answer speaks; null if their paces aren't known */
function halvesIn(run: Run, { metresOnFoot }: RunTrack) {
  const { first, second } = halvesOf(run) ?? {}
  if (!first?.pace || !second?.pace) return null
  return {
    first: Math.round(first.pace),
    second: Math.round(second.pace),
    /** The first kilometre of which most is in the second half */
    secondStartsAt: Math.ceil(metresOnFoot / 2000 + 0.5),
  }
}

function kmMessage(halves: ReturnType<typeof halvesIn>): string {
  const change = halves ? halves.second - halves.first : 0
  if (Math.abs(change) <= EVEN_SECONDS) return '前后半程一样稳'
  return change < 0 ? `后半程每公里快了 ${-change} 秒` : `后半程每公里慢了 ${change} 秒`
}

export default {
  kind: 'session_anatomy',
  draw(glance) {
    const run = requestedRun(glance)
    const track = run && trackOf(run)
    if (!track) return null
    const durationS = track.seconds.at(-1)!
    const context = `${monthDayLabel(run.day)} · ${run.entry.name}`
    const hr = beatsWithin(track, 0, durationS)
    const bouts = repsOf(run)
    if (bouts.length) {
      const data = repsIn(run, track, bouts)
      return {
        headline: repsMessage(glance, data.reps),
        context,
        method:
          '组间降幅是一组结束到下一组开始（最多 3 分钟）心率降了多少。时间常数是心率走完变化的三分之二要几秒。',
        ...data,
        hr,
        durationS,
      }
    }
    const splits = kmSplitsOf(track).map(({ km, seconds, avgHr }) => ({
      index: km,
      pace: seconds,
      seconds,
      avgHr,
    }))
    if (splits.length < 2) return null
    const halves = halvesIn(run, track)
    // Slow kilometres count in the halves, too, so none is marked as left out.
    return { headline: kmMessage(halves), context, mode: 'km', splits, halves, outliers: [], hr, durationS }
  },
} satisfies SignaturePicture
