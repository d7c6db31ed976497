/** "@Orv教练" in a conversation asks the coach in front of everybody. */
export const COACH_MENTION = '@Orv教练'

/** The rest of the text after it has to begin anew: @教练们 means others. */
const MENTION = /(^|\s)@(?:(?:orv|ai)(?:\s*教练)?|教练)(?=$|[\s，。,.!！?？:：;；、])/gi

/** The question without the mention, perhaps empty; null where the coach isn't asked */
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
/** What was typed after the at sign may mean him. */
export function mayMeanCoach(typed: string): boolean {
  const query = typed.toLowerCase()
  return ALIASES.some((alias) => alias.startsWith(query) || (query !== '' && query.startsWith(alias)))
}
