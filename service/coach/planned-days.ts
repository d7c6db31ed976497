import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import type { Due } from '../figures/plan.ts'
import { openSessionsOn, type DayChange } from '../plans/day-changes.ts'
import { diaryOf } from '../training/diary.ts'

/** Planned days as they stand, and with something in a session's place */

export const openOn = ({ world, userId }: Glance, day: DateKey) => openSessionsOn(diaryOf(world, userId), day)
export const detailsOn = (glance: Glance, day: DateKey): TrainSetDetails[] =>
  openOn(glance, day).flatMap(({ details }) => details ?? [])

export const changed = (glance: Glance, date: DateKey, after: readonly TrainSetDetails[]): DayChange => ({
  date,
  before: detailsOn(glance, date),
  after,
})

/** The day's others stay as they are; null leaves that one as it is, too, and nothing takes it away. */
export function instead(
  glance: Glance,
  dues: readonly Due[],
  detailsFor: (due: Due) => TrainSetDetails | null | [],
): DayChange[] {
  const wanted = new Map(dues.map((due) => [due.session.plan.id, detailsFor(due)]))
  const days = [...new Set(dues.filter(({ session }) => wanted.get(session.plan.id)).map(({ day }) => day))]
  return days.map((day) =>
    changed(
      glance,
      day,
      openOn(glance, day).flatMap(({ id, details }) => wanted.get(id) ?? details ?? []),
    ),
  )
}
