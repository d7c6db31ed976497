/*
 * Builds the HTML for a week of the plan: a grid with a cell for each weekday, then a card for
 * each session. `weekPage` sorts the days and has `sessionsOf` work out name, total, colour and
 * marks once per session; `dayCell` and `card` both draw from that result, so the two halves of
 * the page agree. Colours travel as the custom property `--zone` in style attributes, from which
 * the stylesheet takes its tints, borders and dots. The rows of a card come from `sessionRows`,
 * which uses the most detailed description that the session has.
 */
import { html, type Markup } from '@/capture/html'
import type { PlanDay, PlanSkeleton, PlanWeek } from '@/lib/api/plan-skeleton'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import { trimmedText } from '@/lib/checks'
import { formatDistanceKm } from '@/lib/durations'
import { WEEKDAY_SHORT_LABELS, weekdayIndex } from '@/lib/time'
import { slashDate, weekdayName } from '@/training/format'
import { quantityText, type Quantity } from '@/training/quantities'
import { sessionAuxBlocks } from '@/training/session/blocks'
import { findIntensityKeySession, recoveryStepText, sessionMainZone } from '@/training/session/texts'
import { zoneCssVar, zoneNameForSport, zoneNumber } from '@/training/workout/zone-names'
import { dateSpanText } from '@/training/plan/goals'
import { isTechnique, repeatsOf } from '@/training/plan/segments'
import { amountText, rowPaceFromText } from '@/training/plan/steps'
import { isRaceSession, raceTitle, sessionTitle, slotText } from '@/training/plan/words'
import { planSessionFacts } from '@/training/plan/workout'
import { PLAN_PHASE_COLOR_VARS, planDayKey } from '@/training/plan/weeks'
import { weekPurpose } from './words'

/** One week on one page: seven days to glance at, and below them what each session consists of. */

type Race = Pick<PlanSkeleton, 'raceDate' | 'raceProject'>

interface PrintedSession {
  session: AiPlanSession
  /** 周一; if the day has another session, 周一下午 */
  time: string
  name: string
  /** The total distance or time */
  whole: Quantity | null
  /**
   * False for a race, even if its role says KEY, so a session never carries both marks.
   */
  isKey: boolean
  isRace: boolean
  color: string
}

/**
 * Drops empty parts, so that a missing text leaves no stray separator; a bare 0 would vanish as
 * well.
 */
const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' · ')
const colored = (variable: string) => `--zone: var(${variable})`

function sessionsOf(week: PlanWeek, day: PlanDay, { raceDate, raceProject }: Race): PrintedSession[] {
  const date = planDayKey(day)
  const sessions = day.sessions ?? []
  return sessions.map((session) => {
    const isRace = isRaceSession(session, date, raceDate)
    // The part of the day is added if there are two or more sessions to tell apart. The role is
    // trimmed and put in capitals before the comparison, so ' key ' counts as KEY.
    return {
      session,
      time: weekdayName(date) + (sessions.length > 1 ? slotText(session.slot) : ''),
      name: isRace ? raceTitle(raceProject) : sessionTitle(session, findIntensityKeySession(week, session)),
      whole: planSessionFacts(session).whole,
      isKey: !isRace && trimmedText(session.sessionRole).toUpperCase() === 'KEY',
      isRace,
      color: colored(isRace ? PLAN_PHASE_COLOR_VARS.race : zoneCssVar(sessionMainZone(session))),
    }
  })
}

// ---- The seven days ----

function dayCell(weekday: string, day: PlanDay | undefined, sessions: readonly PrintedSession[]): Markup {
  const hasKey = sessions.some(({ isKey }) => isKey)
  const hasRace = sessions.some(({ isRace }) => isRace)
  // The cell takes the colour of the day's first session, whichever session sets the other
  // classes. A weekday that the plan doesn't contain shows a dash and no date, while a day without
  // sessions shows its date and 休息.
  return html`<li
    class="${sessions.length > 0 && 'active'} ${hasKey && 'key'} ${hasRace && 'race'}"
    style="${sessions[0]?.color}"
  >
    <small>周${weekday} ${day && slashDate(planDayKey(day))}</small>
    ${sessions.map(
      ({ name, whole }) =>
        html`<b>${name}</b>${whole && html`<span><strong>${whole.value}</strong> ${whole.unit}</span>`}`,
    )}
    ${!sessions.length && html`<span class="quiet">${day ? '休息' : '—'}</span>`}
    ${hasKey && html`<em>关键课</em>`}
  </li>`
}

// ---- A session ----

const ROLES: Record<string, string> = { warmup: '热身', work: '主课', cooldown: '放松', recovery: '恢复' }
/**
 * A segment with more repeats gets no dots at all, not a shortened row of them; the number in its
 * amount still tells how many there are.
 */
const MAX_DOTS = 8

/**
 * A role that `ROLES` knows wins, then technique work. What is left is judged by its zone: zone 3
 * or higher counts as 主课, anything lower as 轻松跑.
 */
function roleOf(segment: PlanSegment): string {
  const role = ROLES[segment.segmentRole ?? '']
  if (role) return role
  if (isTechnique(segment)) return '技术'
  return zoneNumber(segment.zone) >= 3 ? '主课' : '轻松跑'
}

