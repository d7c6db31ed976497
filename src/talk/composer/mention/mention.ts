import type { MentionMember, MentionTeam } from '@/lib/api/coach'

/** An at sign, and the part of a name that is being typed after it */
export interface ActiveMention {
  /** The position of the at sign in the text */
  start: number
  query: string
}

export type MentionCandidate = MentionMember & Pick<MentionTeam, 'teamId' | 'teamName'>

/** The coach has no account, so his id is 0. */
export const isCoach = ({ userId }: Pick<MentionMember, 'userId'>) => userId === 0
export const coachCandidate = (hint: string): MentionCandidate => ({
  userId: 0,
  displayName: 'Orv教练',
  remark: null,
  accountName: null,
  namePinyin: [],
  remarkPinyin: [],
  accountNamePinyin: [],
  self: false,
  teamId: 0,
  teamName: hint,
})

const LONGEST_QUERY = 20
const MAX_CANDIDATES = 8
/** An at sign after a character that e-mail addresses may contain, such as a Latin letter, mentions nobody. */
const MENTION = /(?:^|[^\w.%+-])[@＠]([^\s@＠]{0,20})$/

/** The mention that is being typed at the caret, if any */
export function findMention(text: string, caret: number): ActiveMention | null {
  // Two more for the at sign and the character before it
  const before = text.slice(Math.max(0, caret - LONGEST_QUERY - 2), caret)
  const query = MENTION.exec(before)?.[1]
  return query === undefined ? null : { start: caret - query.length - 1, query }
}

/**
 * For each character of a name, the runner can type the whole pinyin or only its first letter. The last pinyin in the
 * query may be incomplete.
 */
function matchesPinyin(query: string, signs: readonly (readonly string[])[] | null): boolean {
  if (!signs?.length) return false
  let reached = new Set([0])
  for (const spellings of signs) {
    const next = new Set<number>()
    for (const at of reached) {
      const rest = query.slice(at)
      for (const spelling of spellings) {
        if (spelling.startsWith(rest)) return true
        if (rest.startsWith(spelling)) next.add(at + spelling.length)
        if (rest[0] === spelling[0]) next.add(at + 1)
      }
    }
    reached = next
  }
  return reached.has(query.length)
}

/** 0 is the best fit; undefined if no name of the member fits */
function fitOf(member: MentionMember, query: string): number | undefined {
  const { displayName, remark, accountName, namePinyin, remarkPinyin, accountNamePinyin } = member
  const names = [displayName, remark, accountName].map((name) => name?.toLowerCase() ?? '')
  if (names.some((name) => name.startsWith(query))) return 0
  if ([namePinyin, remarkPinyin, accountNamePinyin].some((signs) => matchesPinyin(query, signs))) return 1
  return names.some((name) => name.includes(query)) ? 2 : undefined
}

export function rankMentions(teams: readonly MentionTeam[], typed: string): MentionCandidate[] {
  const query = typed.trim().toLowerCase()
  const ranked: MentionCandidate[][] = [[], [], []]
  const taken = new Set<number>()
  for (const { teamId, teamName, members } of teams) {
    for (const member of members) {
      if (member.self || !member.displayName || taken.has(member.userId)) continue
      const fit = fitOf(member, query)
      if (fit === undefined) continue
      taken.add(member.userId)
      ranked[fit]!.push({ ...member, teamId, teamName })
    }
  }
  return ranked.flat().slice(0, MAX_CANDIDATES)
}
