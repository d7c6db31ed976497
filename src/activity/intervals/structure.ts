/*
 * Turns a rep structure into display texts: a title, up to three headline figures, lines of totals
 * and one line for each group of repeated reps. `structureSummary` takes its counts from the
 * interval workout if there is one, and its sums from the rep rows. It shows a sum only where both
 * agree on the count. The small helpers each format one figure or line, and replace or drop a
 * value that is missing.
 */
import { trimmedText } from '@/lib/checks'
import { splitMinutesSeconds } from '@/lib/durations'
import { paceText, paceWithoutUnit } from '@/training/quantities'
import { groupRepsByDistance, recoveryBoutIds, type RepGroup, type RepStructure } from '@/training/zones/reps'
import { summarizeReps, type RepSummary } from '../model/rep-rows'
import { clockText, countText, lengthText } from './measures'

/** What the service recognised in a session, in figures and words. */

interface StructureFigure {
  label: string
  value: string
  unit: string
}

interface StructureSummary {
  title: string
  /** 6 × 1000 米; null for reps that the service didn't recognise as an interval session */
  label: string | null
  workCount: number
  figures: StructureFigure[]
  /** 训练 6 次 · …, 恢复 6 段 · … */
  totals: string[]
  groups: { name: string; facts: string }[]
}

/** 4′05 is the value, and ″ is the unit, which is written smaller. */
function paceFigure(secondsPerKm: number): StructureFigure {
  const { minutes, seconds } = splitMinutesSeconds(secondsPerKm)
  return { label: '训练均配', value: `${minutes}′${String(seconds).padStart(2, '0')}`, unit: '″' }
}

/**
 * From 1000 m on, the size is in kilometres with one decimal: six reps of 1000 m give 6×1.0 km,
 * eight of 400 m give 8×400 m.
 */
function repeatFigure({ count, distanceM }: RepGroup): StructureFigure {
  const isLong = distanceM >= 1000
  const size = isLong ? (distanceM / 1000).toFixed(1) : Math.round(distanceM)
  return { label: '课表结构', value: `${count}×${size}`, unit: isLong ? 'km' : 'm' }
}

/**
 * Null, false and empty parts are dropped first, so a missing fact leaves no stray separator.
 */
const joined = (...parts: (string | null | false)[]) => parts.filter(Boolean).join(' · ')

const groupLine = (group: RepGroup) => ({
  name: `约 ${lengthText(group.distanceM) ?? '-'} × ${group.count}`,
  facts: joined(
    `均 ${paceWithoutUnit(group.avgPaceSecPerKm) || '-'}`,
    `最快 ${paceWithoutUnit(group.bestPaceSecPerKm) || '-'}`,
    `均心 ${group.avgHeartRate ? `${countText(group.avgHeartRate)} bpm` : '-'}`,
  ),
})

/** Whether the summary includes all reps or recoveries; otherwise its totals would be wrong. */
const isWhole = ({ count }: RepSummary, expected: number) => count === expected

export function structureSummary({ workout, reps, repRecoveries }: RepStructure): StructureSummary {
  const interval = workout?.type === 'INTERVAL' ? workout : null
  const work = summarizeReps(reps)
  const rest = summarizeReps(repRecoveries)
  // An empty or absent list of bouts falls through to the number of work segment ids, then to 0.
  // Without an interval workout the count is that of the rows themselves, so `knowsWork` is then
  // bound to hold.
  const workCount = interval
    ? interval.workBouts?.length || (interval.workSegmentIds?.length ?? 0)
    : work.count
  const restCount = interval ? recoveryBoutIds(interval).length : rest.count
  // A distance that was run only once is no repetition.
  const groups = groupRepsByDistance(reps).filter(({ count }) => count > 1)
  const repeated = interval ? undefined : groups.find(({ distanceM }) => distanceM > 0)
  // With five rows for six bouts, for example, the count of six is still shown, but pace, heart
  // rate, distance and duration are left out.
  const knowsWork = isWhole(work, workCount)
  const pace = knowsWork && work.avgPaceSecPerKm
  const heartRate = knowsWork && countText(work.avgHeartRate)

  return {
    title: interval ? '识别到间歇结构' : '识别到重复结构',
    label: interval && (trimmedText(interval.label) || (workCount ? `${workCount} 段间歇` : '间歇训练')),
    workCount,
    figures: [
      ...(repeated ? [repeatFigure(repeated)] : []),
      ...(pace ? [paceFigure(pace)] : []),
      ...(heartRate ? [{ label: '训练均心', value: heartRate, unit: 'bpm' }] : []),
    ],
    totals: [
      workCount &&
        joined(
          `训练 ${workCount} 次`,
          knowsWork && (lengthText(work.distanceM) ?? '-'),
          knowsWork && (clockText(work.durationS) ?? '-'),
          knowsWork && `最快 ${paceText(work.bestPaceSecPerKm) || '-'}`,
        ),
      restCount && joined(`恢复 ${restCount} 段`, isWhole(rest, restCount) && clockText(rest.durationS)),
    ].filter((text): text is string => Boolean(text)),
    groups: groups.map(groupLine),
  }
}
