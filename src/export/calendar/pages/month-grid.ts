/*
 * Draws a grid of day cells for each month the calendar covers, with a legend and session lists
 * underneath. monthGrid gets the day ranges from monthsOf, monthOf lays out one of them as whole
 * weeks, and cell decides what a single day shows. The same calendar object is passed down through
 * these calls and is only read, so the order of the sections is purely a matter of layout.
 * keySessionsMarkup is exported because the summary page ends with the same lists.
 */
import { html, type Markup } from '@/capture/html'
import { sumOf } from '@/lib/checks'
import { monthDayLabel, WEEKDAY_SHORT_LABELS, type DateKey } from '@/lib/time'
import { weekdayName } from '@/training/format'
import { paceText } from '@/training/quantities'
import { intensityColor } from '@/training/zones/anchors'
import {
  notesOf,
  plannedKm,
  trainingOnDays,
  uncountedSportsNote,
  type PageContent,
  type TrainingCalendar,
} from '../content/calendar'
import { keySessions, type DoneTraining } from '../content/done'
import type { PlannedTraining } from '../content/planned'
import {
  daysOf,
  INTENSITIES,
  isWithinDays,
  kmText,
  monthsOf,
  timeText,
  type DayRange,
  weeksOf,
} from '../content/words'
import { factsMarkup, labelMarkup, pageFooter, pageHeader, zoneColorStyle } from './pieces'
import { planDetail } from './plan-detail'
import { stretchLine } from './week-sheet'

/** Months at a glance: each day's distance, and its intensity as a colour */

const longestOf = (done: readonly DoneTraining[]) =>
  done.reduce((one, other) => (other.km > one.km ? other : one))

/**
 * The early returns run from least to most specific: a day of another month, a day outside the
 * calendar, a day with completed training, a day with a plan, an empty day. Completed training
 * therefore hides a plan for the same day, and monthGrid relies on that when it chooses the notes.
 */
function cell(date: DateKey, month: string, calendar: TrainingCalendar): Markup {
  // The first seven characters of a date key are its year and month. A week that spans two months
  // is laid out in both grids, and the foreign days stay as empty items there, because leaving
  // them out would shift the following days under the wrong weekday.
  if (date.slice(0, 7) !== month) return html`<li></li>`
  const number = html`<small>${Number(date.slice(8))}</small>`
  // Matches the day of this cell, not the current date.
  const isToday = isWithinDays({ dateFrom: date, dateTo: date })
  if (!isWithinDays(calendar)({ date })) return html`<li class="outside">${number}</li>`
  const done = calendar.done.filter(isToday)
  if (done.length) {
    // The length check above matters here, as longestOf reduces without a starting value and would
    // throw on an empty list. The text adds up all sessions but the colour comes from the longest:
    // 5 km and 12 km give 17 km in the colour of the 12 km one. On equal distances the earlier
    // session wins. A total of 0 shows the sport instead.
    const longest = longestOf(done)
    const km = sumOf(done.map((session) => session.km))
    return html`<li style="${zoneColorStyle(intensityColor(longest.intensity))}">
      ${number}<b>${km ? kmText(km) : html`<small>${longest.sport}</small>`}</b><i></i>
    </li>`
  }
  const planned = calendar.planned.filter(isToday)
  if (!planned.length) return html`<li>${number}</li>`
  const km = plannedKm(planned)
  // With several plans on a day, the distances are added but the first plan sets the colour. Plans
  // without any distance show a word in place of the number.
  return html`<li class="planned" style="${zoneColorStyle(planned[0]!.color)}">
    ${number}<span>${km ? kmText(km) : '计划'}</span>
  </li>`
}

/** As in the app's calendar, every sport's distance counts; sports other than running are named. */
function allKm(done: readonly DoneTraining[]): string {
  // The set names each sport once, however many sessions it has, and skips sessions without
  // distance because they add nothing to the total.
  const others = new Set(done.filter(({ isRun, km }) => !isRun && km > 0).map(({ sport }) => sport))
  // For a 10 km run and a 30 km ride this gives 40 km followed by the name of the riding sport.
  // With running alone the size is 0, which the filter removes, so no stray number appears.
  return [`${kmText(sumOf(done.map(({ km }) => km)))} 公里`, others.size && `含${[...others].join('、')}`]
    .filter(Boolean)
    .join(' ')
}

