import type { DeviceSyncResult } from '../../src/lib/api/devices.ts'
import { shiftDateKey, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { people } from '../people.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { activityWithId, addActivity, diaryOf } from '../training/diary.ts'
import { trainingHistoryOf } from '../runs/training-history.ts'
import { removeActivity } from '../training/linking.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'
import { worldPart, type World } from '../world.ts'

/** Adds the runs stored on a watch to the diary of the runner who bound it: at once, or one after the other. */

/** Each sample watch has some months of runs. */
const WATCH_LIFE = { ...SAMPLE_RUNNERS.member!, weeks: 16, restsFor: 0 }

interface RunningSync {
  waiting: Activity[]
  startedAt: number
}
const runningSyncs = worldPart('device-readings', () => new Map<string, RunningSync>())
/**
 * The ids and days of the runs that each binding brought. Later syncs leave out these days, so deleted runs don't come
 * back.
 */
const syncedRuns = worldPart('device-runs', () => new Map<string, Map<number, DateKey>>())
const keyOf = (userId: number, vendor: string) => `${userId} ${vendor}`

/**
 * The watch's runs of the last `days` days, oldest first. `fresh` leaves out days that have an activity in the diary,
 * or from which a run was synced before.
 */
function newRuns(world: World, userId: number, vendor: string, days: number) {
  const { timezone } = people(world).get(userId)!
  const today = toDateKey(world.now(), timezone)
  const from = shiftDateKey(today, -days)
  const remembered = trainingHistoryOf(WATCH_LIFE, userId, today, timezone).activities.filter(
    (activity) => dayOf(activity) >= from,
  )
  const before = syncedRuns(world).get(keyOf(userId, vendor))?.values() ?? []
  const known = new Set([...diaryOf(world, userId).activities.map(dayOf), ...before])
  return { remembered, fresh: remembered.filter((activity) => !known.has(dayOf(activity))) }
}

function add(world: World, userId: number, vendor: string, activity: Activity) {
  const { item, ...rest } = activity
  const diary = diaryOf(world, userId)
  const id = diary.nextActivityId++
  const createdAt = world.now().toISOString()
  addActivity(diary, { ...rest, item: { ...item, trainResult: { ...item.trainResult, id, createdAt } } })
  const ids = syncedRuns(world)
  const key = keyOf(userId, vendor)
  ids.set(key, new Map(ids.get(key)).set(id, dayOf(activity)))
}

export function syncWatch(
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

/** False if a sync is running already */
export function startSync(world: World, userId: number, vendor: string, days: number): boolean {
  const key = keyOf(userId, vendor)
  if (isSyncing(world, userId, vendor)) return false
  runningSyncs(world).set(key, {
    waiting: newRuns(world, userId, vendor, days).fresh,
    startedAt: world.now().getTime(),
  })
  return true
}

/** First adds the runs that are due by now. Even an empty watch takes a moment. */
export function isSyncing(world: World, userId: number, vendor: string): boolean {
  const sync = runningSyncs(world).get(keyOf(userId, vendor))
  if (!sync) return false
  const due = Math.floor((world.now().getTime() - sync.startedAt) / MS_EACH)
  sync.startedAt += due * MS_EACH
  for (const run of sync.waiting.splice(0, due)) add(world, userId, vendor, run)
  if (sync.waiting.length || !due) return true
  runningSyncs(world).delete(keyOf(userId, vendor))
  return false
}

/** Removes all runs that came from this vendor's watch, and returns those that were still in the diary. */
export function removeSyncedRuns(world: World, userId: number, vendor: string) {
  const diary = diaryOf(world, userId)
  const ids = [...(syncedRuns(world).get(keyOf(userId, vendor))?.keys() ?? [])]
  const gone = ids.flatMap((id) => activityWithId(diary, id) ?? [])
  for (const activity of gone) removeActivity(diary, activity)
  syncedRuns(world).delete(keyOf(userId, vendor))
  return gone
}
