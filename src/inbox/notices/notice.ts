import type { AppNotification } from '@/lib/api/notifications'
import { isRecord, isWholeNumber, parseJson, trimmedText } from '@/lib/checks'
import { kindOf } from './kinds'

/** What a notice is about, read from what the service wrote into it */

export type NoticeContent = Readonly<Record<string, unknown>>

/** Older notices have a text instead of a record. In some, this text is the record as JSON. */
export function contentOf({ content }: Pick<AppNotification, 'content'>): NoticeContent {
  const record = isRecord(content) ? content : parseJson(String(content))
  return isRecord(record) ? record : {}
}

export const idIn = (content: NoticeContent, field: string): number | null => {
  const id = Number(content[field])
  return isWholeNumber(id) ? id : null
}

/** The notice waits for an answer. Once it has one, it is marked as read. */
export const asksForAnswer = (notice: AppNotification): boolean =>
  !notice.isRead && Boolean(kindOf(notice).isQuestion)

/** Invites to a session of the team, not into the team. */
export const invitesToSession = (notice: AppNotification): boolean =>
  notice.type === 'TRAIN' ||
  (notice.type === 'TEAM_INVITATION' &&
    (notice.title === '训练套装邀请' || Boolean(contentOf(notice).trainSetName)))

export const CATEGORIES = {
  respond: '要你回应',
  jianghu: '江湖',
  friends: '好友',
  mine: '我的',
  system: '系统',
} as const
export type Category = keyof typeof CATEGORIES

export const categoryOf = (notice: AppNotification): Category =>
  asksForAnswer(notice) ? 'respond' : kindOf(notice).category

// ---- Whose picture and name a notice shows ----

export interface Subject {
  kind: 'team' | 'person'
  id: number | null
  name: string
}
/** What teams and people are called now */
export interface Names {
  team: (id: number) => string | undefined
  person: (id: number) => string | undefined
}
const NOBODY_KNOWN: Names = { team: () => undefined, person: () => undefined }

/** The fields in which notices name a person; the picture is that of the first one. */
export const PERSON_IDS = [
  'athleteId',
  'targetUserId',
  'targetId',
  'requesterId',
  'userId',
  'invitor',
  'actorId',
  'fromUserId',
]
const PERSON_NAMES = ['targetName', 'requesterName', 'fromName', 'userName', 'actorName', 'invitorName']

export function subjectOf(notice: AppNotification, names: Names = NOBODY_KNOWN): Subject | null {
  const content = contentOf(notice)
  const teamId = idIn(content, 'teamId')
  const teamName = (teamId && names.team(teamId)) || trimmedText(content.teamName)
  if (teamId && kindOf(notice).isFromTeam) return { kind: 'team', id: teamId, name: teamName || '跑团' }
  const id = PERSON_IDS.map((field) => idIn(content, field)).find(Boolean) ?? notice.senderId ?? null
  const name =
    PERSON_NAMES.map((field) => trimmedText(content[field])).find(Boolean) ||
    /^(\S{1,24}) /.exec(trimmedText(content.text))?.[1]
  if (id || name) return { kind: 'person', id, name: (id && names.person(id)) || name || '队友' }
  return teamName ? { kind: 'team', id: teamId, name: teamName } : null
}

// ---- Is somebody unwell? ----

const PAIN = '疼|伤|不舒服|没完成|很吃力'
/** 没有伤痛, 不疼了, 伤好了 are good news. */
const NO_PAIN = new RegExp(`(没有|没|无|不)受?(${PAIN})|(${PAIN})(好了|已恢复)`, 'g')
export const isAboutPain = (type: string, text: string): boolean =>
  type === 'TEAM_INJURY' || new RegExp(PAIN).test(text.replaceAll(NO_PAIN, ''))
