/**
 * All kinds of notices. A new one needs a row here; the type checker then asks for its text (`texts.ts`) and for what it
 * opens (`../destinations.ts`). Kinds that show nobody's picture have a symbol in `../Face.vue`. If what a notice names
 * can be hidden later, the service's `readable-notices.ts` needs a row, too.
 */

interface NoticeKind {
  /**
   * The part of the inbox in which it stands: `jianghu` is for teams. While it waits for an answer, it stands in the
   * first one.
   */
  category: 'jianghu' | 'friends' | 'mine'
  /** What is read again when it arrives */
  news: 'training' | 'teams' | 'injuries' | null
  /** It waits for an answer, which marks it as read. */
  isQuestion?: true
  /** The inbox may open by itself for it. */
  isUrgent?: true
  /** It shows the team's picture and name, also if it names a person. */
  isFromTeam?: true
  /** At least three of them share a row: 5 位队友上传了新训练. */
  countLabel?: string
}

const KINDS = {
  TEAM_INVITATION: { category: 'jianghu', news: 'teams', isQuestion: true, isUrgent: true, isFromTeam: true },
  TEAM_JOIN_REQUEST: { category: 'jianghu', news: 'teams', isQuestion: true, isUrgent: true },
  /** An invitation to a team's session */
  TRAIN: { category: 'jianghu', news: 'training', isQuestion: true, isUrgent: true, isFromTeam: true },
  TEAM_PLAN_JOINED: { category: 'jianghu', news: 'training', isUrgent: true, isFromTeam: true },
  TEAM_PLAN_CHANGED: { category: 'jianghu', news: 'training', isUrgent: true, isFromTeam: true },
  TEAM_PLAN_DECLINED: { category: 'jianghu', news: 'training', isUrgent: true },
  TEAM_INJURY: { category: 'jianghu', news: 'injuries', isUrgent: true },
  TEAM_STATUS: { category: 'jianghu', news: 'teams', countLabel: '位队友更新了身体状态' },
  TEAM_ACTIVITY_UPLOADED: { category: 'jianghu', news: 'teams', countLabel: '位队友上传了新训练' },
  TEAM_SIGNUP: { category: 'jianghu', news: 'teams', isFromTeam: true },
  TEAM_MENTION: { category: 'jianghu', news: 'teams' },
  TEAM_SEGMENT: { category: 'jianghu', news: 'teams' },
  TEAM_JOINED: { category: 'jianghu', news: 'teams', isFromTeam: true },
  TEAM_ROLE: { category: 'jianghu', news: 'teams', isFromTeam: true },
  TEAM_GROWTH_WEEKLY: { category: 'jianghu', news: 'teams', isFromTeam: true },
  /** From or about a friend; `event` says what happened. */
  SOCIAL: { category: 'friends', news: null },
  PLAN_READY: { category: 'mine', news: 'training' },
  SEGMENT_WEEKLY: { category: 'mine', news: null },
  LIBRARY_THOUGHT: { category: 'mine', news: null },
  GROWTH_BREAKTHROUGH: { category: 'mine', news: null },
} as const satisfies Record<string, NoticeKind>

export type NoticeType = keyof typeof KINDS

export const isKnownType = (type: string): type is NoticeType => Object.hasOwn(KINDS, type)

/** A newer service may send other kinds, which show their own text. */
export function kindOf({ type }: { type: string }): NoticeKind {
  if (isKnownType(type)) return KINDS[type]
  return type.startsWith('TEAM_') ? { category: 'jianghu', news: 'teams' } : { category: 'mine', news: null }
}
