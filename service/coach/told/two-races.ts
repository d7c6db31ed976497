import { meanOf } from '../../../src/lib/checks.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { kilometresOf } from '../../figures/runs.ts'
import { dayText, paceText, spaced } from '../../figures/words.ts'
import { FADED } from './splits.ts'

/** 今年慢在哪: two races over the same distance, part by part */

const PARTS = 4
/** Nobody's half marathon is measured to the metre. */
const NEAR = 0.05

export const areAlike = (one: Run, other: Run) =>
  Math.abs((one.entry.distanceKm ?? 0) / (other.entry.distanceKm || Infinity) - 1) < NEAR

interface Part {
  from: number
  to: number
  pace: number
  lost: number
}

/** What each quarter of the one lost against the other, in seconds per kilometre */
function partsOf(one: Run, other: Run): Part[] {
  const [all, others] = [one, other].map((run) => kilometresOf(run).flatMap(({ pace }) => pace ?? [])) as [
    number[],
    number[],
  ]
  const count = Math.min(all.length, others.length)
  if (count < PARTS) return []
  const ends = Array.from({ length: PARTS + 1 }, (_, place) => Math.round((place * count) / PARTS))
  return ends.slice(1).map((to, place) => {
    const from = ends[place]!
    const [pace, then] = [all, others].map((paces) => meanOf(paces.slice(from, to))!) as [number, number]
    return { from: from + 1, to, pace, lost: pace - then }
  })
}

/** Where the later of them was slower, or quicker, than the earlier; null where no kilometre of them is known */
export function whereTold(one: Run, other: Run, isSlower: boolean, today: string): string[] | null {
  const [late, early] = one.day > other.day ? [one, other] : [other, one]
  const sign = isSlower ? 1 : -1
  const [most] = partsOf(late, early).sort((a, b) => sign * (b.lost - a.lost))
  if (!most) return null
  const [word, times] = [
    isSlower ? '慢' : '快',
    [late, early].map(
      ({ day, entry }) => `${dayText(day, today)}${formatClockDuration(entry.durationSeconds)}`,
    ),
  ]
  const lost = Math.round(sign * most.lost)
  const whole = `${times.join('，')}。`
  if (lost <= 0) return [`哪一段都没${word}：${whole}`].map(spaced)
  return [
    lost > FADED
      ? `${word}在第${most.from}到${most.to}公里，每公里${word}了${lost}秒，那段平均${paceText(most.pace)}。`
      : `没有哪段特别${word}，差得最多的是第${most.from}到${most.to}公里，每公里${lost}秒。`,
    whole,
  ].map(spaced)
}
