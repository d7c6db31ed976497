/*
 * Lays the calendar out as a table with a row per week and a cell per day, where each session is a
 * box that can unfold. tablePage creates the rows, weekRow adds the week's distance, and dayCell
 * places plans above completed training. plannedBox and doneBox both reduce their session to the
 * Session shape, so that openable alone decides how details unfold in a file and inside another
 * page.
 */
import { html, type Markup } from '@/capture/html'
import { weekdayIndex, type DateKey } from '@/lib/time'
import { slashDate, weekdayName } from '@/training/format'
import { paceText } from '@/training/quantities'
import { kmAndCountTexts, plannedKm, trainingOnDays, type PageContent } from '../content/calendar'
import { runKm, type DoneTraining } from '../content/done'
import type { PlannedTraining } from '../content/planned'
import {
  daysOf,
  isWithinDays,
  joined,
  kmText,
  headingRangeText,
  timeText,
  weeksOf,
  type DayRange,
} from '../content/words'
import {
  factsMarkup,
  labelMarkup,
  lapStrip,
  legendOf,
  pageFooter,
  pageHeader,
  runDetail,
  walkingRecoveries,
  zoneColorStyle,
} from './pieces'
import { planDetail } from './plan-detail'

/** A row for each week, a column for each day. Sessions can be opened, except in a picture. */

interface Session {
  /**
   * Class names that set a plan, a completed plan and a completed session apart.
   */
  kind: string
  zone: string
  head: Markup
  /**
   * Only used in a file, where the details cover the page and need a heading of their own.
   */
  title: string
  /**
   * False if the calendar's sessions can't be opened, as planDetail and runDetail both check that
   * themselves.
   */
  detail: Markup | false
}

/**
 * In a file the details open over the page. Inside another page they open within their day, because the inner page
 * can't know which part of it is visible.
 */
const openable = ({ kind, zone, head, title, detail }: Session, { isFile }: PageContent): Markup =>
  html`<details class="session ${isFile && 'over'} ${kind}" style="${zone}">
    <summary>${head}${isFile && html`<i class="close" aria-hidden="true">✕</i>`}</summary>
    ${
      isFile
        ? html`<div class="sheet">
            <h3>${title}</h3>
            ${detail}
          </div>`
        : detail
    }
  </details>`

function plannedBox(plan: PlannedTraining, calendar: PageContent): Markup {
  const { name, amount, atPace, pace, half, isDone, color } = plan
  const head = html`<b>${isDone && '✓ '}${name}</b><small>${factsMarkup(half, atPace)}</small
    ><small>${pace}</small>`
  // The heading of the details gives the full amount, while the box itself shows the amount at its
  // pace.
  const title = joined(name, amount)
  const kind = isDone ? 'plan done' : 'plan'
  return openable(
    { kind, zone: zoneColorStyle(color), head, title, detail: planDetail(plan, calendar) },
    calendar,
  )
}

function doneBox(run: DoneTraining, calendar: PageContent): Markup {
  const { km, pace, parts, name, sport, isRun } = run
  const rests = walkingRecoveries(run)
  // Without distance the duration becomes the main figure, and without a duration the sport does.
  const figure = km ? html`<b>${km.toFixed(2)}</b> 公里 ` : html`<b>${timeText(run.seconds) || sport}</b> `
  const head = html`<span
      >${figure}<small>${isRun && paceText(pace)}${parts > 1 && ` ${parts} 条`}</small></span
    >
    ${labelMarkup(run) || html`<small>${name}</small>`}${lapStrip(run)}
    ${rests !== null && html`<small>${factsMarkup(`走路休息 ${rests.count} 段`, `共 ${rests.time}`)}</small>`}`
  const title = joined(run.label || name, km && `${km.toFixed(2)} 公里`)
  // The total time goes into the details only if the distance is the main figure. Otherwise the
  // box already shows the time, and it would appear twice.
  const whole = km && run.seconds ? `总时 ${timeText(run.seconds)}` : ''
  return openable({ kind: 'run', zone: '', head, title, detail: runDetail(run, calendar, whole) }, calendar)
}

/**
 * The order in which a day's sessions appear. The last entry collects those without a half of the
 * day, which come at the end without a heading.
 */
const HALVES = ['上午', '下午', ''] as const

function halfDays(done: readonly DoneTraining[], calendar: PageContent): Markup[] {
  // Sessions keep their order within each half, and a half without sessions adds nothing, not even
  // its heading.
  return HALVES.flatMap((half) => {
    const sessions = done.filter((session) => session.half === half)
    if (!sessions.length) return []
    return html`${half && html`<h4 class="${half === '下午' ? 'pm' : 'am'}">${half}</h4>`}
    ${sessions.map((session) => doneBox(session, calendar))}`
  })
}

function dayCell(date: DateKey, calendar: PageContent): Markup {
  const day = { dateFrom: date, dateTo: date }
  const { done, planned } = trainingOnDays(day, calendar)
  // Rows are whole weeks, so the first and last can contain days beyond the calendar. These keep
  // their cell so that the columns line up, but they aren't called rest days, as the calendar says
  // nothing about them.
  const isOutside = !isWithinDays(calendar)({ date })
  const isFree = !done.length && !planned.length
  const kind = [isOutside && 'outside', weekdayIndex(date) > 4 && 'weekend', isFree && 'free']
  // The day's total only appears from two sessions on, because a single box already shows its own
  // distance.
  return html`<div class="day ${kind.filter(Boolean).join(' ')}">
    <h3>
      <b>${Number(date.slice(8))}</b> <small>${weekdayName(date)}</small>
      <small>${Number(date.slice(5, 7))}月</small>
    </h3>
    ${isFree && !isOutside && html`<p class="quiet">休息</p>`}
    ${planned.map((plan) => plannedBox(plan, calendar))}
    ${done.length > 1 && html`<p class="quiet">${factsMarkup(...kmAndCountTexts(done))}</p>`}
    ${halfDays(done, calendar)}
  </div>`
}

function weekRow(week: DayRange, calendar: PageContent): Markup {
  const { done, planned } = trainingOnDays(week, calendar)
  const km = plannedKm(planned)
  // With 20 km run and 30 km planned, 20 is the main figure and 30 stands below it. With nothing
  // done, the planned 30 takes the main place. With neither, the week shows a distance of 0.
  return html`<section class="week">
    <div class="sum">
      <small>${slashDate(week.dateFrom)} 那周</small>
      ${
        done.length || !km
          ? html`<b>${kmText(runKm(done))}</b
              ><small>公里</small> ${km > 0 && html`<small>计划 ${kmText(km)}</small>`}`
          : html`<b class="quiet">${kmText(km)}</b><small>公里计划</small>`
      }
    </div>
    ${daysOf(week).map((date) => dayCell(date, calendar))}
  </section>`
}

export function tablePage(calendar: PageContent): Markup {
  const { title, done, planned } = calendar
  // Adds the planned distance to the header only while nothing has been done.
  const isOnlyPlanned = !done.length && planned.length > 0
  return html`${pageHeader(
    title || '训练日历',
    headingRangeText(calendar),
    ...trainingOnDays(calendar, calendar).facts,
    isOnlyPlanned && `${kmText(plannedKm(planned))} 公里`,
  )}
  ${legendOf(calendar)} ${weeksOf(calendar).map((week) => weekRow(week, calendar))} ${pageFooter(calendar)}`
}
