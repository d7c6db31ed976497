import type { SignupFields } from '@/lib/api/team-discussion'
import { paceGroupsPayload, validatePaceGroups, type PaceGroupDraft } from './pace-groups'

/** A sign-up while somebody writes it. Times are those of the device's clock, as its fields give them. */
export interface SignupDraft {
  title: string
  start: string
  place: string
  note: string
  deadline: string
  hasGroups: boolean
  groups: PaceGroupDraft[]
}

export const LONGEST = { title: 40, place: 60, note: 120 }
const MORNING = 7

const twoDigits = (value: number) => String(value).padStart(2, '0')
function localText(moment: Date): string {
  const day = [moment.getFullYear(), twoDigits(moment.getMonth() + 1), twoDigits(moment.getDate())].join('-')
  return `${day}T${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}`
}

export function emptySignup(now = new Date()): SignupDraft {
  const start = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, MORNING)
  return {
    title: '',
    start: localText(start),
    place: '',
    note: '',
    deadline: '',
    hasGroups: false,
    groups: [],
  }
}

const tooLong = (text: string, most: number) => text.trim().length > most

/** What is wrong with it first; empty where it can be sent */
export function problemOf(draft: SignupDraft, now = Date.now()): string {
  const { title, place, note, start, deadline, hasGroups, groups } = draft
  if (!title.trim()) return '请填写标题'
  if (tooLong(title, LONGEST.title)) return `标题最多 ${LONGEST.title} 字`
  if (tooLong(place, LONGEST.place)) return `地点最多 ${LONGEST.place} 字`
  if (tooLong(note, LONGEST.note)) return `描述最多 ${LONGEST.note} 字`
  const [startsAt, endsAt] = [Date.parse(start), Date.parse(deadline)]
  if (Number.isNaN(startsAt)) return '请选择开始时间'
  if (startsAt <= now) return '开始时间须晚于当前'
  if (deadline && endsAt <= now) return '截止时间须晚于当前'
  if (deadline && endsAt > startsAt) return '截止时间不能晚于开始时间'
  return hasGroups ? validatePaceGroups(groups) : ''
}

export function fieldsOf(draft: SignupDraft): SignupFields {
  const [place, note] = [draft.place.trim(), draft.note.trim()]
  return {
    title: draft.title.trim(),
    startAt: new Date(draft.start).toISOString(),
    ...(place && { placeName: place }),
    ...(note && { note }),
    ...(draft.deadline && { deadlineAt: new Date(draft.deadline).toISOString() }),
    ...(draft.hasGroups && { paceGroups: paceGroupsPayload(draft.groups) }),
  }
}
