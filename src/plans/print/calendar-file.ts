/*
 * Turns a plan into an .ics file for calendar apps. planCalendar walks through weeks and days,
 * eventOf makes the lines of one event or none, and the text functions supply its summary and
 * description. All lines then go to icalFileText as one flat list. Name and stamp are worked out
 * once and shared by the events of a file.
 */
import { icalDate, icalFileText, icalTextLine } from '@/capture/ical'
import type { PlanDay } from '@/lib/api/plan-skeleton'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import { isDateKey, shiftDateKey, type DateKey } from '@/lib/time'
import {
  sessionPurposeText,
  sessionSetCount,
  sessionStructureText,
  sessionTypeLabel,
} from '@/training/session/texts'
import { slotText } from '@/training/plan/words'
import { planDayKey } from '@/training/plan/weeks'
import { planName, type WholePlan } from './words'

/** The plan as an iCalendar file: one all-day event for each day with sessions, the same in every time zone */

// ---- Texts ----

function amountOf({ distanceKm, durationMin }: AiPlanSession): string {
  // A distance wins over a duration, and 0 counts as missing: 12 km with 60 minutes gives 12km.
  if (distanceKm) return `${distanceKm}km`
  return durationMin ? `${durationMin}分钟` : ''
}

const summaryOf = (session: AiPlanSession): string =>
  [slotText(session.slot), sessionPurposeText(session) || sessionTypeLabel(session), amountOf(session)]
    .filter(Boolean)
    .join(' ')

function detailOf(session: AiPlanSession): string {
  const { activityType, exercises, segments } = session
  if (activityType !== 'STRENGTH' || !exercises?.length)
    return segments?.length ? sessionStructureText(session) : ''
  const sets = sessionSetCount(session)
  // Unnamed exercises drop out of the names, but still count in exercises.length.
  const names = exercises.flatMap(({ name }) => name || []).join('、')
  return `${exercises.length} 个动作${sets > 0 ? ` · 共 ${sets} 组` : ''}${names && `：${names}`}`
}

function descriptionOf(session: AiPlanSession): string {
  const { pace, paceBand, coachIntent } = session
  const detail = detailOf(session)
  // A pace that the structure text already contains isn't repeated. With an empty detail, nothing
  // is held back.
  const ifNotInDetail = (text: string | null | undefined) => text && !detail.includes(text)
  return [
    summaryOf(session),
    detail,
    ifNotInDetail(pace) && `配速 ${pace}`,
    ifNotInDetail(paceBand) && `区间 ${paceBand}`,
    coachIntent,
  ]
    .filter(Boolean)
    .join('；')
}

// ---- The file ----

function eventOf(day: PlanDay, { planId, name, stamp }: { planId: number; name: string; stamp: string }) {
  const date = planDayKey(day)
  const sessions = day.sessions ?? []
  // An empty array vanishes in the flatMap of planCalendar. The date has to be checked before the
  // UID and shiftDateKey use it.
  if (!sessions.length || !isDateKey(date)) return []
  // DTEND is exclusive in iCalendar, so an event on 2027-03-31 ends on 2027-04-01. Free texts go
  // through icalTextLine, because a raw line break would end the property early.
  return [
    'BEGIN:VEVENT',
    // Stays the same for a plan version, so that a second import adds nothing twice
    `UID:plan-${planId}-${date}@${new URL(PUBLIC_SITE_ORIGIN).hostname}`,
    `DTSTAMP:${stamp}`,
    `DTSTART;VALUE=DATE:${icalDate(date)}`,
    `DTEND;VALUE=DATE:${icalDate(shiftDateKey(date, 1))}`,
    icalTextLine('SUMMARY', sessions.map(summaryOf).join(' + ')),
    icalTextLine('DESCRIPTION', sessions.map(descriptionOf).join('\n')),
    icalTextLine('CATEGORIES', name),
    'END:VEVENT',
  ]
}

const raceDay = ({ raceDate }: WholePlan): DateKey => raceDate?.slice(0, 10) ?? ''

function planCalendar(plan: WholePlan): string {
  const name = planName(plan) || '训练课表'
  const stamp = icalDate(new Date().toISOString())
  const events = plan.weeks.flatMap(({ days, planId }) =>
    days.flatMap((day) => eventOf(day, { planId, name, stamp })),
  )
  return icalFileText(['PRODID:-//Strivon//Run Plan//CN', icalTextLine('X-WR-CALNAME', name), ...events])
}

/**
 * Characters that file systems refuse, white space and control characters are taken out of the
 * plan's name. Empty parts leave no hyphen: without a race date and a name, the result is 课表.ics.
 */
const fileNameOf = (plan: WholePlan): string =>
  `${['课表', raceDay(plan), planName(plan).replaceAll(/[\\/:*?"<>|\s\p{Cc}]/gu, '')].filter(Boolean).join('-')}.ics`

export const planCalendarFile = (plan: WholePlan) => ({
  file: new Blob([planCalendar(plan)], { type: 'text/calendar;charset=utf-8' }),
  name: fileNameOf(plan),
})
