import type { DailyFeedback } from '../../src/training/body/feedback.ts'
import { daysBetween, isDateKey, toDateKey } from '../../src/lib/time.ts'
import { fail, ok, type Routes } from '../answers.ts'
import { seededRandom } from '../random.ts'
import { requireUser, userOf } from '../sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { daysUntil } from '../training/loads.ts'

/** Most mornings someone who trains tells how they are: a hard day before shows. */
const routes: Routes = (api) => {
  api.get('/statistic/feedback/query', requireUser, (c) => {
    const { dateFrom, dateTo } = c.req.query()
    if (!isDateKey(dateFrom) || !isDateKey(dateTo) || dateTo < dateFrom) return fail(c, 400, 'range-invalid')
    const diary = diaryOf(c.get('world'), userOf(c))
    const today = toDateKey(c.get('world').now(), diary.zone)
    const days = daysUntil(diary.activities, today)
    const items = days.flatMap(({ date }, place): DailyFeedback[] => {
      const random = seededRandom(daysBetween('2020-01-01', date) * 10_007 + diary.userId)
      if (date < dateFrom || date > dateTo || random.chance(0.25)) return []
      const before = days.slice(Math.max(0, place - 3), place).reduce((sum, { load }) => sum + load, 0)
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
