import type { Complaint } from '../figures/glance.ts'
import type { Conversation } from './conversation.ts'
import { courseOf, isIll, isWell, placeNamed } from './reading/body.ts'
import { inFull } from './reading/follow-up.ts'
import { plain } from './reading/plain.ts'
import { knownByHeart } from './scripts.ts'

/** What of a conversation holds for the next question */

const lastOf = ({ messages }: Conversation, role: 'USER' | 'ASSISTANT') =>
  messages.filter((message) => message.role === role && message.content).at(-1)?.content ?? ''

/** With what it leaves to the question before it; the app's own buttons say all of it. */
export function questionInFull(conversation: Conversation, asked: string, today: string): string {
  if (knownByHeart(asked)) return asked
  return inFull(
    plain(asked),
    { question: conversation.asked, answer: lastOf(conversation, 'ASSISTANT') },
    today,
  )
}

const FRESH_MS = 2 * 86_400_000
const LATEST = 8

/** Until the runner says that it is over */
export function complaintIn({ messages }: Conversation, now: Date): Complaint | null {
  const said = messages
    .filter(
      ({ role, createdAt }) => role === 'USER' && now.getTime() - Date.parse(createdAt ?? '') < FRESH_MS,
    )
    .slice(-LATEST)
    .map(({ content }) => plain(content ?? ''))
  const complaint: Complaint = { isIll: false, site: null }
  for (const text of said) {
    const course = courseOf(text)
    if (isIll(text)) complaint.isIll = true
    else if (isWell(text)) complaint.isIll = false
    if (course === 'hurts' || course === 'returns') complaint.site = placeNamed(text) ?? complaint.site
    else if (course === 'better' || course === 'healed') complaint.site = null
  }
  return complaint.isIll || complaint.site ? complaint : null
}
