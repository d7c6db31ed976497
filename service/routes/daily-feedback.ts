import type { DailyFeedback } from '../../src/training/body/feedback.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { fail, ok, type Routes } from '../answers.ts'
import { todayOf } from '../people.ts'
import { randomOn } from '../random.ts'
import { requireUser, userOf } from '../sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { daysUntil } from '../training/loads.ts'

/** Most mornings someone who trains tells how they are: a hard day before shows. */
const routes: Routes = (api) => {
  api.get('/statistic/feedback/query', requireUser, (c) => {
    const { dateFrom, dateTo } = c.req.query()
    if (!isDateKey(dateFrom) || !isDateKey(dateTo) || dateTo < dateFrom) return fail(c, 400, 'range-invalid')
    const world = c.get('world')
    const days = daysUntil(diaryOf(world, userOf(c)).activities, todayOf(world, userOf(c)))
    const items = days.flatMap(({ date }, place): DailyFeedback[] => {
      const random = randomOn(date, userOf(c))
      if (date < dateFrom || date > dateTo || random.chance(0.25)) return []
      const before = sumOf(days.slice(Math.max(0, place - 3), place).map(({ load }) => load))
      const score = (value: number) => Math.min(10, Math.max(0, Math.round(value)))
      return [
        {
          feedbackDate: date,
          fatigueScore: score(2 + before / 45 + random.normal()),
          sleepQualityScore: score(7.5 - before / 150 + 1.2 * random.normal()),
          painPresent: random.chance(0.04),
          illnessPresent: random.chance(0.01),
          submittedAt: `${date}T07:30:00+08:00`,
        },
      ]
    })
    return ok(c, { items })
  })
}

export default routes
