/** "@Orv教练" in a conversation asks the coach in front of everybody. */
export const COACH_MENTION = '@Orv教练'

/** A space, a punctuation mark or the end must follow: @教练们 means other people. */
const MENTION = /(^|\s)@(?:(?:orv|ai)(?:\s*教练)?|教练)(?=$|[\s，。,.!！?？:：;；、])/gi

/** The question without the mention, perhaps empty; null if the coach isn't asked */
export function coachMentionQuestion(text: string): string | null {
  if (text.search(MENTION) < 0) return null
  return text
    .replace(MENTION, '$1')
    .trimStart()
    .replace(/^[，,:：]+/, '')
    .replace(/\s{2,}/g, ' ')
    .trim()
}

const ALIASES = ['orv教练', 'orv', 'ai', '教练', 'jiaolian', 'jl']
/** Whether the text typed after the at sign may mean the coach */
export function mayMeanCoach(typed: string): boolean {
  const query = typed.toLowerCase()
  return ALIASES.some((alias) => alias.startsWith(query) || (query !== '' && query.startsWith(alias)))
}
