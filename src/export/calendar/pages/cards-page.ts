/*
 * Lays a calendar out as folding weeks, days and cards. `cardsPage` cuts the weeks to the chosen
 * days and drops those without facts, then `dayOf` does the same for single days and turns each
 * run or plan into a `Card`. Both kinds end in `cardOf`, so they share one markup and differ only
 * in the values given to it. Nothing is kept between calls: the page follows entirely from the
 * `PageContent` passed down.
 */
import { html, type Markup } from '@/capture/html'
import { monthDayLabel, type DateKey } from '@/lib/time'
import { weekdayName } from '@/training/format'
import { intensityColor } from '@/training/zones/anchors'
import { trainingOnDays, type PageContent } from '../content/calendar'
import type { DoneTraining } from '../content/done'
import type { PlannedTraining } from '../content/planned'
import { daysOf, headingRangeText, intersectDays, rangeText, timeText, weeksOf } from '../content/words'
import { factsMarkup, lapStrip, legendOf, pageFooter, pageHeader, runDetail, zoneColorStyle } from './pieces'
import { planDetail } from './plan-detail'

/** For the phone during training: weeks and cards that open, and sets that can be ticked off */

interface Card {
  kind: string
  color: string
  half: string
  title: string
  chip: string
  /**
   * Entries may be false, as for a run without a distance.
   */
  facts: readonly unknown[]
  /**
   * Left out for plans, which have no laps to draw.
   */
  strip?: Markup | false
  detail: Markup | false
}

/**
 * An empty `half` or `chip` leaves out its whole element, so no empty chip is drawn.
 */
const cardOf = ({ kind, color, half, title, chip, facts, strip, detail }: Card): Markup =>
  html`<details class="card ${kind}" style="${zoneColorStyle(color)}">
    <summary>
      <p>
        ${half && html`<small>${half}</small>`} <b>${title}</b>
        ${chip && html`<small class="chip">${chip}</small>`}
        <span class="quiet">${factsMarkup(...facts)}</span>
      </p>
      ${strip}
    </summary>
    ${detail}
  </details>`

/**
 * The runner's label wins over the name, and an empty one falls back to it. A distance of 5 reads
 * 5.00 公里, while 0 is dropped instead of being shown as 0.00.
 */
const doneCard = (run: DoneTraining, calendar: PageContent): Markup =>
  cardOf({
    kind: 'run',
    color: intensityColor(run.intensity),
    half: run.half,
    title: run.label || run.name,
    chip: run.isRun ? '' : '非跑步',
    facts: [run.km > 0 && `${run.km.toFixed(2)} 公里`, timeText(run.seconds)],
    strip: lapStrip(run),
    detail: runDetail(run, calendar),
  })

/**
 * A plan shows its pace where a run shows distance and time, and its chip tells whether it has
 * been done.
 */
const plannedCard = (plan: PlannedTraining, calendar: PageContent): Markup =>
  cardOf({
    kind: 'planned',
    color: plan.color,
    half: plan.half,
    title: plan.name,
    chip: plan.isDone ? '已练' : '计划',
    facts: [plan.atPace, plan.pace],
    detail: planDetail(plan, calendar),
  })

function dayOf(date: DateKey, calendar: PageContent): Markup | false {
  // A range of one day lets the same function that sums up weeks also pick the day's sessions.
  const { done, planned, facts } = trainingOnDays({ dateFrom: date, dateTo: date }, calendar)
  return (
    facts.length > 0 &&
    html`<section class="day">
      <h3>${monthDayLabel(date)} ${weekdayName(date)}</h3>
      ${done.map((run) => doneCard(run, calendar))} ${planned.map((plan) => plannedCard(plan, calendar))}
    </section>`
  )
}

export function cardsPage(calendar: PageContent): Markup {
  // Cutting comes before summing, so a range that begins in the middle of a week counts only its
  // chosen days in that week's facts.
  const weeks = weeksOf(calendar)
    .map((week) => intersectDays(week, calendar))
    .flatMap((days) => {
      const { facts } = trainingOnDays(days, calendar)
      // An empty list makes `flatMap` drop the week. The week numbers below count what remains.
      return facts.length ? { days, facts } : []
    })
  // The calendar serves as both range and content here, which gives the totals for all chosen
  // days. The tools are written as `hidden` because their buttons can do nothing on a page without
  // a script.
  return html`${pageHeader(calendar.title || '训练日历', headingRangeText(calendar), ...trainingOnDays(calendar, calendar).facts)}
    <p class="tools" data-tool hidden>
      <button type="button" data-open="1">全部展开</button>
      <button type="button" data-open="">全部收起</button>
      <button type="button" data-theme-switch>深色</button>
      <small>圆圈勾选仅保存在本机浏览器，不上传。</small>
    </p>
    ${legendOf(calendar)}
    ${
      weeks.length
        ? weeks.map(
            ({ days, facts }, index) =>
              html`<details class="week" open>
                <summary>
                  <h2>
                    ${rangeText(days)} <small>第 ${index + 1} 周</small>
                    <small>${factsMarkup(...facts)}</small>
                  </h2>
                </summary>
                ${daysOf(days).map((date) => dayOf(date, calendar))}
              </details>`,
          )
        : html`<p class="quiet">这段时间没有训练和排课。</p>`
    }
    ${pageFooter(calendar)}`
}