function segmentText(segment: PlanSegment, sport: AiPlanSession['activityType']): Markup {
  const { name, sets, reps, durationS, zone, pace, paceBand } = segment
  if (isTechnique(segment)) {
    // Missing numbers are dropped by `joined`: 3 sets of 10 reps without a duration give 3 组 · 每组
    // 10 次 after the name.
    const dose = [sets && `${sets} 组`, reps && `每组 ${reps} 次`, durationS && `每组 ${durationS} 秒`]
    return html`${joined(name || '技术训练', ...dose)}`
  }
  const repeats = repeatsOf(segment)
  // A single repeat isn't written out: 6 repeats of 1 公里 read 6 × 1 公里, but one reads 1 公里.
  const amount = [repeats > 1 && repeats, amountText(segment)].filter(Boolean).join(' × ')
  const rest = joined(zoneNameForSport(zone, sport), rowPaceFromText(pace || paceBand))
  const dots = repeats > 1 && repeats <= MAX_DOTS ? Array.from({ length: repeats }) : []
  // The separator needs text on both sides, since either the amount or the zone and pace may be
  // empty.
  return html`<b>${amount}</b>${amount && rest && ' · '}${rest}
    <span class="dots" style="${colored(zoneCssVar(zone))}">${dots.map(() => html`<i></i>`)}</span>`
}

const row = (role: string, content: Markup | string) =>
  html`<dt>${role}</dt>
    <dd>${content}</dd>`

function segmentRows(segment: PlanSegment, sport: AiPlanSession['activityType']): Markup[] {
  // Recovery is listed for repeated segments alone. A leading 组间 is cut off because the row's
  // label already says it: 组间慢跑 2 分钟 becomes 慢跑 2 分钟.
  const recovery = repeatsOf(segment) > 1 ? recoveryStepText(segment.recovery, sport) : ''
  const rest = recovery.replace(/^组间/, '').trim()
  return [row(roleOf(segment), segmentText(segment, sport)), ...(rest ? [row('组间', rest)] : [])]
}

/**
 * Blocks without an exercise list are skipped. In the others `meta` comes first, followed by one
 * text per exercise; a missing `meta` becomes an empty array, which `flat` removes.
 */
const exercisesOf = (session: AiPlanSession): string[] =>
  sessionAuxBlocks(session).flatMap(({ meta, exercises }) =>
    exercises ? [meta ?? [], exercises.map(({ name, dose }) => `${name} ${dose}`)].flat() : [],
  )

function sessionRows(session: AiPlanSession): Markup[] {
  const { distanceKm, pace, paceBand, activityType } = session
  // Segments with neither zone nor kind are ignored. If none remain, the exercises are listed, and
  // failing those the distance and pace of the whole session; with none of these the card has no
  // rows.
  const segments = (session.segments ?? []).filter(({ zone, kind }) => zone || kind)
  if (segments.length) return segments.flatMap((segment) => segmentRows(segment, activityType))
  const exercises = exercisesOf(session)
  if (exercises.length) return [row('动作', html`${exercises.map((one) => html`<span>${one}</span>`)}`)]
  const content = joined(formatDistanceKm(distanceKm), rowPaceFromText(pace || paceBand))
  return content ? [row('内容', content)] : []
}

/**
 * The first of the three texts that isn't blank is used; if all are blank, the card has no coach's
 * line.
 */
const intentOf = ({ coachIntent, workShape, detail }: AiPlanSession): string =>
  trimmedText(coachIntent) || trimmedText(workShape?.doseWhy) || trimmedText(detail?.why)

function card({ session, time, name, whole, isKey, color }: PrintedSession): Markup {
  const intent = intentOf(session)
  return html`<article class="${isKey && 'key'}" style="${color}">
    <h3>
      ${joined(time, name)} ${isKey && html`<em>关键课</em>`}
      <span>${whole && quantityText(whole)}</span>
    </h3>
    <dl>${sessionRows(session)}</dl>
    ${intent && html`<p>教练：${intent}</p>`}
  </article>`
}

export function weekPage(week: PlanWeek, race: Race): Markup {
  // Copied first, because `sort` would reorder the plan's own array. The cards follow this order
  // too.
  const days = [...week.days]
    .sort((a, b) => planDayKey(a).localeCompare(planDayKey(b)))
    .map((day) => ({ day, weekday: weekdayIndex(planDayKey(day)), sessions: sessionsOf(week, day, race) }))
  const span = dateSpanText(week.days.map(planDayKey), ' — ')
  const cards = days.flatMap(({ sessions }) => sessions.map(card))
  // The grid goes through the weekday labels rather than the days, so a week that starts late
  // still fills its columns. If two days fell on the same weekday, the grid would show the first
  // of them, but the cards both.
  return html`<section class="week month-page">
    <div class="head">
      <h2>第 ${week.week} 周</h2>
      <span class="quiet">${joined(weekPurpose(week, race.raceDate), span)}</span>
      <b>${formatDistanceKm(week.targetKm)}</b>
    </div>
    <ol>
      ${WEEKDAY_SHORT_LABELS.map((label, index) => {
        const found = days.find(({ weekday }) => weekday === index)
        return dayCell(label, found?.day, found?.sessions ?? [])
      })}
    </ol>
    ${cards.length ? cards : html`<p class="quiet">这一周没有排课。</p>`}
  </section>`
}
