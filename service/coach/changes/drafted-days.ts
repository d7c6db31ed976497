import type { TrainSetDetails } from '../../../src/lib/api/records.ts'
import type { DateKey } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { changesAnything, unfinishedTrainSets, type DayChange } from '../../plans/calendar-days.ts'
import { diaryOf } from '../../training/diary.ts'

const isRace = ({ raceGoalId }: TrainSetDetails) => Boolean(raceGoalId)
const isRun = ({ activityType }: TrainSetDetails) => activityType === 'RUN'

/** Drafts changes to days of the calendar, which itself stays as it is. Races keep their day. */
export function draftDays({ world, userId }: Glance) {
  const standing = (date: DateKey) =>
    unfinishedTrainSets(diaryOf(world, userId), date).flatMap(({ details }) => details ?? [])
  const days = new Map<DateKey, readonly TrainSetDetails[]>()
  const on = (date: DateKey) => days.get(date) ?? standing(date)

  /** @param by missing if `details` is only removed */
  const replace = (date: DateKey, details: TrainSetDetails, by?: TrainSetDetails) =>
    void days.set(
      date,
      on(date).flatMap((one) => (one === details ? (by ?? []) : one)),
    )

  return {
    replace,
    /**
     * Nobody runs twice a day: if the new day had a run already that isn't a race, the two change places. Runs that move
     * there together stay together.
     */
    move(details: TrainSetDetails, from: DateKey, to: DateKey) {
      const had = standing(to)
      const there = isRun(details)
        ? on(to).find((one) => isRun(one) && !isRace(one) && had.includes(one))
        : undefined
      replace(from, details, there)
      days.set(to, [details, ...on(to).filter((one) => one !== there)])
    },
    swap(one: DateKey, other: DateKey) {
      const [first, second] = [on(one), on(other)]
      const isGoing = (details: TrainSetDetails) => !isRace(details)
      days.set(one, [...first.filter(isRace), ...second.filter(isGoing)])
      days.set(other, [...second.filter(isRace), ...first.filter(isGoing)])
    },
    changes: (): DayChange[] =>
      [...days].map(([date, after]) => ({ date, before: standing(date), after })).filter(changesAnything),
  }
}
export type DraftedDays = ReturnType<typeof draftDays>
