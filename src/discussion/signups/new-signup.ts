/*
 * Holds the form of a new sign-up from its first defaults to the fields that are sent.
 * `emptySignup` makes the draft, `problemOf` checks it, and `fieldsOf` converts it. The check has
 * to come first, because the conversion takes valid times for granted.
 */
import type { SignupFields } from '@/lib/api/team-discussion'
import { momentMillis, shiftDateKey, toDateKey } from '@/lib/time'
import { paceGroupsPayload, validatePaceGroups, type PaceGroupDraft } from './pace-groups'

/** A sign-up while somebody writes it. Its times are in the runner's own time zone, not the device's. */
export interface SignupDraft {
  title: string
  start: string
  place: string
  note: string
  deadline: string
  hasGroups: boolean
  groups: PaceGroupDraft[]
}

export const MAX_LENGTHS = { title: 40, place: 60, note: 120 }

/**
 * At 09:00 on 25 December 2026 in the runner's time zone, `start` is `2026-12-26T07:00`.
 */
export const emptySignup = (now = Date.now()): SignupDraft => ({
  title: '',
  start: `${shiftDateKey(toDateKey(now), 1)}T07:00`,
  place: '',
  note: '',
  deadline: '',
  hasGroups: false,
  groups: [],
})

/**
 * Exactly `most` is still allowed. Surrounding spaces don't count, but an emoji may count as two
 * or more.
 */
const tooLong = (text: string, most: number) => text.trim().length > most

/** The first problem; empty if the sign-up can be sent */
export function problemOf(draft: SignupDraft, now = Date.now()): string {
  const { title, place, note, start, deadline, hasGroups, groups } = draft
  if (!title.trim()) return '请填写标题'
  if (tooLong(title, MAX_LENGTHS.title)) return `标题最多 ${MAX_LENGTHS.title} 字`
  if (tooLong(place, MAX_LENGTHS.place)) return `地点最多 ${MAX_LENGTHS.place} 字`
  if (tooLong(note, MAX_LENGTHS.note)) return `描述最多 ${MAX_LENGTHS.note} 字`
  const [startsAt, endsAt] = [momentMillis(start), momentMillis(deadline)]
  if (Number.isNaN(startsAt)) return '请选择开始时间'
  if (startsAt <= now) return '开始时间须晚于当前'
  if (deadline && endsAt <= now) return '截止时间须晚于当前'
  // A deadline equal to the start is accepted. An empty one skips both checks.
  if (deadline && endsAt > startsAt) return '截止时间不能晚于开始时间'
  return hasGroups ? validatePaceGroups(groups) : ''
}

/**
 * `toISOString` throws if the typed time can't be read.
 */
const sentAs = (typed: string) => new Date(momentMillis(typed)).toISOString()

/**
 * Optional fields that are empty are left out, since spreading an empty string or `false` adds
 * nothing.
 */
export function fieldsOf(draft: SignupDraft): SignupFields {
  const [place, note] = [draft.place.trim(), draft.note.trim()]
  return {
    title: draft.title.trim(),
    startAt: sentAs(draft.start),
    ...(place && { placeName: place }),
    ...(note && { note }),
    ...(draft.deadline && { deadlineAt: sentAs(draft.deadline) }),
    ...(draft.hasGroups && { paceGroups: paceGroupsPayload(draft.groups) }),
  }
}
