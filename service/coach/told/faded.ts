/*
 * Counts the races whose second half was slower by a limit that the wording of the question sets,
 * and tells the number, the total and the latest one.
 */
import { halvesOf } from '../../figures/runs.ts'
import { isRace } from '../../figures/which-run.ts'
import type { FigureAsked } from '../reading/figure-asked.ts'
import { distanceText, nameOf, whenOf } from './amounts.ts'
import { runsMeant, type Teller } from './runs.ts'
import { FADED } from './splits.ts'

/** 全马跑崩过几次: races whose second half was so much slower */

export const OF_FADED = /崩|撞墙|垮|掉速|后半程?.{0,4}[掉慢]/
const BROKEN = /崩|撞墙|垮/
/** Seconds per kilometre that nobody loses on purpose */
const LOST = 15

export function fadedTold(teller: Teller, asked: FigureAsked): string[] {
  // The loss is in whole seconds, so FADED + 1 with >= means more than FADED.
  const least = BROKEN.test(asked.text) ? LOST : FADED + 1
  const races = runsMeant(teller, asked).filter(isRace)
  const faded = races.flatMap((run) => {
    const { first, second } = halvesOf(run) ?? {}
    // A race without both paces gets a loss of 0 but stays in the total. 300 and then 318 seconds
    // make 18.
    const lost = first?.pace && second?.pace ? Math.round(second.pace - first.pace) : 0
    return lost >= least ? { run, lost } : []
  })
  const what = `${races.length}场${asked.km ? distanceText(asked.km) : '比赛'}`
  const last = faded.at(-1)
  return last
    ? [
        `${teller.name}${whenOf(asked)}${faded.length}次，${what}里后半程每公里慢了${least}秒以上的都算。`,
        `最近一次是${nameOf(last.run, teller.glance.today)}，后半程每公里慢了${last.lost}秒。`,
      ]
    : [`一次都没有，${whenOf(asked)}${what}，后半程都没慢过${least}秒。`]
}
