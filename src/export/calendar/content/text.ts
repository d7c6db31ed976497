/*
 * Writes a training calendar as plain text with one line per session, and splits such a text into
 * messages. trainingText goes through the calendar week by week, then day by day, with completed
 * sessions before planned ones. It puts a blank line before each week heading and before the
 * closing note, and messagesOf divides the text at blank lines, so the two must change together.
 */
import { monthDayLabel } from '@/lib/time'
import { weekdayName } from '@/training/format'
import { paceText } from '@/training/quantities'
import { kmAndCountTexts, trainingOnDays, uncountedSportsNote, type TrainingCalendar } from './calendar'
import { stretchTexts, type DoneTraining } from './done'
import type { PlannedTraining } from './planned'
import {
  daysOf,
  joined,
  headingRangeText,
  kmText,
  rangeText,
  timeText,
  weeksOf,
  intersectDays,
} from './words'

/** The training as lines to paste into a conversation */

export interface TextOptions {
  /** With the stretches of each completed session */
  withStretches: boolean
  /** With paces and times */
  withPaces: boolean
}

/**
 * Falsy parts are dropped, so callers can write conditions inline without leaving stray commas.
 */
const joinParts = (...parts: unknown[]) => parts.filter(Boolean).join('，')

function doneLine(run: DoneTraining, { withStretches, withPaces }: TextOptions): string {
  const { label, name, km, pace, seconds, isRun } = run
  const stretches = withStretches ? stretchTexts(run) : []
  const line = joinParts(
    label || name,
    km > 0 && `${kmText(km)} 公里`,
    withPaces && isRun && paceText(pace),
    withPaces && timeText(seconds),
  )
  return line + (stretches.length ? `。分段：${stretches.join(' → ')}` : '')
}

function plannedLine(plan: PlannedTraining, today: string, { withPaces }: TextOptions): string {
  const { date, name, amount, atPace, pace, isDone } = plan
  // Only past sessions can have been missed.
  const state = isDone ? '（已练）' : date < today ? '（没有记录）' : ''
  // atPace already states the whole amount, as in 27 公里，其中 10 公里, so it replaces amount; printing
  // both would repeat it.
  return joinParts(`计划${state} ${name}`, ...(withPaces ? [atPace, pace] : [amount]))
}

const INDENT = ' '.repeat(10)

export function trainingText(calendar: TrainingCalendar, options: TextOptions): string {
  const { title, done, today } = calendar
  const weeks = weeksOf(calendar).map((week) => intersectDays(week, calendar))
  const lines = [title, joined(headingRangeText(calendar), ...kmAndCountTexts(done))].filter(Boolean)
  for (const week of weeks) {
    const { done: run, facts } = trainingOnDays(week, calendar)
    if (!facts.length) continue
    const days = daysOf(week)
      .map((date) => ({ date, day: trainingOnDays({ dateFrom: date, dateTo: date }, calendar) }))
      .filter(({ day }) => day.facts.length)
    // The heading starts at the first day with training: if a week from 4 to 10 March has its
    // first session on the 6th, it reads 3月6日 – 10日.
    const shown = { dateFrom: days[0]!.date, dateTo: week.dateTo }
    if (weeks.length > 1) lines.push('', `【${rangeText(shown)}】${joined(...kmAndCountTexts(run))}`)
    for (const { date, day } of days) {
      const sessions = [
        ...day.done.map((run) => doneLine(run, options)),
        ...day.planned.map((plan) => plannedLine(plan, today, options)),
      ]
      const head = `${weekdayName(date)} ${monthDayLabel(date)}`
      lines.push(...sessions.map((session, index) => `${index ? INDENT : head}  ${session}`))
    }
  }
  const note = uncountedSportsNote(done)
  if (note) lines.push('', note)
  return lines.join('\n')
}

const LONGEST_MESSAGE = 2000
const MAX_MESSAGES = 3

/** The text as up to three messages for a team's discussion, divided between weeks; null if it is too long for that */
export function messagesOf(text: string): string[] | null {
  const messages: string[] = []
  for (const week of text.split('\n\n')) {
    // Each block joins the last message while the result fits. Three blocks of 900 characters give
    // two messages: 900 + 2 + 900 is 1802, but a third would make 2704. With no message yet, slice
    // gives nothing and splice inserts the first block.
    const longer = [...messages.slice(-1), week].join('\n\n')
    if (longer.length <= LONGEST_MESSAGE) messages.splice(-1, 1, longer)
    else messages.push(week)
  }
  // A single block above the limit is never cut, so it makes the whole text fail here.
  const fits = messages.length <= MAX_MESSAGES && messages.every(({ length }) => length <= LONGEST_MESSAGE)
  return fits ? messages : null
}
