import type { AppNotification } from '@/lib/api/notifications'
import { isRecord, isWholeNumber, parseJson, trimmedText } from '@/lib/checks'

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

const ASKING = ['TEAM_INVITATION', 'TEAM_JOIN_REQUEST', 'TRAIN']
/** The notice waits for an answer. Once it has one, it is marked as read. */
export const asksForAnswer = ({ type, isRead }: AppNotification): boolean => !isRead && ASKING.includes(type)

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

export function categoryOf(notice: AppNotification): Category {
  if (asksForAnswer(notice)) return 'respond'
  if (notice.type === 'SOCIAL') return 'friends'
  return notice.type.startsWith('TEAM_') || notice.type === 'TRAIN' ? 'jianghu' : 'mine'
}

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

const BY_THE_TEAM = [
  'TEAM_INVITATION',
  'TEAM_PLAN_JOINED',
  'TEAM_PLAN_CHANGED',
  'TEAM_SIGNUP',
  'TEAM_GROWTH_WEEKLY',
  'TEAM_JOINED',
  'TEAM_ROLE',
  'TRAIN',
]
const PERSON_IDS = ['athleteId', 'targetUserId', 'targetId', 'requesterId', 'userId', 'invitor', 'actorId']
const PERSON_NAMES = ['targetName', 'requesterName', 'fromName', 'userName', 'actorName', 'invitorName']

export function subjectOf(notice: AppNotification, names: Names = NOBODY_KNOWN): Subject | null {
  const content = contentOf(notice)
  const teamId = idIn(content, 'teamId')
  const teamName = (teamId && names.team(teamId)) || trimmedText(content.teamName)
  if (teamId && BY_THE_TEAM.includes(notice.type))
    return { kind: 'team', id: teamId, name: teamName || '跑团' }
  const id =
    [...PERSON_IDS, 'fromUserId'].map((field) => idIn(content, field)).find(Boolean) ??
    notice.senderId ??
    null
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
