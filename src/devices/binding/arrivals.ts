import { shiftDateKey, todayKey } from '@/lib/time'
import { invalidateTraining, readTraining } from '@/training/reading'

/** Services don't report how far a sync is, so the activities that arrive meanwhile are counted. */

const READ_DAYS = 90
const LOOK_EVERY_MS = 5000

async function runIds(): Promise<number[]> {
  const { trainResults } = await readTraining({
    dateFrom: shiftDateKey(todayKey(), -READ_DAYS),
    dateTo: todayKey(),
  })
  return trainResults.map(({ trainResult }) => trainResult.id)
}

/** The first call of the returned function remembers the existing activities; later ones return how many are new. */
export function createRunCounter() {
  let known: ReadonlySet<number> | null = null
  return async function look(): Promise<number> {
    if (known) await invalidateTraining()
    const ids = await runIds()
    known ??= new Set(ids)
    return ids.filter((id) => !known!.has(id)).length
  }
}

/** Reports the number of new activities every few seconds until `work` is done. Every view shows them meanwhile. */
export async function countNewRunsDuring<T>(
  work: () => Promise<T>,
  report: (runs: number) => void,
): Promise<T> {
  const look = createRunCounter()
  let isOver = false
  // If the activities can't be read, the work goes on without a count.
  const lookAndReport = () =>
    look().then(
      (runs) => isOver || report(runs),
      () => {},
    )
  await lookAndReport()
  const looking = setInterval(lookAndReport, LOOK_EVERY_MS)
  try {
    return await work()
  } finally {
    isOver = true
    clearInterval(looking)
  }
}
