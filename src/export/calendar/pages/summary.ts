/*
 * Condenses the whole calendar into one page: total distance, a bar chart over time, the split of
 * training time by intensity, and the key sessions. summaryPage puts the sections together, each
 * computed separately from the same calendar. volumeBars supplies the chart and also tells the
 * footer whether plans are drawn, and timeByIntensity does the sums that intensities renders.
 */
import { html, type Markup } from '@/capture/html'
import { sumOf } from '@/lib/checks'
import { domainsOf } from '@/training/entries/activity-entries'
import { slashDate } from '@/training/format'
import { intensityColor, type IntensityClass } from '@/training/zones/anchors'
import { notesOf, plannedKm, type PageContent, type TrainingCalendar } from '../content/calendar'
import { runKm, type DoneTraining } from '../content/done'
import {
  INTENSITIES,
  isWithinDays,
  kmText,
  monthsOf,
  headingRangeText,
  weeksOf,
  intersectDays,
} from '../content/words'
import { pageFooter, pageHeader, zoneColorStyle } from './pieces'
import { keySessionsMarkup } from './month-grid'

/** The totals of all days, and the key sessions */

// ---- How much ----

const MAX_WEEKS = 12
/**
 * Height in pixels of the bar with the greatest distance; the others are scaled to it.
 */
const TALLEST = 112

interface Bar {
  label: string
  /**
   * Either the planned distance or the distance run, depending on isPlanned, and never a sum of
   * both.
   */
  km: number
  isPlanned: boolean
}

function volumeBars(calendar: TrainingCalendar): Bar[] {
  const weeks = weeksOf(calendar)
  // Twelve weeks still get a bar each, while thirteen are grouped by month.
  const isByWeek = weeks.length <= MAX_WEEKS
  // Weeks are cut to the calendar's own days, so a calendar starting on a Wednesday labels its
  // first bar with that Wednesday. The start date also decides below whether a period lies in the
  // future.
  const periods = isByWeek ? weeks.map((week) => intersectDays(week, calendar)) : monthsOf(calendar)
  return periods.map((days) => {
    const done = calendar.done.filter(isWithinDays(days))
    const planned = plannedKm(calendar.planned.filter(isWithinDays(days)))
    // A bar shows the plan only if nothing was done in the period and it begins after today. The
    // current week without training thus stays at 0, even with sessions planned. Date keys put the
    // year first, so comparing them as strings compares the days.
    const isPlanned = !done.length && planned > 0 && days.dateFrom > calendar.today
    const label = isByWeek ? slashDate(days.dateFrom) : `${Number(days.dateFrom.slice(5, 7))}月`
    return { label, km: isPlanned ? planned : runKm(done), isPlanned }
  })
}

function volume(calendar: TrainingCalendar): Markup {
  const bars = volumeBars(calendar)
  // At least 1, so that a calendar without distance doesn't divide by zero. With a maximum of 40
  // km, a 10 km bar is 28 pixels high, and a bar of 0 km keeps 2 pixels.
  const most = Math.max(1, ...bars.map(({ km }) => km))
  // Must follow the same rule as volumeBars, or the heading would say weekly above monthly bars.
  const isByWeek = weeksOf(calendar).length <= MAX_WEEKS
  return html`<section>
    <h2>
      ${isByWeek ? '每周' : '每月'}跑量
      <small>单位：公里${bars.some(({ isPlanned }) => isPlanned) && ' · 虚线为计划'}</small>
    </h2>
    <ol class="bars ${bars.length > 6 && 'many'}">
      ${bars.map(
        ({ label, km, isPlanned }) =>
          html`<li class="${isPlanned && 'planned'}">
            <b>${kmText(km)}</b><i style="height: ${Math.max(2, Math.round((TALLEST * km) / most))}px"></i
            ><small>${label}</small>
          </li>`,
      )}
    </ol>
  </section>`
}

// ---- How hard ----

/** Divides the time of each session equally among the intensities that it trained. */
function timeByIntensity(done: readonly DoneTraining[]) {
  const seconds = new Map<IntensityClass, { label: string; seconds: number }>()
  for (const session of done) {
    const domains = domainsOf(session.purpose)
    for (const { intensity, name } of domains) {
      const row = seconds.get(intensity) ?? { label: name, seconds: 0 }
      // An hour that trained two intensities adds 1800 seconds to each. A session without any
      // never enters this loop, so the division is by at least 1.
      row.seconds += session.seconds / domains.length
      seconds.set(intensity, row)
    }
  }
  // Only time with a known intensity counts as the whole, so the shares describe labelled
  // training. If that time is 0, no rows are returned and the section is left out.
  const whole = sumOf([...seconds.values()].map((row) => row.seconds))
  const rows = INTENSITIES.flatMap((intensity) => {
    const row = seconds.get(intensity)
    return row && whole > 0 ? { intensity, label: row.label, share: row.seconds / whole } : []
  })
  // A session with an intensity but no duration counts as unlabelled too, since it adds nothing to
  // the shares.
  const isLabelled = ({ purpose, seconds }: DoneTraining) => domainsOf(purpose).length > 0 && seconds > 0
  return { rows, unlabelled: done.filter((session) => !isLabelled(session)).length }
}

function intensities({ done }: TrainingCalendar): Markup | false {
  const { rows, unlabelled } = timeByIntensity(done)
  const hint = [
    '按时长统计',
    done.some(({ isEdited }) => isEdited) && '含核对标签',
    unlabelled > 0 && `${unlabelled} 次未标未计`,
  ]
  // Shares become flex weights in thousandths, so 0.253 gives 253. The minimum of 1 keeps a tiny
  // share in the bar.
  return (
    rows.length > 0 &&
    html`<section>
      <h2>强度分布 <small>${hint.filter(Boolean).join(' · ')}</small></h2>
      <div class="mix">
        ${rows.map(
          ({ intensity, share }) =>
            html`<i
              style="flex: ${Math.max(1, Math.round(share * 1000))} 1 0; ${zoneColorStyle(intensityColor(intensity))}"
            ></i>`,
        )}
      </div>
      <ul class="shares">
        ${rows.map(
          ({ intensity, label, share }) =>
            html`<li style="${zoneColorStyle(intensityColor(intensity))}">
              <span class="label">${label}</span> <b>${Math.round(share * 100)}%</b>
            </li>`,
        )}
      </ul>
    </section>`
  )
}

// ---- The page ----

export function summaryPage(calendar: PageContent): Markup {
  const { title, done } = calendar
  // The 0 covers a calendar without runs, where Math.max would otherwise return -Infinity, and it
  // also hides the line about the longest run.
  const longest = Math.max(0, ...done.filter(({ isRun }) => isRun).map(({ km }) => km))
  const drawsPlans = volumeBars(calendar).some(({ isPlanned }) => isPlanned)
  return html`${pageHeader(title || '训练总览', headingRangeText(calendar))}
    <div class="total">
      <b>${kmText(runKm(done))}</b>
      <p>公里<br />${done.length} 次训练${longest > 0 && html`<br />最长 ${kmText(longest)} 公里`}</p>
    </div>
    ${volume(calendar)} ${intensities(calendar)} ${keySessionsMarkup(calendar)}
    ${pageFooter(calendar, notesOf(calendar, drawsPlans))}`
}
