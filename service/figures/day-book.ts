import { shiftDateKey } from '../../src/lib/time.ts'
import { openDayBook } from '../../src/training/days/day-book.ts'
import { sessionsInCalendar } from '../teams/sessions.ts'
import { diaryOf, scheduleBetween } from '../training/diary.ts'
import { activitiesOfDays, once } from './glance.ts'

/** The runner's days, read as the calendar reads them */

/** What was missed last week may have made way for a marathon two weeks before. */
const DAYS_BACK = 21
export const DAYS_AHEAD = 28

/** As it stood at the moment of the glance */
export const dayBook = once((glance) => {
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
  const { parted } = diaryOf(world, userId)
  const teamTrainSets = sessionsInCalendar(world, userId, { from, to, today })
  return openDayBook({ ...schedule, soloTrainSets, teamTrainSets }, today, { id: userId, joined: '', parted })
})
