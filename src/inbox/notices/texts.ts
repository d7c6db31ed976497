/*
 * Turns a notice into the words of its row: name, text and the team beside it. `rowOf` asks
 * `textOf` for the full sentence, which a writer from `TEXTS` builds from the content, and then
 * takes the person's name off its start so that it isn't shown twice. This relies on the sentences
 * putting a space after a leading name. Current names come from `Names`, and names stored in the
 * notice are the fallback. `noticeTime` stands apart and formats when the notice came.
 */
import { withTimeZone } from '@/lib/account/clock'
import type { AppNotification } from '@/lib/api/notifications'
import { isDateKey, zonedDateParts, zonedTimeOfDay } from '@/lib/time'
import { positiveNumberOrNull, trimmedText } from '@/lib/checks'
import { parseTimestampMs } from '@/training/format'
import { isKnownType, type NoticeType } from './kinds'
import {
  contentOf,
  idIn,
  invitesToSession,
  subjectOf,
  type Names,
  type NoticeContent,
  type Subject,
} from './notice'

/**
 * The `Number` calls drop leading zeros: 2026-03-09 becomes 3月9日. A value that isn't a date key,
 * such as 2025-3-9, gives an empty string, and the sentence around it still reads.
 */
const monthAndDay = (date: unknown) =>
  isDateKey(date) ? `${Number(date.slice(5, 7))}月${Number(date.slice(8, 10))}日` : ''

/** 何苗不参加12月24日的间歇 */
export function declinedPlanText(
  content: NoticeContent,
  nameOf: (id: number, known: string) => string,
): string {
  // The name in the notice is only a fallback: with a user id, `nameOf` decides and gets this one
  // as its second argument.
  const knownName = trimmedText(content.userName) || '有队员'
  const userId = idIn(content, 'userId')
  const plan = trimmedText(content.planName)
  return `${userId ? nameOf(userId, knownName) : knownName}不参加${monthAndDay(content.date)}的${plan || '课'}`
}

/** 何苗临时调整了「间歇」，实际课表为「慢跑 5 公里」。 */
export function changedPlanText({ athleteName, originalPlanName, planName }: NoticeContent): string {
  const [who, before, now] = [athleteName, originalPlanName, planName].map(trimmedText)
  return `${who || '有队员'}临时调整了${before ? `「${before}」` : '一节任务'}${now ? `，实际课表为「${now}」` : ''}。`
}

const points = (content: NoticeContent) => {
  const gained = positiveNumberOrNull(content.expAwarded)
  return gained ? `，+${gained} 经验` : ''
}
/**
 * `kind` picks one of three sentences; a missing or unknown kind gets the one for a run that met
 * its goal.
 */
function growthText(content: NoticeContent): string {
  if (content.kind === 'GROWTH_LEVEL_UP') {
    const level = positiveNumberOrNull(content.toLevel)
    const accessory = trimmedText(content.unlockedAccessoryLabel)
    return `${level ? `成长升级至 Lv.${level}` : '成长等级提升'}${accessory ? `，解锁 Orv 教练配饰「${accessory}」` : ''}`
  }
  if (content.kind !== 'WEEK_RHYTHM') return `跑步达标${points(content)}`
  const days = positiveNumberOrNull(content.targetDays)
  const tier = trimmedText(content.tierTitle)
  // The brackets appear only with a target. With 4 active days, a target of 5 and no tier they
  // read （4/5 天）.
  const reached = days ? `（${Number(content.activeDays)}/${days} 天${tier ? ` · ${tier}` : ''}）` : ''
  return `本周节奏达标${reached}${points(content)}`
}

/** The text of a notice about a friend; null if it names no event */
export function socialNotificationBody(content: NoticeContent): string | null {
  // Null leaves the wording to the caller. An event that is named but has no entry below gets a
  // general text instead.
  if (typeof content.event !== 'string') return null
  const name = trimmedText(content.fromName) || '对方'
  const at = parseTimestampMs(trimmedText(content.inviteAt))
  // All these texts are built before one is picked, so each must cope with the missing fields of
  // other events. That is why the reminder checks `at` before formatting it.
  const texts: Record<string, string> = {
    DIRECT_MESSAGE: '点开就能看到并回复',
    FRIEND_REQUEST: `${name} 想加你为好友，点开去处理`,
    FRIEND_ACCEPTED: `${name} 通过了你的好友申请，可以开始聊了`,
    RUN_INVITE_RESPONSE:
      content.response === 'GOING' ? '对方答应一起跑，已标在训练日历上' : '对方这次去不了，可以再约个时间',
    RUN_INVITE_REMINDER: at
      ? `${withTimeZone(zonedTimeOfDay(at).slice(0, 5).replace(/^0/, ''))} 开跑`
      : '约跑即将开始',
  }
  return texts[content.event] ?? '点开查看'
}

/** Some notices have the name, others only the id. */
function namedIn(content: NoticeContent, nameField: string, idField: string, names: Names): string {
  // The order is the reverse of `textOf`'s for teams: here the name in the notice wins over the
  // current one.
  const id = idIn(content, idField)
  return trimmedText(content[nameField]) || (id && names.person(id)) || '未知用户'
}

/**
 * `team` is never empty, since `textOf` ends its fallbacks with 未知团队.
 */
type Text = (content: NoticeContent, known: { team: string; names: Names; notice: AppNotification }) => string
const textOr =
  (otherwise: string): Text =>
  ({ text }) =>
    trimmedText(text) || otherwise

