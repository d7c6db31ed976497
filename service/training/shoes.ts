/*
 * Keeps the shoes of each runner and notes for each run which pair was worn. A runner's shelf is
 * created on first use, and `shoeRecordsOf` brings it up to date with the diary whenever it is
 * asked for, so other functions should get the records through it. Distances, counts and last runs
 * aren't stored but added up from the runs in `shoesOf`. The sample runner starts with a history
 * of worn pairs.
 */
import type { ActivityShoe, RunningShoe, ShoeInput } from '../../src/lib/api/shoes.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { isTrailRun } from '../../src/training/activity/trail.ts'
import { isDateKey, shiftDateKey } from '../../src/lib/time.ts'
import { deleteFile } from '../files.ts'
import { sampleId, todayOf } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { diaryOf } from './diary.ts'
import { round } from '../numbers.ts'

/** A shoe without the figures that are calculated from its runs */
export type Shoe = Omit<RunningShoe, 'totalKm' | 'runCount' | 'lastRunAt'>

/**
 * In `wornIn`, null and a missing entry differ: null stays unknown, while a run without an entry
 * is new and still gets a shoe.
 */
interface ShoeRecords {
  /** The newest first */
  shoes: Shoe[]
  /** The shoe of each run; null if it isn't known */
  wornIn: Map<number, number | null>
}

const idOf = ({ item }: Activity) => item.trainResult.id

// ---- The sample runner's shoes ----

type Use = 'daily' | 'fast' | 'trail'

/** For each use, the next pair is worn once the previous one has reached its `untilKm`. */
const PAIRS: { name: string; use: Use; retireKm: number | null; untilKm: number }[] = [
  { name: '飞马 39', use: 'daily', retireKm: 700, untilKm: 716 },
  { name: '飞马 40', use: 'daily', retireKm: 800, untilKm: 780 },
  { name: '飞马 41', use: 'daily', retireKm: 800, untilKm: Infinity },
  { name: '碳板竞速 · 橙', use: 'fast', retireKm: 400, untilKm: 410 },
  { name: '碳板竞速 · 白', use: 'fast', retireKm: 400, untilKm: Infinity },
  { name: '山地越野', use: 'trail', retireKm: null, untilKm: Infinity },
]
/**
 * Older runs of the sample runner keep an unknown shoe.
 */
const DAYS_NOTED = 400

function useOf({ item: { trainResult, summary } }: Activity): Use {
  if (isTrailRun(trainResult)) return 'trail'
  // A run without a score counts as 0 and so as daily, and so does one with exactly 0.7.
  return (summary?.effortScore ?? 0) > 0.7 ? 'fast' : 'daily'
}

/**
 * Expects the runs from oldest to newest, since each pair is used up before the next one starts.
 */
function assignShoes(runs: readonly Activity[], { shoes, wornIn }: ShoeRecords, takeId: () => number) {
  // A copy, because pairs are taken out of it and `PAIRS` must stay whole for other worlds.
  const remaining = [...PAIRS]
  const current = new Map<Use, { shoe: Shoe; km: number; untilKm: number }>()
  for (const run of runs) {
    const use = useOf(run)
    let pair = current.get(use)
    // Checked before the run is added, so a pair finishes the run in which it passes its limit. At
    // 710 of 716 km it still does a run of 10 km and retires at 720.
    if (!pair || pair.km >= pair.untilKm) {
      if (pair) Object.assign(pair.shoe, { retired: true, defaultShoe: false })
      // Finds a pair each time, because the last one of each use has no limit and is never
      // replaced.
      const [{ name, retireKm, untilKm }] = remaining.splice(
        remaining.findIndex((next) => next.use === use),
        1,
      ) as [(typeof PAIRS)[number]]
      const shoe = {
        id: takeId(),
        name,
        retireKm,
        startedOn: dayOf(run),
        defaultShoe: use === 'daily',
        retired: false,
        photoObject: null,
      }
      shoes.unshift(shoe)
      // Holds the same object as the list, so retiring the pair later also changes the shoe on the
      // shelf.
      current.set(use, (pair = { shoe, km: 0, untilKm }))
    }
    pair.km += kilometresOf(run)
    wornIn.set(idOf(run), pair.shoe.id)
  }
}

// ---- Everyone's shoes ----

const shelves = worldPart('shoes', () => ({ nextId: 1, byOwner: new Map<number, ShoeRecords>() }))

/**
 * All owners in a world share one counter, so no two of their shoes have the same id.
 */
const newShoeId = (world: World) => shelves(world).nextId++

const runsOf = (world: World, userId: number) => diaryOf(world, userId).activities.filter(isRun)

