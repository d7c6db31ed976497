/*
 * Sorts the runs of sixteen calendar weeks into kinds and shows how often each kind was run in
 * each week. Each run gets exactly one kind; the kinds that occur become clusters with weekly
 * counts, and the runs become points that refer to their cluster. The headline tells what the
 * coach finds missing or, failing that, which kinds `readPortrait` finds neglected in the same
 * data. With too few runs there is no picture.
 */
import { medianOf } from '../../../src/lib/checks.ts'
import { mondayOf, daysBetween, shiftDateKey, WEEK_LENGTH } from '../../../src/lib/time.ts'
import {
  isKindNeglected,
  readPortrait,
  type SessionKind,
} from '../../../src/visuals/training-portrait/portrait.ts'
import { mentionsHill } from '../../../src/training/workout/hills.ts'
import { isHard, isLong, isRace, repsOf } from '../../figures/which-run.ts'
import { runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { weekSituations } from '../../figures/weeks.ts'
import { round } from '../../numbers.ts'
import type { SignaturePicture } from '../index.ts'

const WEEKS = 16
const GAP_WEEKS = 6
const MIN_RUNS = 8

/** By name, not by climb: where every run is hilly, no other kind would be left. */
const isOfHills = (run: Run) => mentionsHill(run.entry.name) && !isRace(run)
const isRecovery = ({ entry }: Run) => entry.intensity === 'recovery'

/** A run is of the first kind that fits. */
const KINDS: readonly { name: string; intensity: string; is: (run: Run) => boolean }[] = [
  { name: '上坡跑', intensity: 'speed', is: isOfHills },
  { name: '间歇', intensity: 'interval', is: (run) => !isRace(run) && repsOf(run).length > 0 },
  { name: '节奏跑', intensity: 'threshold', is: isHard },
  { name: '长距离', intensity: 'aerobic', is: isLong },
  { name: '恢复跑', intensity: 'recovery', is: isRecovery },
  { name: '有氧跑', intensity: 'aerobic', is: () => true },
]
/**
 * The position in this list is the cluster's `id`, to which the points refer as `c`. Kinds without
 * runs are skipped but keep their number, so ids may have gaps. The names must match those in
 * `KINDS`: runs of a kind that isn't listed here would be in no cluster.
 */
const SHOWN_ORDER = ['恢复跑', '有氧跑', '长距离', '节奏跑', '间歇', '上坡跑']

/**
 * Sessions with reps and hill runs are described by the name of the latest one, the others by
 * their median distance, where a missing distance counts as 0.
 */
function typicalOf(name: string, runs: readonly Run[]): string {
  if (name === '间歇' || name === '上坡跑') return runs.at(-1)!.entry.name
  return `${round(medianOf(runs.map(({ entry }) => entry.distanceKm ?? 0)) ?? 0)} 公里`
}

/** What the coach says is missing */
const MISSING: readonly [isMissing: (glance: Glance) => boolean, message: string][] = [
  [weekSituations.fewLong, '最近四周没有长距离'],
  [weekSituations.fewHard, '最近四周几乎都是慢跑'],
  [weekSituations.manyHard, '最近四周强度课偏多'],
]

function messageOf(glance: Glance, kinds: readonly SessionKind[]): string {
  // The first entry that applies wins, so the order of `MISSING` is an order of priority.
  // Neglected kinds are looked at only when none applies.
  const missing = MISSING.find(([isMissing]) => isMissing(glance))
  if (missing) return missing[1]
  const idle = kinds.filter((kind) => isKindNeglected(kind, GAP_WEEKS))
  if (!idle.length) return '每一类最近都练过'
  return idle.length === kinds.length ? `${GAP_WEEKS} 周没有跑了` : `${idle[0]!.name}空了 ${GAP_WEEKS} 周`
}

export default {
  kind: 'training_portrait',
  draw(glance) {
    // The Monday fifteen weeks before this week's, so that the current week, finished or not, is
    // the sixteenth. On a Wednesday that makes 105 + 3 = 108 days.
    const from = shiftDateKey(mondayOf(glance.today), -WEEK_LENGTH * (WEEKS - 1))
    const runs = runsOfDays(glance, daysBetween(from, glance.today) + 1)
    if (runs.length < MIN_RUNS) return null
    // The last entry of `KINDS` fits every run, so `find` can't come back empty.
    const nameOf = new Map(runs.map((run) => [run, KINDS.find(({ is }) => is(run))!.name]))
    const runsOf = (name: string) => runs.filter((run) => nameOf.get(run) === name)
    const clusters = SHOWN_ORDER.flatMap((name, id) => {
      const own = runsOf(name)
      if (!own.length) return []
      const weekly = Array<number>(WEEKS).fill(0)
      // Whole weeks since `from`: a run 17 days after it belongs to week 2, counted from 0. On a
      // Sunday today is day 111, which gives 15, the last index.
      for (const { day } of own) weekly[Math.floor(daysBetween(from, day) / WEEK_LENGTH)]! += 1
      const { intensity } = KINDS.find((kind) => kind.name === name)!
      const last = own.at(-1)!.day
      return [{ id, name, count: own.length, typical: typicalOf(name, own), last, weekly, intensity }]
    })
    const points = clusters.flatMap(({ id, name }) =>
      runsOf(name).map(({ entry, activity }) => ({
        minutes: round((entry.durationSeconds ?? 0) / 60),
        effort: round(activity.item.summary?.avgTrainLoad ?? 0, 1),
        c: id,
      })),
    )
    const data = { clusters, points, weeks: WEEKS, gapWeeks: GAP_WEEKS, from }
    return {
      headline: messageOf(glance, readPortrait(data).kinds),
      context: `近 ${WEEKS} 周 · ${runs.length} 次跑步`,
      method: '按名称、配速、时长和分组，把每次跑归为一类；每格的高度是那一周的次数。',
      ...data,
    }
  },
} satisfies SignaturePicture
