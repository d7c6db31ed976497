/*
 * Decides which entries the menu of a message has for one viewer, and in which order. actionsFor
 * puts a condition beside every candidate and keeps those whose condition holds. The conditions
 * come from the message's content, its permission flags and who is looking. Nothing is carried out
 * here: the key of an entry tells the caller what to do.
 */
import {
  AudioLines,
  ChartSpline,
  Copy,
  Flag,
  Forward,
  MessageCircle,
  Pencil,
  Pin,
  PinOff,
  Reply,
  Trash2,
  UserRoundX,
} from '@lucide/vue'
import type { Component } from 'vue'
import type { SharedActivitySummary } from '@/lib/api/talk'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { canForwardDiscussionMessage, wordsIn } from '@/talk/rules'

/** What can be done with a message, and by whom */

export type ActionKey =
  | 'transcribe'
  | 'reply'
  | 'copy'
  | 'stretch'
  | 'forward'
  | 'private'
  | 'pin'
  | 'edit'
  | 'delete'
  | 'report'
  | 'block'

interface Action {
  key: ActionKey
  label: string
  icon: Component
  isGrave?: boolean
}

/**
 * One attachment with a non-empty transcript is enough to count as written. A voice message
 * without attachments counts as unwritten.
 */
const isUnwrittenVoice = ({ kind, attachments }: DiscussionMessage) =>
  kind === 'VOICE' && !attachments?.some(({ transcript }) => transcript)

/** The run that a message links to, if it can still be seen, or the run of which the message shows a part */
export function runOf({ reference, segment }: DiscussionMessage): SharedActivitySummary | undefined {
  // Only an explicit false rules the link out; a reference that doesn't say whether it is
  // available is still used.
  if (reference?.kind !== 'ACTIVITY' || reference.available === false) return segment?.activity ?? undefined
  // Without a summary the run still has its id, and the other fields are undefined.
  const { title: name, ownerName, distanceKm, durationSeconds } = reference.summary ?? {}
  return { activityId: reference.id, name, ownerName, distanceKm, durationSeconds }
}

export function actionsFor(
  message: DiscussionMessage,
  { viewerId, leads }: { viewerId: number; leads: boolean },
): Action[] {
  const { author, pinnedAt, viewerCanEdit, viewerCanDelete, kind } = message
  const isOthers = author.userId !== viewerId
  // The order of this list is the order of the menu. A permission flag that is missing counts as
  // no.
  const actions: [isPossible: boolean | undefined, action: Action][] = [
    [isUnwrittenVoice(message), { key: 'transcribe', label: '转文字', icon: AudioLines }],
    [true, { key: 'reply', label: '回复', icon: Reply }],
    [Boolean(wordsIn(message)), { key: 'copy', label: '复制', icon: Copy }],
    [runOf(message) !== undefined, { key: 'stretch', label: '圈一段', icon: ChartSpline }],
    [canForwardDiscussionMessage(message), { key: 'forward', label: '转发', icon: Forward }],
    [isOthers, { key: 'private', label: '私聊', icon: MessageCircle }],
    [leads, { key: 'pin', label: pinnedAt ? '取消置顶' : '置顶', icon: pinnedAt ? PinOff : Pin }],
    [viewerCanEdit && kind !== 'SIGNUP', { key: 'edit', label: '编辑', icon: Pencil }],
    [viewerCanDelete, { key: 'delete', label: '删除', icon: Trash2, isGrave: true }],
    [isOthers, { key: 'report', label: '举报', icon: Flag }],
    [isOthers, { key: 'block', label: '屏蔽此人', icon: UserRoundX, isGrave: true }],
  ]
  return actions.flatMap(([isPossible, action]) => (isPossible ? [action] : []))
}
