/*
 * Sets one result beside its equivalents at other race distances, with two estimates for each. A
 * distance and time stated in the question take precedence over the runner's recent efforts, and
 * the source label follows the same test. The picture is dropped if the input time can't be read
 * or its distance has no entry in RACES.
 */
import { parseClockTime } from '../../../src/training/ability/estimate.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { formatPaceFromTotals } from '../../../src/training/quantities.ts'
import { recentEquivalents } from '../../figures/ability.ts'
import { raceEquivalents, RACES } from '../../profile/race-equivalents.ts'
import type { ConceptPicture } from '../index.ts'

/** Race times grow with the distance to this power. */
const RIEGEL = 1.06

const metresOf = (name: string) => RACES.find(([known]) => known === name)?.[1]

export default {
  concept: 'race_equivalents',
  draw(glance) {
    const { km, seconds: statedSeconds } = glance.parsed
    const known = km && statedSeconds ? raceEquivalents(km * 1000, statedSeconds) : recentEquivalents(glance)
    const seconds = parseClockTime(known?.input.time)
    const metres = known && metresOf(known.input.distance)
    if (!known || !seconds || !metres) return null
    const others = known.equivalents.filter(({ distance }) => distance !== known.input.distance)
    return {
      data: {
        input: { ...known.input, pace: formatPaceFromTotals(seconds, metres) },
        vdot: known.vdot,
        source: km && statedSeconds ? '按你说的成绩' : '近 90 天的最快一段',
        equivalents: others.map(({ distance, daniels, reliability }) => {
          // Feeds both the power formula and the pace. From 5 km in 1200 s, 10 km comes to 1200 ×
          // 2^1.06, about 2502 s.
          const length = metresOf(distance)!
          return {
            distance,
            daniels,
            riegel: formatClockDuration(seconds * (length / metres) ** RIEGEL),
            danielsPace: formatPaceFromTotals(parseClockTime(daniels)!, length),
            reliability,
          }
        }),
      },
    }
  },
} satisfies ConceptPicture