function openShelf(world: World, userId: number): ShoeRecords {
  const runs = runsOf(world, userId)
  // Existing runs start as unknown. Without these entries, they would count as new and get the
  // default shoe.
  const shelf: ShoeRecords = { shoes: [], wornIn: new Map(runs.map((run) => [idOf(run), null])) }
  if (userId === sampleId.runner) {
    const since = shiftDateKey(todayOf(world, userId), -DAYS_NOTED)
    const noted = runs.filter((run) => dayOf(run) > since)
    assignShoes(noted, shelf, () => newShoeId(world))
  }
  return shelf
}

/** Runs that were added since the last call get the default shoe; merged runs get the shoe of their first part. */
export function shoeRecordsOf(world: World, userId: number): ShoeRecords {
  const { byOwner } = shelves(world)
  const shelf = byOwner.get(userId) ?? openShelf(world, userId)
  byOwner.set(userId, shelf)
  const usual = shelf.shoes.find(({ defaultShoe }) => defaultShoe)?.id ?? null
  for (const run of runsOf(world, userId)) {
    if (shelf.wornIn.has(idOf(run))) continue
    const [first] = run.parts ?? []
    // If the shoe of the first part is unknown, the merged run's is too; it doesn't fall back to
    // the default.
    shelf.wornIn.set(idOf(run), first ? (shelf.wornIn.get(idOf(first)) ?? null) : usual)
  }
  return shelf
}

/** The default shoe first, then the newest */
export function shoesOf(world: World, userId: number): RunningShoe[] {
  const { shoes, wornIn } = shoeRecordsOf(world, userId)
  const runs = runsOf(world, userId)
  const answered = shoes.map((shoe) => {
    const own = runs.filter((run) => wornIn.get(idOf(run)) === shoe.id)
    return {
      ...shoe,
      totalKm: round(sumOf(own.map(kilometresOf)), 2),
      runCount: own.length,
      lastRunAt: own.at(-1)?.item.trainResult.date ?? null,
    }
  })
  // Sorting is stable, so the shoes after the default keep their order from the shelf, newest
  // first.
  return answered.sort((a, b) => Number(b.defaultShoe) - Number(a.defaultShoe))
}

/** Retired shoes can't be chosen any more, except for a run that was done in them. */
export function activityShoeOf(world: World, userId: number, activity: Activity): ActivityShoe {
  if (!isRun(activity)) return { running: false, shoeId: null, choices: [] }
  const shoeId = shoeRecordsOf(world, userId).wornIn.get(idOf(activity)) ?? null
  const choices = shoesOf(world, userId).filter(({ id, retired }) => !retired || id === shoeId)
  return { running: true, shoeId, choices }
}

// ---- Adding and removing ----

const LONGEST_NAME = 80
const RETIRE_KM = { least: 50, most: 5000 }

export function shoeFault({ name, startedOn, retireKm }: ShoeInput): string | null {
  if (typeof name !== 'string' || !name.trim() || name.length > LONGEST_NAME) return 'shoe-name-invalid'
  if (startedOn !== null && !isDateKey(startedOn)) return 'invalid-request'
  // Both limits are allowed, and null means that no distance is set. NaN fails the comparisons and
  // is refused.
  const isSound = retireKm === null || (retireKm >= RETIRE_KM.least && retireKm <= RETIRE_KM.most)
  return isSound ? null : 'shoe-retire-km-invalid'
}

/** At most one shoe is the default; null means none. */
export function setDefaultShoe({ shoes }: ShoeRecords, chosen: Shoe | null) {
  // Compares objects, not ids, so `chosen` must come from this shelf and not be a copy.
  for (const shoe of shoes) shoe.defaultShoe = shoe === chosen
}

export function addShoe(
  world: World,
  userId: number,
  { name, startedOn, retireKm, makeDefault: isDefault }: ShoeInput,
): Shoe {
  const shoe: Shoe = {
    id: newShoeId(world),
    name: name.trim(),
    startedOn,
    retireKm,
    defaultShoe: false,
    retired: false,
    photoObject: null,
  }
  // Fetching the records first gives runs added until now the old default, before the new shoe can
  // take its place.
  const shelf = shoeRecordsOf(world, userId)
  shelf.shoes.unshift(shoe)
  if (isDefault) setDefaultShoe(shelf, shoe)
  return shoe
}

export function removeShoe(world: World, userId: number, shoe: Shoe) {
  const { shoes, wornIn } = shoeRecordsOf(world, userId)
  // `shoe` must be the object on the shelf, as it is looked up by identity.
  shoes.splice(shoes.indexOf(shoe), 1)
  // The entries are set to null, not deleted, or the next call of `shoeRecordsOf` would give these
  // runs the default shoe.
  for (const [run, id] of wornIn) if (id === shoe.id) wornIn.set(run, null)
  deleteFile(world, shoe.photoObject)
}