function monthOf(days: DayRange, calendar: TrainingCalendar): Markup {
  const month = days.dateFrom.slice(0, 7)
  const name = `${Number(month.slice(5))}月`
  // Once something was done, allKm takes the place of the first fact. This depends on the order in
  // which trainingOnDays lists its facts, so a change there has to be matched here.
  const { done, facts } = trainingOnDays(days, calendar)
  return html`<section class="month">
    <h2>
      ${name} <small>${factsMarkup(...(done.length ? [allKm(done), ...facts.slice(1)] : facts))}</small>
    </h2>
    <ol class="grid" aria-label="${name}月历，每天的距离，下划线颜色是强度">
      ${WEEKDAY_SHORT_LABELS.map((day) => html`<li class="head">${day}</li>`)}
      ${weeksOf(days)
        .flatMap(daysOf)
        .map((date) => cell(date, month, calendar))}
    </ol>
  </section>`
}

const keySession = (run: DoneTraining): Markup =>
  html`<li>
    <small>${monthDayLabel(run.date)}<br />${weekdayName(run.date)}</small>
    <div>
      <p>
        <b>${kmText(run.km)} 公里</b> ${labelMarkup(run)}
        <small>${factsMarkup(paceText(run.pace), timeText(run.seconds))}</small>
      </p>
      ${stretchLine(run)}
    </div>
  </li>`

/**
 * Takes the calendar first and returns a function of the plan, so that it can be handed straight
 * to map.
 */
const plannedSession =
  (calendar: PageContent) =>
  (plan: PlannedTraining): Markup =>
    html`<li>
      <small>${monthDayLabel(plan.date)}<br />${weekdayName(plan.date)}</small>
      <details>
        <summary>
          <b>${plan.isDone && '✓ '}${plan.name}</b> <small>${factsMarkup(plan.half, plan.amount)}</small>
        </summary>
        ${planDetail(plan, calendar)}
      </details>
    </li>`

/**
 * Gives false for an empty list, so that a heading never stands without entries.
 */
const listOf = (title: string, entries: readonly Markup[]): Markup | false =>
  entries.length > 0 &&
  html`<section>
    <h2>${title}</h2>
    <ol class="keys">
      ${entries}
    </ol>
  </section>`

/** Planned sessions are only listed if sessions can be opened and the page is inside another one. */
export function keySessionsMarkup(calendar: PageContent): Markup {
  const { done, planned, opens, isFile } = calendar
  return html`${listOf('重点课', keySessions(done).map(keySession))}
  ${opens && !isFile && listOf('计划', planned.map(plannedSession(calendar)))}`
}

/** One session's label for each intensity, in the colour of the underlines */
function labelsOf({ done }: TrainingCalendar): Markup {
  // Goes through the intensities in their fixed order and takes the first labelled session of
  // each. An intensity without one yields an empty array, which flatMap drops. If two sessions
  // share an intensity but have different labels, only the first label is shown.
  const first = INTENSITIES.flatMap(
    (intensity) => done.find((run) => run.intensity === intensity && run.label) ?? [],
  )
  return html`<ul class="legend">
    ${first.map(({ label, intensity }) => html`<li style="${zoneColorStyle(intensityColor(intensity))}">${label}</li>`)}
  </ul>`
}

export function monthGrid(calendar: PageContent): Markup {
  const { done, planned } = calendar
  // Plans aren't drawn on days with completed training.
  const drawsPlans = planned.some(({ date }) => !done.some((run) => run.date === date))
  // The month headings count every sport through allKm, so the note about uncounted sports would
  // contradict them and is taken out.
  const notes = notesOf(calendar, drawsPlans).filter((note) => note !== uncountedSportsNote(done))
  return html`${pageHeader(calendar.title || '训练月历')}
  ${monthsOf(calendar).map((days) => monthOf(days, calendar))} ${labelsOf(calendar)}
  ${keySessionsMarkup(calendar)} ${pageFooter(calendar, notes)}`
}
