/*
 * Turns a plan's session into the words shown to the runner, copied as text or sent to the coach.
 * Most texts start from whether the session is a run, then fall back step by step from the
 * session's own words to a general label. The callers of the copy, question and label texts pass
 * in the title, so one chosen with `sessionTitle` can be used in all of them. Missing parts become
 * empty strings, which are filtered out when lines are joined.
 */
import type { CoachContextRef } from '@/lib/api/coach'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { trimmedText } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'
import { formatWeekdayShortDate } from '@/training/format'
import { sessionAuxBlocks } from '@/training/session/blocks'
import { PURPOSE_LABELS } from '@/training/load/training-days'
import { plainSessionText } from '@/training/session/display'
import {
  recoveryStepText,
  sessionMainZone,
  sessionSegmentText,
  sessionTypeLabel,
} from '@/training/session/texts'
import { localizePaces, orderedPaceRecord } from '@/training/workout/coach-words'
import { normalizeSportType } from '@/training/workout/sport'
import { SLOT_TEXTS } from '@/training/workout/time-place'
import { zoneIntensityClass } from '@/training/zones/anchors'
import { STRENGTH_CATEGORY_LABELS, strengthSessionCategories } from '@/training/zones/intensity-distribution'
import type { PlanSessionRef } from './session-ref'
import { isTechnique, repeatsOf } from './segments'
import { amountText } from './steps'
import { paceZoneName } from './zone'

/** What a session of a plan is called, to the runner and to the coach. */

/** A plan's session that names no sport is a run. */
export const isPlanRunSession = (session: AiPlanSession | null | undefined): boolean =>
  session != null && normalizeSportType(session.activityType || 'RUN') === 'RUN'

/** For the link to the session's steps */
export const stepsLinkText = (session: AiPlanSession): string =>
  isPlanRunSession(session) ? '看这一节怎么跑' : '看这一节怎么练'

/**
 * The race date may carry a time, so its first ten characters are compared. The check for an empty
 * date keeps a session without a date from matching an empty race date. A strength session on race
 * day isn't the race.
 */
export const isRaceSession = (session: AiPlanSession, date: DateKey, raceDate: string | null | undefined) =>
  date !== '' && date === raceDate?.slice(0, 10) && isPlanRunSession(session)

/**
 * In characters. A longer purpose gives way to the label of the session's type.
 */
const LONGEST_TITLE = 18

/**
 * The design's purpose wins whatever its length; the limit applies to the session's own. An empty
 * purpose passes the limit but is falsy, so it too ends at the type label.
 */
export function sessionTitle(session: AiPlanSession, design?: { purpose?: string | null } | null): string {
  const purpose = plainSessionText(session.purpose)
  return (
    trimmedText(design?.purpose) || (purpose.length <= LONGEST_TITLE && purpose) || sessionTypeLabel(session)
  )
}

const SPORTS: Record<string, string | undefined> = { RIDE: '骑行', SWIM: '游泳' }

/** What a session trains other than running: 力量, 技术, 骑行; empty if it is only a run */
export function nonRunningText(session: AiPlanSession): string {
  // Asked before the sport, so a run that has a strength category gets that category's label
  // instead of an empty text. If there are several, the first counts.
  const [category] = strengthSessionCategories(session)
  if (category) return STRENGTH_CATEGORY_LABELS[category]
  if (isPlanRunSession(session)) return ''
  return SPORTS[session.activityType ?? ''] ?? sessionTypeLabel(session)
}

const SHORT_TITLE = 3
/**
 * The spread comes first, so the two entries after it replace labels of the same name.
 */
const EFFORTS = { ...PURPOSE_LABELS, interval: '间歇', unknown: '跑' }

/** For narrow columns: 有氧, 间歇, 骑行 */
export function shortTitle(session: AiPlanSession): string {
  // A title of up to three characters is used as it is. Longer ones are replaced by the sport,
  // then 激活 for an activation run, then the effort of the main zone.
  const title = sessionTitle(session)
  if (title.length <= SHORT_TITLE) return title
  if (!isPlanRunSession(session)) return nonRunningText(session)
  if (session.sessionRole === 'ACTIVATION') return '激活'
  return EFFORTS[zoneIntensityClass(sessionMainZone(session))]
}

export const raceTitle = (project: string | null | undefined) =>
  ['比赛', trimmedText(project)].filter(Boolean).join(' · ')

/**
 * A slot without a known text is shown as written, trimmed.
 */
