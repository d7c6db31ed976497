/*
 * Exports a plan through the page writer of the training calendar, as a picture or as an HTML
 * file. Both ways first turn the plan into a TrainingCalendar and write it in the table layout.
 * Then one renders the page to an image, while the other wraps it in a Blob and also sends it to
 * the calendar library.
 */
import type { TrainingCalendar } from '@/export/calendar/content/calendar'
import { plannedInPlan } from '@/export/calendar/content/planned'
import { writePage } from '@/export/calendar/pages/layouts'
import { pictureOfPage } from '@/capture/page'
import { trainingCalendarExportApi } from '@/lib/api/calendar-exports'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { trackEvent } from '@/lib/telemetry'
import type { DateKey } from '@/lib/time'
import type { ExportRequest } from './export-options'
import { planFileName, planTitle, type WholePlan } from './words'

/** The plan as a training calendar in which nothing is done yet */
function calendarOf(plan: WholePlan, today: DateKey): TrainingCalendar {
  const planned = plannedInPlan(plan.weeks)
  // Needs at least one planned session, as planned[0] is undefined otherwise, and takes the list
  // to be in date order.
  const [dateFrom, dateTo] = [planned[0]!.date, planned.at(-1)!.date]
  return { title: planTitle(plan), today, dateFrom, dateTo, done: [], planned, paces: plan.paceBandTable }
}

export async function planPicture(plan: WholePlan, { today, isDark, ...request }: ExportRequest) {
  // An image can't follow the viewer's colour setting, so its theme is settled here; the HTML file
  // uses auto.
  const look = { theme: isDark ? 'dark' : 'light', style: 'plain' } as const
  const { page, width } = writePage('table', calendarOf(plan, today), look)
  return { file: await pictureOfPage(page, { width, ...request }), name: planFileName(plan, '课表.png') }
}

/** The page is also saved to the runner's calendar library. If that fails, it is exported all the same. */
export async function planHtmlFile(plan: WholePlan, { today, signal }: ExportRequest) {
  const calendar = calendarOf(plan, today)
  const { page } = writePage('table', calendar, { theme: 'auto', style: 'plain' }, { isFile: true })
  const file = new Blob([page], { type: 'text/html;charset=utf-8' })
  const name = planFileName(plan, '训练日历.html')
  const { title, dateFrom, dateTo, planned } = calendar
  const entry = { blob: file, fileName: name, format: 'HTML', dateFrom, dateTo, title, signal }
  // An error thrown by unwrapEnvelope counts as a failure, just like a failed request. The last
  // step turns either outcome into true or false, so the await doesn't throw and the file is still
  // returned.
  const saved = await trainingCalendarExportApi
    .save(entry)
    .then(unwrapEnvelope)
    .then(
      () => true,
      () => false,
    )
  trackEvent('plan_calendar_exported', { planId: plan.id, sessions: planned.length, saved })
  return { file, name, told: saved ? '已导出并存至日历库' : '已导出训练日历（未存至日历库）' }
}
