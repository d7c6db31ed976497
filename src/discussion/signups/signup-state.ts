/*
 * Turns a sign-up's data into the short texts on its card and its button. Dates come from the
 * service as strings, so `isMoment` guards the functions that read them: a missing or unreadable
 * date gives no text, or counts as not started. Nothing here keeps state.
 */
import { withTimeZone } from '@/lib/account/clock'
import type { TeamSignup } from '@/lib/api/team-discussion'
import { toDateKey, weekdayIndex, WEEKDAY_SHORT_LABELS, zonedTimeOfDay } from '@/lib/time'

/** The texts of a sign-up */

const isMoment = (value: string | null | undefined): value is string =>
  Boolean(value) && !Number.isNaN(Date.parse(value!))

export function startTextsOf({ startAt }: Pick<TeamSignup, 'startAt'>) {
  if (!isMoment(startAt)) return null
  // `Number` drops leading zeros: the day `2026-12-05` becomes `12 月` and 5.
  const day = toDateKey(startAt)
  return {
    month: `${Number(day.slice(5, 7))} 月`,
    day: Number(day.slice(8)),
    time: `周${WEEKDAY_SHORT_LABELS[weekdayIndex(day)]} ${withTimeZone(zonedTimeOfDay(startAt).slice(0, 5))}`,
  }
}

/** Removes date and time from the title if `startAt` is known: 12月26日 周六 07:00 轻松跑 becomes 轻松跑. */
export const titleWithoutDay = ({ title, startAt }: Pick<TeamSignup, 'title' | 'startAt'>) =>
  isMoment(startAt) ? title.replace(/^\d+月\d+日 周.( \d\d:\d\d| 上午| 下午)? (?=\S)/, '') : title

/**
 * A sign-up that starts at this very moment has started.
 */
export const hasStarted = ({ startAt }: TeamSignup, now = Date.now()) =>
  isMoment(startAt) && Date.parse(startAt) <= now

/** 12月26日 21:00 截止 */
export function deadlineText(deadline: string | null | undefined): string {
  if (!isMoment(deadline)) return ''
  const day = toDateKey(deadline)
  const date = `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`
  return `${date} ${withTimeZone(zonedTimeOfDay(deadline).slice(0, 5))} 截止`
}

/**
 * With 3 going and 2 declined this gives `已报 3 人 · 不去 2 人`. Nobody declining leaves out the second
 * half.
 */
export function countsText({ goingCount, declinedCount }: TeamSignup): string {
  const going = goingCount ? `已报 ${goingCount} 人` : '还没人报'
  return declinedCount ? `${going} · 不去 ${declinedCount} 人` : going
}

const groupNamed = ({ paceGroups }: TeamSignup, id: number | null | undefined) =>
  paceGroups?.find((group) => group.id === id)?.name

/**
 * Meant for a card already known to be closed: one that hasn't started is called `已截止` without
 * looking at `closed`. Cancellation outranks everything, even the runner's own answer.
 */
export function closedText(card: TeamSignup): string {
  const { mine, mineGroup, cancelled } = card
  if (cancelled) return '已取消'
  const state = hasStarted(card) ? '已开始' : '已截止'
  if (mine === 'DECLINED') return `${state} · 不去`
  return mine === 'GOING' ? `${state} · 已报${groupNamed(card, mineGroup) ?? ''}` : state
}

/**
 * The button with which the runner says that they come. `chosen` is the selected group; `isChosen` means that they have
 * already given this answer.
 */
export function goingButton(card: TeamSignup, chosen: number | null): { text: string; isChosen: boolean } {
  const { paceGroups, mine, mineGroup } = card
  const isGoing = mine === 'GOING'
  if (!paceGroups?.length) return { text: '我去', isChosen: isGoing }
  // No name is found if nothing is chosen or the chosen group no longer exists, and then the
  // button asks for a choice.
  const name = groupNamed(card, chosen)
  if (!name) return { text: '先选一组', isChosen: false }
  // A runner who is going with group 1 and selects group 2 is offered the switch. Back on group 1,
  // the button shows the answer as given.
  const isOther = isGoing && mineGroup !== chosen
  return { text: isOther ? `换到 ${name}` : `我去 · ${name}`, isChosen: isGoing && !isOther }
}
