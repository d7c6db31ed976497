/*
 * Turns the times of full kilometres into at most 20 bars. Consecutive splits are first put into
 * groups of equal size, and each group gets its mean pace. Heights and the fastest mark come in a
 * second pass, because both depend on the paces of all groups.
 */
import type { LoadProfile } from '@/training/zones/anchors'
import { sumOf } from '@/lib/checks'
import type { KmSplit } from './km-splits'
import { paceBar, paceHeightScale, type PaceBar } from '@/training/activity/pace-bars'

export interface KmBar extends PaceBar {
  firstKm: number
  lastKm: number
  /** 第 3 公里, 第 1–3 公里 */
  range: string
  isFastest: boolean
}

const MAX_BARS = 20
const LOWEST_PER_CENT = 30

export const kmHeightScale = (bars: readonly Pick<KmBar, 'pace'>[]) =>
  paceHeightScale(
    bars.map(({ pace }) => pace),
    LOWEST_PER_CENT,
  )

/** How many kilometres a bar stands for; the last may have fewer */
export const kmsPerBar = (splits: readonly KmSplit[]): number => Math.ceil(splits.length / MAX_BARS)

/** The pace of every kilometre, or of several together on a long run. */
export function kmPaceBars(splits: readonly KmSplit[], profile: LoadProfile | null | undefined): KmBar[] {
  const size = kmsPerBar(splits)
  // Without splits the size is 0, which gives no groups and avoids dividing 0 by 0.
  const groups = Array.from({ length: size && Math.ceil(splits.length / size) }, (_, index) => {
    const members = splits.slice(index * size, (index + 1) * size)
    const [firstKm, lastKm] = [members[0]!.km, members.at(-1)!.km]
    return { firstKm, lastKm, pace: sumOf(members.map(({ seconds }) => seconds)) / members.length }
  })
  const heightOf = kmHeightScale(groups)
  // Compared with the group means, not with single kilometres; groups that tie are all marked as
  // fastest.
  const fastest = Math.min(...groups.map(({ pace }) => pace))
  return groups.map(({ firstKm, lastKm, pace }) => ({
    ...paceBar(pace, heightOf(pace), profile),
    firstKm,
    lastKm,
    range: firstKm === lastKm ? `第 ${lastKm} 公里` : `第 ${firstKm}–${lastKm} 公里`,
    isFastest: pace === fastest,
  }))
}
