import { runsOfDays, type Glance } from '../figures/glance.ts'
import { shortNumber } from '../figures/words.ts'

/** What he says of a run that ends in a car: that the drive isn't in his figures, and how to cut it off */

const LATE_DAYS = 28

export function driveLeftOut(glance: Glance, text: string): string | null {
  // With a comma it is told of that run; a sum has its longest one at the end of a sentence.
  const run = runsOfDays(glance, LATE_DAYS).find(
    ({ entry, recorded }) => recorded && text.includes(`${shortNumber(entry.distanceKm!)} 公里，`),
  )
  if (!run || glance.said?.includes(`${shortNumber(run.entry.distanceKm!)} 公里`)) return null
  const driven = shortNumber(run.recorded!.distanceKm! - run.entry.distanceKm!)
  return `后面 ${driven} 公里像在车上，没算。打开那次跑步，点菜单里的「裁剪首尾…」就能剪掉。`
}
