/*
 * Builds the markup of a plan's cover from four parts in a fixed order: title with countdown,
 * weekly volume as bars, paces, and one row for each week. coverPage hands the whole plan to each
 * part, while today goes to the head alone, for the countdown. Bars and their legend take their
 * colours from the same phase classification, which also depends on the race date.
 */
import { html, type Markup } from '@/capture/html'
import type { PlanWeek } from '@/lib/api/plan-skeleton'
import { formatDistanceKm } from '@/lib/durations'
import { daysBetween, isDateKey, monthDayLabel, type DateKey } from '@/lib/time'
import { isGoalOnlyPlan, planGoalText } from '@/training/plan/goals'
import {
  classifyPlanWeekPhase,
  PLAN_PHASE_COLOR_VARS,
  PLAN_PHASE_LABELS,
  weekSpanText,
} from '@/training/plan/weeks'
import { zonePacesOf } from '../reference/zone-paces'
import { daysOf, keySessionText, planName, weekPurpose, type WholePlan } from './words'

/** The first page: what the plan is for, its weekly distances, its paces, and what each week is about */

const phaseStyle = (week: PlanWeek, raceDate: string | undefined) =>
  `--zone: var(${PLAN_PHASE_COLOR_VARS[classifyPlanWeekPhase(week, raceDate)]})`

const titleOf = (plan: WholePlan): string =>
  isGoalOnlyPlan(plan)
    ? planGoalText(plan.goal, plan.weekCount)
    : `${planName(plan) || '训练课表'} · ${plan.weekCount} 周`

function head(plan: WholePlan, today: DateKey): Markup {
  const days = daysOf(plan.weeks)
  const span = [days[0], days.at(-1)].flatMap((day) => (day ? [monthDayLabel(day)] : [])).join(' — ')
  const race = plan.raceDate?.slice(0, 10)
  // -1 stands for no countdown if there is no valid race date, and a past race gives a negative
  // number as well. On the day itself, 0 is still shown.
  const daysLeft = isDateKey(race) ? daysBetween(today, race) : -1
  const [first, last] = [plan.weeks[0]?.week, plan.weeks.at(-1)?.week]
  // Named only while the weeks at hand stop short of the full plan, such as weeks 1 to 4 of 12.
  const drafted = first && last && last < plan.weekCount && `已排${weekSpanText(first, last)}`
  const facts = [span, drafted, isDateKey(race) && `比赛日 ${monthDayLabel(race)}`].filter(Boolean)
  return html`<header class="cover">
    <div>
      <h1>${titleOf(plan)}</h1>
      <p class="quiet">${facts.join(' · ')}</p>
    </div>
    ${daysLeft >= 0 && html`<p class="countdown"><small>距比赛</small><b>${daysLeft}</b> 天</p>`}
  </header>`
}

const HIGHEST_BAR = 120
/**
 * Keeps a bar of a few pixels for a week of 0 km.
 */
const LOWEST_BAR = 4
/** With more weeks, there is only room for 7 instead of 第 7 周. */
const MAX_NAMED_BARS = 14

function volume({ weeks, raceDate }: WholePlan): Markup {
  // The || 0 has to stand inside Math.max, which would pass on the NaN of a missing target. 42.26
  // becomes 42.3, and a negative value becomes 0.
  const kmOf = ({ targetKm }: PlanWeek) => Math.max(0, Math.round(Number(targetKm) * 10) / 10 || 0)
  // At least 1, so that a plan of zeros doesn't divide by 0. If the most is 80 km, a week of 40 km
  // gets 40 / 80 × 120 = 60 px.
  const most = Math.max(1, ...weeks.map(kmOf))
  // A Set keeps the order of first appearance, so the legend follows the course of the plan.
  const phases = [...new Set(weeks.map((week) => classifyPlanWeekPhase(week, raceDate)))]
  return html`<section class="volume">
    <h2>
      每周跑量（公里）
      ${phases
        .filter((phase) => phase !== 'other')
        .map(
          (phase) =>
            html`<span style="--zone: var(${PLAN_PHASE_COLOR_VARS[phase]})"
              >${PLAN_PHASE_LABELS[phase]}</span
            >`,
        )}
    </h2>
    <ol class="${weeks.length > MAX_NAMED_BARS && 'many'}">
      ${weeks.map(
        (week) =>
          html`<li style="${phaseStyle(week, raceDate)}">
            <b>${kmOf(week) || ''}</b>
            <i style="height: ${Math.max(LOWEST_BAR, Math.round((kmOf(week) / most) * HIGHEST_BAR))}px"></i>
            <small>${weeks.length > MAX_NAMED_BARS ? week.week : `第 ${week.week} 周`}</small>
          </li>`,
      )}
    </ol>
  </section>`
}

function paces({ weeks, raceDate, paceBandTable }: WholePlan): Markup | false {
  // A zone needs both a label and a pace. If none is left, the section is omitted together with
  // its heading.
  const known = zonePacesOf(weeks, raceDate, paceBandTable).filter(({ label, pace }) => label && pace)
  return (
    known.length > 0 &&
    html`<section class="paces">
      <h2>配速刻度</h2>
      ${known.map(({ label, pace }) => html`<span><b>${label}</b> ${pace}</span>`)}
    </section>`
  )
}

/** Each week is a section, so that a long plan can continue on the next sheet. */
function keyPoints({ weeks, raceDate }: WholePlan): Markup {
  const rows = weeks.map((week) => {
    // May be empty. Its span is written all the same, so that the distance stays the fourth child
    // of the row.
    const key = keySessionText(week)
    return html`<b>第 ${week.week} 周</b>
      <span>${weekPurpose(week, raceDate)}</span>
      <span>${key && `重点课：${key}`}</span>
      <span>${formatDistanceKm(week.targetKm)}</span>`
  })
  // The last row shares its section with the legend, so the legend doesn't form a section of its
  // own.
  return html`<h2 class="points">每周要点</h2>
    ${rows.slice(0, -1).map((row) => html`<section class="point">${row}</section>`)}
    <section class="point month-page">
      ${rows.at(-1)}
      <p class="quiet">虚线框 = 关键课 · 颜色 = 强度</p>
    </section>`
}

export const coverPage = (plan: WholePlan, today: DateKey): Markup =>
  html`${head(plan, today)}${volume(plan)}${paces(plan)}${keyPoints(plan)}`
