import { domainIntensityLabel } from '../../src/training/entries/activity-entries.ts'
import { zonedHour } from '../../src/lib/time.ts'
import type { Activity } from '../runs/activity.ts'
import { activityWithId, changeActivity, type Diary } from './diary.ts'

const THINKS_MS = 2000
const TIMES = [
  [5, '深夜'],
  [9, '清晨'],
  [12, '上午'],
  [17, '午后'],
  [20, '傍晚'],
  [24, '夜里'],
] as const

/** 傍晚 12.6 公里，阈值强度 */
export function nameFor({ item: { trainResult, summary } }: Activity, zone: string): string | null {
  if (!summary?.distance) return null
  const [, time] = TIMES.find(([until]) => zonedHour(trainResult.date, zone) < until)!
  return [`${time} ${summary.distance.toFixed(1)} 公里`, domainIntensityLabel(summary.dominantPurpose)]
    .filter(Boolean)
    .join('，')
}

/** The coach takes a moment to find a name. Until then, the status is PENDING. */
export function generateName(diary: Diary, activity: Activity, zone: string): Activity {
  const name = nameFor(activity, zone)
  const done = name
    ? { name, nameSource: 'AI', nameGenerationStatus: 'SUCCEEDED' }
    : { nameGenerationStatus: 'FAILED' }
  const named = changeActivity(diary, activity, { nameGenerationStatus: 'PENDING' })
  setTimeout(() => {
    // The activity may have been changed or deleted meanwhile. A name that the runner typed ends the search.
    const latest = activityWithId(diary, named.item.trainResult.id)
    if (latest?.item.trainResult.nameGenerationStatus === 'PENDING') changeActivity(diary, latest, done)
  }, THINKS_MS).unref()
  return named
}
