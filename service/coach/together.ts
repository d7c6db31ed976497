import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { DayChange } from '../plans/day-changes.ts'

/** Several wishes as one draft, each on the days as those before it have left them */

interface Day {
  before: readonly TrainSetDetails[]
  after: TrainSetDetails[]
}

/** On the days as the wishes before it have left them: what was moved is found where it is now. */
function apply(wish: readonly DayChange[], days: Map<DateKey, Day>, today: DateKey) {
  const all = [...days.values()]
  const planned = new Set(all.flatMap(({ before }) => before))
  const arriving: [DateKey, TrainSetDetails][] = []
  for (const { date, before, after } of wish) {
    const made = after.filter((one) => !planned.has(one))
    for (const one of before.filter((other) => !after.includes(other))) {
      const place = all.find((day) => day.after.includes(one))
      // What was made of it stands where it stood.
      place?.after.splice(place.after.indexOf(one), 1, ...made.splice(0, 1))
    }
    const arrived = after.filter((one) => planned.has(one) && !before.includes(one))
    arriving.push(...[...made, ...arrived].map((one): [DateKey, TrainSetDetails] => [date, one]))
  }
  for (const [date, one] of arriving) {
    const day = days.get(date)!
    // Where another has come already, it goes to the day that was emptied for that.
    const isTaken = day.after.some((other) => !day.before.includes(other))
    const emptied = isTaken && all.find(({ before, after }) => before.length > 0 && !after.length)
    // Whoever pushes all of it on from today gets nothing in exchange there.
    if (!emptied || emptied !== days.get(today)) (emptied || day).after.push(one)
  }
}

export function together(wishes: readonly (readonly DayChange[])[], today: DateKey): DayChange[] {
  const days = new Map<DateKey, Day>()
  for (const { date, before } of wishes.flat()) days.set(date, { before, after: [...before] })
  for (const wish of wishes) apply(wish, days, today)
  return [...days].map(([date, day]) => ({ date, ...day }))
}