export const slotText = (slot: string | null | undefined) => SLOT_TEXTS[slot ?? ''] ?? trimmedText(slot)

/** 周三 5/6 */
export const dayText = (date: string) => (isDateKey(date) ? formatWeekdayShortDate(date) : date)

// ---- For copying ----

function lineOf(session: AiPlanSession) {
  // Made once per session, so that it can be passed to `flatMap` and still know the session's
  // sport and pace.
  return (segment: NonNullable<AiPlanSession['segments']>[number]): string[] => {
    if (isTechnique(segment)) return [`技术：${sessionSegmentText(segment, session.activityType)}`]
    const { pace, zone, kind, recovery } = segment
    const amount = amountText(segment)
    const at = (pace: string) => (pace ? ` @ ${localizePaces(pace)}` : '')
    // Repeats without a pace of their own take the session's. A single stretch doesn't, so a
    // warm-up or cool-down isn't copied with the pace of the main work.
    if (repeatsOf(segment) > 1) {
      const repeats = `${segment.repeat} × ${amount}${at(pace || orderedPaceRecord(session.pace))}`
      return [repeats, recoveryStepText(recovery, session.activityType)]
    }
    const name = kind === 'recovery' ? '恢复' : paceZoneName(zone) || '训练'
    return [`${name} ${amount}${at(pace ?? '')}`.trim()]
  }
}

/**
 * A block without `meta` gives an empty line, which `sessionCopyText` filters out. Its exercises
 * are still listed.
 */
const auxiliaryLines = (session: AiPlanSession) =>
  sessionAuxBlocks(session).flatMap(({ title, meta, exercises }) => [
    meta ? `${title}：${meta}` : '',
    ...(exercises ?? []).map(({ name, dose, load, rest }) =>
      [name, dose, load, rest && `组间 ${rest}`].filter(Boolean).join(' · '),
    ),
  ])

export function sessionCopyText(session: AiPlanSession, date: DateKey, title: string): string {
  const head = [[dayText(date), slotText(session.slot)].filter(Boolean).join(' '), title].join(' · ')
  // The auxiliary blocks are left out for a run, whose text ends with its segments.
  const isRun = isPlanRunSession(session)
  return [
    head,
    ...(session.segments ?? []).flatMap(lineOf(session)),
    ...(isRun ? [] : auxiliaryLines(session)),
  ]
    .filter(Boolean)
    .join('\n')
}

// ---- Questions to the coach ----

const NOT_YET = '**还没跑**，不要当成训练记录来复盘'

/**
 * `isAhead` adds the note that the session hasn't been run yet, so that the coach doesn't look
 * back on it as if it were a training record.
 */
export const sessionQuestion = (
  session: AiPlanSession,
  date: DateKey,
  title: string,
  isAhead = false,
): string =>
  `请分析我 ${date} 这节课「${title}」：结合我最近的训练和恢复，这节课该${isPlanRunSession(session) ? '怎么跑' : '怎么练'}、要注意什么。${isAhead ? `这节课${NOT_YET}。` : ''}`

/** For a session that is still ahead: how to do it, how fast, and why on that day */
export const sessionInPlanQuestion = ({ slot }: AiPlanSession, date: DateKey, title: string): string =>
  [
    `帮我讲一下课表上 ${[date, trimmedText(slot)].filter(Boolean).join(' ')} 这一节「${title || '这一节课'}」：`,
    '1. 怎么练：热身、主课、组间恢复和放松各怎么做。',
    '2. 主课按我现在的水平该用什么配速，给一个区间，并说明依据。',
    `3. 为什么排在 ${date}，和前后几天的课怎么衔接。`,
    '',
    `这一节${NOT_YET}；课表里已有的参数不用重复。`,
  ].join('\n')

/** 周三 5/6 · 下午 · 5 × 1000 米 */
export const sessionLabel = ({ slot }: AiPlanSession, date: DateKey, title: string): string =>
  [dayText(date), slotText(slot), title].filter(Boolean).join(' · ')

export function sessionContextRef(
  { planId, date }: Pick<PlanSessionRef, 'planId' | 'date'>,
  { slot }: Pick<AiPlanSession, 'slot'>,
): CoachContextRef {
  // Spreading an empty string adds no key, so `planSlot` is absent rather than empty when the
  // session has no slot.
  const planSlot = trimmedText(slot)
  return { kind: 'PLAN_SESSION', generatedPlanId: planId, planDate: date, ...(planSlot && { planSlot }) }
}