/**
 * Plain text such as 明早停水 isn't a record, so `contentOf` gives an empty one and the string itself
 * is shown. A record without text falls back on the title.
 */
const ownText: Text = ({ text }, { notice }) =>
  trimmedText(text) || (typeof notice.content === 'string' ? notice.content : notice.title)

const TEXTS: Record<NoticeType, Text> = {
  TEAM_PLAN_JOINED: ({ date }, { team }) =>
    `你已加入团队「${team}」训练计划${date ? `（${monthAndDay(date) || String(date)}）` : ''}`,
  // The space after the name lets `rowOf` cut 白露 off the start and show it in bold.
  TEAM_JOIN_REQUEST: (content, { team, names }) =>
    `${namedIn(content, 'requesterName', 'requesterId', names)} 申请加入「${team}」`,
  TRAIN: (_, { team }) => `「${team}」邀请你加入训练套装`,
  TEAM_INVITATION: (content, { team, names, notice }) =>
    `「${team}」${invitesToSession(notice) ? '训练套装邀请' : '入队邀请'} · 群主 ${namedIn(content, 'invitorName', 'invitor', names)}`,
  TEAM_PLAN_DECLINED: (content, { names }) =>
    declinedPlanText(content, (id, known) => names.person(id) ?? known),
  /** Some of these notices have a text, others only the names for one. */
  TEAM_PLAN_CHANGED: (content) => trimmedText(content.text) || changedPlanText(content),
  TEAM_JOINED: ownText,
  TEAM_ROLE: ownText,
  TEAM_INJURY: textOr('伤病记录更新'),
  LIBRARY_THOUGHT: textOr('读书想法有新回复'),
  SEGMENT_WEEKLY: ({ summary }) => (summary ? `本周赛段：${trimmedText(summary)}` : '本周赛段有更新'),
  GROWTH_BREAKTHROUGH: growthText,
  // A missing or unreadable distance counts as 0 and shows as 0.0.
  TEAM_GROWTH_WEEKLY: ({ totalDistanceKm }) =>
    `上周全队共跑 ${(Number(totalDistanceKm) || 0).toFixed(1)} 公里`,
  TEAM_MENTION: textOr('讨论区有人 @了你'),
  TEAM_SIGNUP: textOr('报名活动即将开始'),
  TEAM_STATUS: textOr('队员状态更新'),
  TEAM_SEGMENT: textOr('队员状态更新'),
  TEAM_ACTIVITY_UPLOADED: ({ targetName, activityName }) =>
    `${trimmedText(targetName) || '有成员'} 上传了训练${activityName ? `：${trimmedText(activityName)}` : ''}`,
  SOCIAL: (content) => socialNotificationBody(content) ?? '点开查看',
  PLAN_READY: () => '新的训练计划排好了，点开看看',
}

function textOf(notice: AppNotification, names: Names): string {
  const content = contentOf(notice)
  const teamId = idIn(content, 'teamId')
  const team = (teamId && names.team(teamId)) || trimmedText(content.teamName) || '未知团队'
  const write = isKnownType(notice.type) ? TEXTS[notice.type] : ownText
  return write(content, { team, names, notice })
}

/**
 * The space is part of the match, so a name that merely begins a longer word isn't cut. An empty
 * word leaves the text as it is.
 */
const withoutStart = (text: string, word: string) =>
  word && text.startsWith(`${word} `) ? text.slice(word.length + 1) : text

/** The team's name beside a person's, unless the text already mentions it */
function teamBeside(notice: AppNotification, names: Names, subject: Subject | null, text: string): string {
  const content = contentOf(notice)
  const teamId = idIn(content, 'teamId')
  const team = (teamId && names.team(teamId)) || trimmedText(content.teamName)
  // With no team name the result is empty too, because every text includes the empty string.
  return subject?.kind === 'person' && !text.includes(team) ? team : ''
}

/** The name stands either in bold before the text, or in it, but not in both. */
export function rowOf(notice: AppNotification, names: Names) {
  // `textOf` may contain the stored name while the subject has the current one, so both are tried
  // below. 高明 身体状态：一般 loses 高明, the name found without `names`, and the row is headed 老高.
  const [subject, text] = [subjectOf(notice, names), textOf(notice, names)]
  const team = teamBeside(notice, names, subject, text)
  if (!subject) return { subject, name: '', text, team }
  // The text has the name that the person had when it was written.
  const rest = withoutStart(withoutStart(text, subjectOf(notice)?.name ?? ''), subject.name)
  // Nothing was cut, yet the text mentions the subject, as in 「江湾跑团」训练套装邀请. A name in bold would
  // repeat it.
  const isNamed = rest === text && text.includes(subject.name)
  return { subject, name: isNamed ? '' : subject.name, text: rest, team }
}

/** 20:52 today, 12/22 21:14 this year, 2025/12/22 21:14 before */
export function noticeTime(createdAt: string | null | undefined, now: number): string {
  const moment = parseTimestampMs(createdAt)
  if (!moment) return ''
  const [then, today] = [zonedDateParts(moment), zonedDateParts(now)]
  const time = zonedTimeOfDay(moment).slice(0, 5)
  const pad = (value: number) => String(value).padStart(2, '0')
  const day = `${pad(then.month)}/${pad(then.day)}`
  // The year comes first: the comparison below looks only at month and day, and would take the
  // same date a year ago for today.
  if (then.year !== today.year) return `${then.year}/${day} ${time}`
  return then.month === today.month && then.day === today.day ? time : `${day} ${time}`
}
