import { runsOfDays, type Glance } from '../figures/glance.ts'
import { dayText, shortNumber } from '../figures/words.ts'

/** What he says of a run that ends in a car: whether the drive is in his figures, and how to cut it off */

const LATE_DAYS = 28
export const DRIVEN = '像在车上'

/** 坐车那段是哪天的 */
export function driveTold(glance: Glance): string[] | null {
  const run = runsOfDays(glance, LATE_DAYS).find(({ recorded }) => recorded)
  if (!run) return null
  const driven = shortNumber(run.recorded!.distanceKm! - run.entry.distanceKm!)
  return [
    `${dayText(run.day, glance.today)}的${run.entry.name}，最后 ${driven} 公里。`,
    '[做：打开那次跑步，点菜单里的「裁剪首尾…」]，剪掉就不算了。',
  ]
}

export function driveLeftOut(glance: Glance, text: string): string | null {
  const run = runsOfDays(glance, LATE_DAYS).find(
    ({ entry, recorded }) => recorded && text.includes(`${shortNumber(entry.distanceKm!)} 公里`),
  )
  const km = run && `${shortNumber(run.entry.distanceKm!)} 公里`
  // With a comma it is told of that run; a sum, which is that of the app's pages, ends with its longest one.
  const isInSum = km !== undefined && text.includes(`最长的一次 ${km}。`)
  if (!run || glance.said?.includes(km!) || !(isInSum || text.includes(`${km}，`))) return null
  const driven = shortNumber(run.recorded!.distanceKm! - run.entry.distanceKm!)
  return `后面 ${driven} 公里${DRIVEN}，${isInSum ? '总数里还算着' : '没算'}。打开那次跑步，点菜单里的「裁剪首尾…」就能剪掉。`
}
