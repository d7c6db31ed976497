import { shiftDateKey } from '../../src/lib/time.ts'
import { runnerCalendar } from '../../src/training/days/runner-calendar.ts'
import { sessionsInCalendar } from '../teams/sessions.ts'
import { diaryOf, scheduleBetween } from '../training/diary.ts'
import { activitiesOfDays, memoize } from './glance.ts'

/** The runner's days as their calendar shows them */

/** A session of the past seven days may have been dropped because of a marathon two weeks before it. */
const DAYS_BACK = 21
export const DAYS_AHEAD = 28

/** Leaves out activities that the glance doesn't include, such as later ones. Their sessions count as unfinished. */
export const calendarAt = memoize((glance) => {
  const { world, userId, today } = glance
  const [from, to] = [shiftDateKey(today, -DAYS_BACK), shiftDateKey(today, DAYS_AHEAD)]
  const activities = activitiesOfDays(glance, DAYS_BACK + 1)
  const schedule = scheduleBetween({ ...diaryOf(world, userId), activities }, from, to)
  const done = new Set(activities.map(({ item }) => item.trainResult.id))
  const soloTrainSets = schedule.soloTrainSets.map((plan) =>
    done.has(plan.correspondingTrainResultId ?? 0)
      ? plan
      : { ...plan, correspondingTrainResultId: null, completionPercentage: null },
  )
  const { unlinked } = diaryOf(world, userId)
  const teamTrainSets = sessionsInCalendar(world, userId, { from, to, today })
  return runnerCalendar({ ...schedule, soloTrainSets, teamTrainSets }, today, {
    id: userId,
    joined: '',
    unlinked,
  })
})
