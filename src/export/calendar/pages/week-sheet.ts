/*
 * Lists the calendar day by day under a heading for each week, with bars that compare distances.
 * weekSheet finds the greatest distance once and hands it down through dayRow to plannedBlock and
 * doneBlock, so all bars on the sheet share one scale. Weeks are cut to the calendar's days first,
 * which means that no row falls outside it. stretchLine is exported for the list of key sessions
 * in the month grid.
 */
import { html, type Markup } from '@/capture/html'
import type { DateKey } from '@/lib/time'
import { weekdayName } from '@/training/format'
import { paceText } from '@/training/quantities'
import { trainingOnDays, type PageContent, type TrainingCalendar } from '../content/calendar'
import { runKm, stretchTexts, type DoneTraining } from '../content/done'
import type { PlannedTraining } from '../content/planned'
import {
  daysOf,
  isWithinDays,
  joined,
  kmText,
  headingRangeText,
  rangeText,
  timeText,
  weeksOf,
  intersectDays,
} from '../content/words'
import {
  factsMarkup,
  labelMarkup,
  lapStrip,
  legendOf,
  pageFooter,
  pageHeader,
  zoneColorStyle,
} from './pieces'

/** Day by day, with bars for the distances: filled for what was done, outlined for the plan. */

export function stretchLine(run: DoneTraining): Markup | false {
  // The arrow stands before every stretch but the first, inside the same span as the text after
  // it.
  const texts = stretchTexts(run)
  return (
    texts.length > 0 &&
    html`<p class="quiet">
      ${texts.map((text, index) => html`<span class="fact">${index > 0 && '→　'}${text}　</span>`)}
    </p>`
  )
}

/**
 * The smallest width of a bar in percent, so that a very short distance can still be seen.
 */
const MIN = 6
/**
 * With a maximum of 20 km, 10 km gives 50 percent, while 0.5 km would give 3 and is raised to 6.
 * The maximum must be above 0, which weekSheet ensures.
 */
const shareOf = (km: number, most: number) => Math.max(MIN, Math.min(100, Math.round((100 * km) / most)))

/**
 * A session without distance gets no bar at all rather than one of the smallest width, which would
 * suggest that some distance was covered. The label falls back to the session's name.
 */
const doneBlock = (run: DoneTraining, most: number): Markup =>
  html`<div>
    ${
      run.km > 0 &&
      html`<p class="length">
        <i style="width: ${shareOf(run.km, most)}%"></i> <b>${kmText(run.km)}</b> <small>公里</small>
      </p>`
    }
    <p>
      ${labelMarkup(run) || run.name}
      <small>${factsMarkup(run.isRun && paceText(run.pace), timeText(run.seconds))}</small>
    </p>
    ${lapStrip(run)} ${stretchLine(run)}
  </div>`

/**
 * The distance of a whole session isn't repeated, because the bar shows it already: 其中 10 公里 of 27 公里，其中 10 公里, and
 * nothing of 共 8 公里
 */
const besideBar = ({ km, amount, atPace }: PlannedTraining): string =>
  km > 0 && /^[\d.]+ 公里$/.test(amount) ? atPace.replace(amount, '').replace(/^(，|共 )/, '') : atPace

/**
 * Uses the same scale as doneBlock, so the outlined and the filled bar of a day can be compared
 * directly.
 */
function plannedBlock(plan: PlannedTraining, most: number): Markup {
  const { km, name, pace, half, isDone, color } = plan
  return html`<div class="planned" style="${zoneColorStyle(color)}">
    ${
      km > 0 &&
      html`<p class="length">
        <i style="width: ${shareOf(km, most)}%"></i> <span>${kmText(km)}</span> <small>公里</small>
      </p>`
    }
    <p>
      ${isDone && '✓ '}${joined(half, name)}
      <small>${factsMarkup(besideBar(plan), pace)}</small>
    </p>
  </div>`
}

function dayRow(date: DateKey, { done, planned }: TrainingCalendar, most: number): Markup {
  // Matches the day of this row, not the current date.
  const isToday = isWithinDays({ dateFrom: date, dateTo: date })
  // Plans come first, followed by what was done. Unlike in the month grid, completed training
  // doesn't hide the plan. Only a day with neither is shown as rest.
  const blocks = [
    ...planned.filter(isToday).map((plan) => plannedBlock(plan, most)),
    ...done.filter(isToday).map((run) => doneBlock(run, most)),
  ]
  return html`<li>
    <small>${weekdayName(date)}<b>${Number(date.slice(8))}</b></small>
    <div>${blocks.length ? blocks : html`<p class="quiet">休息</p>`}</div>
  </li>`
}

/**
 * Counts different days, not sessions: two sessions on one day and one on another give 2.
 */
const daysWith = (sessions: readonly { date: DateKey }[]) => new Set(sessions.map(({ date }) => date)).size

const figure = (name: string, value: unknown, unit: string): Markup =>
  html`<li>
    <small>${name}</small>
    <p><b>${value}</b> <small>${unit}</small></p>
  </li>`

export function weekSheet(calendar: PageContent): Markup {
  const { title, done, planned } = calendar
  // Covers completed and planned sessions of every sport, although the distance figure below
  // counts runs only. The 1 avoids a division by zero if no session has a distance.
  const most = Math.max(1, ...done.map(({ km }) => km), ...planned.map(({ km }) => km))
  // The third figure depends on whether there are plans. With plans on five days, three of which
  // have a completed one, it reads 3 / 5, and a day counts as soon as one of its plans is done.
  // Without plans it gives the number of days with training.
  return html`${pageHeader(title || '训练课表', headingRangeText(calendar))}
    <ul class="figures">
      ${figure('距离', kmText(runKm(done)), '公里')} ${figure('训练', done.length, '次')}
      ${
        planned.length
          ? figure('计划完成', daysWith(planned.filter(({ isDone }) => isDone)), `/ ${daysWith(planned)} 天`)
          : figure('训练天数', daysWith(done), '天')
      }
    </ul>
    ${weeksOf(calendar).map((week) => {
      const days = intersectDays(week, calendar)
      return html`<section class="week">
        <h2>${rangeText(days)} <small>${factsMarkup(...trainingOnDays(days, calendar).facts)}</small></h2>
        <ol class="days">
          ${daysOf(days).map((date) => dayRow(date, calendar, most))}
        </ol>
      </section>`
    })}
    ${legendOf(calendar)} ${pageFooter(calendar)}`
}
