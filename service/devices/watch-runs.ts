import type { DeviceSyncResult } from '../../src/lib/api/devices.ts'
import { shiftDateKey, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { people } from '../people.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { activityWithId, addActivity, diaryOf } from '../training/diary.ts'
import { trainingHistoryOf } from '../runs/training-history.ts'
import { removeActivity } from '../training/linking.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'
import { worldPart, type World } from '../world.ts'

/** The runs that a watch remembers come into the diary of whoever binds it: at once, or one after the other. */

/** Whoever has a watch has run with it for some months. */
const WATCH_LIFE = { ...SAMPLE_RUNNERS.member!, weeks: 16, restsFor: 0 }

interface Reading {
  waiting: Activity[]
  startedAt: number
}
const readings = worldPart('device-readings', () => new Map<string, Reading>())
/** With their days: what the runner has deleted since doesn't come again. */
const brought = worldPart('device-runs', () => new Map<string, Map<number, DateKey>>())
const keyOf = (userId: number, vendor: string) => `${userId} ${vendor}`

/** Those of the last days that the diary doesn't know, oldest first */
function newRuns(world: World, userId: number, vendor: string, days: number) {
  const { timezone } = people(world).get(userId)!
  const today = toDateKey(world.now(), timezone)
  const from = shiftDateKey(today, -days)
  const remembered = trainingHistoryOf(WATCH_LIFE, userId, today, timezone).activities.filter(
    (activity) => dayOf(activity) >= from,
  )
  const before = brought(world).get(keyOf(userId, vendor))?.values() ?? []
  const known = new Set([...diaryOf(world, userId).activities.map(dayOf), ...before])
  return { remembered, fresh: remembered.filter((activity) => !known.has(dayOf(activity))) }
}

function add(world: World, userId: number, vendor: string, activity: Activity) {
  const { item, ...rest } = activity
  const diary = diaryOf(world, userId)
  const id = diary.nextActivityId++
  const createdAt = world.now().toISOString()
  addActivity(diary, { ...rest, item: { ...item, trainResult: { ...item.trainResult, id, createdAt } } })
  const ids = brought(world)
  const key = keyOf(userId, vendor)
  ids.set(key, new Map(ids.get(key)).set(id, dayOf(activity)))
}

export function readWatch(
  world: World,
  userId: number,
  vendor: string,
  days: number,
): Required<Pick<DeviceSyncResult, 'fetched' | 'imported' | 'skipped' | 'failed'>> {
  const { remembered, fresh } = newRuns(world, userId, vendor, days)
  for (const run of fresh) add(world, userId, vendor, run)
  return {
    fetched: remembered.length,
    imported: fresh.length,
    skipped: remembered.length - fresh.length,
    failed: 0,
  }
}

const MS_EACH = 1500

/** False where one is under way */
export function beginReading(world: World, userId: number, vendor: string, days: number): boolean {
  const key = keyOf(userId, vendor)
  if (isReading(world, userId, vendor)) return false
  readings(world).set(key, {
    waiting: newRuns(world, userId, vendor, days).fresh,
    startedAt: world.now().getTime(),
  })
  return true
}

/** Lets in what has come until now. Even an empty watch takes a moment. */
export function isReading(world: World, userId: number, vendor: string): boolean {
  const reading = readings(world).get(keyOf(userId, vendor))
  if (!reading) return false
  const due = Math.floor((world.now().getTime() - reading.startedAt) / MS_EACH)
  reading.startedAt += due * MS_EACH
  for (const run of reading.waiting.splice(0, due)) add(world, userId, vendor, run)
  if (reading.waiting.length || !due) return true
  readings(world).delete(keyOf(userId, vendor))
  return false
}

/** Answers those that were still there. */
export function forgetRuns(world: World, userId: number, vendor: string) {
  const diary = diaryOf(world, userId)
  const ids = [...(brought(world).get(keyOf(userId, vendor))?.keys() ?? [])]
  const gone = ids.flatMap((id) => activityWithId(diary, id) ?? [])
  for (const activity of gone) removeActivity(diary, activity)
  brought(world).delete(keyOf(userId, vendor))
  return gone
}
