import { mondayOf, shiftDateKey, type DateKey } from '../src/lib/time.ts'
import { sampleId, todayOf } from './people.ts'
import type { World } from './world.ts'

/** Days and times in the sample texts: `-1:6` is last week's Sunday, `-4d` is four days ago. */

export function dayAt(world: World, text: string): DateKey {
  const today = todayOf(world, sampleId.runner)
  if (text.endsWith('d')) return shiftDateKey(today, Number.parseInt(text, 10))
  const [week, weekday] = text.split(':').map(Number)
  return shiftDateKey(mondayOf(today), week! * 7 + weekday!)
}

/** `-3:6 08:55` */
export function momentOf(world: World, text: string): string {
  const [day, time] = text.split(' ')
  return new Date(`${dayAt(world, day!)}T${time}:00+08:00`).toISOString()
}
