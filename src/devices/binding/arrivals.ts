import { shiftDateKey, todayKey } from '@/lib/time'
import { invalidateTraining, readTraining } from '@/training/reading'

/** A service never says how far its reading is. The runs that come in meanwhile do. */

const READ_DAYS = 90
const LOOK_EVERY_MS = 5000

async function runIds(): Promise<number[]> {
  const { trainResults } = await readTraining({
    dateFrom: shiftDateKey(todayKey(), -READ_DAYS),
    dateTo: todayKey(),
  })
  return trainResults.map(({ trainResult }) => trainResult.id)
}

/** The first look remembers what was there; later ones answer how many runs are new. */
export function createArrivals() {
  let known: ReadonlySet<number> | null = null
  return async function look(): Promise<number> {
    if (known) await invalidateTraining()
    const ids = await runIds()
    known ??= new Set(ids)
    return ids.filter((id) => !known!.has(id)).length
  }
}

/** Tells of the runs that have come for as long as the work goes on; they show in every view meanwhile. */
export async function countWhile<T>(work: () => Promise<T>, tell: (runs: number) => void): Promise<T> {
  const look = createArrivals()
  // Where the runs can't be read, the work goes on uncounted.
  let isOver = false
  const lookAndTell = () =>
    look().then(
      (runs) => isOver || tell(runs),
      () => {},
    )
  await lookAndTell()
  const looking = setInterval(lookAndTell, LOOK_EVERY_MS)
  try {
    return await work()
  } finally {
    isOver = true
    clearInterval(looking)
  }
}
