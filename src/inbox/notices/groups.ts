/*
 * Folds a list of notices into display rows, merging those that share a type, team and day. A
 * first pass sorts the notices into buckets by key. A second pass walks the same list again and
 * keeps a notice, replaces it with its group or drops it, which preserves the order.
 */
import type { AppNotification } from '@/lib/api/notifications'
import { toDateKey } from '@/lib/time'
import { kindOf } from './kinds'
import { contentOf, idIn, isAboutPain, subjectOf } from './notice'

/** At least three notices of the same kind, team and day, which share a row */
export interface NoticeGroup {
  id: string
  type: string
  teamId: number | null
  label: string
  /** How many teammates aren't well */
  concern: number
  members: readonly AppNotification[]
}

const MIN = 3

/**
 * A notice whose subject has no id counts as a person of its own, so two such notices add two to
 * the count.
 */
const personOf = (notice: AppNotification) => subjectOf(notice)?.id ?? `notice ${notice.id}`
const countPeople = (notices: readonly AppNotification[]) => new Set(notices.map(personOf)).size

/**
 * Falsy for a kind without `countLabel`, which keeps its notices out of the buckets.
 */
const groupKey = (notice: AppNotification) =>
  kindOf(notice).countLabel &&
  [notice.type, idIn(contentOf(notice), 'teamId') ?? '-', toDateKey(notice.createdAt)].join('|')

/** In the order given; a group stands where its first notice stood. */
export function groupNotices(notices: readonly AppNotification[]): (AppNotification | NoticeGroup)[] {
  const alike = new Map<string, AppNotification[]>()
  for (const notice of notices) {
    const key = groupKey(notice)
    if (key) alike.set(key, [...(alike.get(key) ?? []), notice])
  }
  return notices.flatMap((notice): (AppNotification | NoticeGroup)[] => {
    const key = groupKey(notice)
    const members = key ? alike.get(key)! : []
    if (!key || members.length < MIN) return [notice]
    // The first member has already produced the row for the whole bucket. The comparison is by
    // identity, so both passes need the same objects.
    if (members[0] !== notice) return []
    const { type } = notice
    const unwell = members.filter((member) => isAboutPain(type, String(contentOf(member).text ?? '')))
    return [
      {
        id: key,
        type,
        teamId: idIn(contentOf(notice), 'teamId'),
        label: `${countPeople(members)} ${kindOf(notice).countLabel}`,
        concern: countPeople(unwell),
        members,
      },
    ]
  })
}

export const isGroup = (row: AppNotification | NoticeGroup): row is NoticeGroup => 'members' in row
