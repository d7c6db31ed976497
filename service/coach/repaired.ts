import type { Glance } from '../figures/glance.ts'
import { TELLS_FIGURES } from './after-figures.ts'
import { questionsIn, scriptsMeant } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import { asking, othersLike, type Read } from './going-on.ts'
import { ofTimeBefore } from './reading/other-time.ts'
import { isExpected } from './reading/following.ts'
import { plain } from './reading/plain.ts'
import { bare, notAnswered, repairIn, sameOf, withPut, type Repair } from './reading/repair.ts'
import { scriptWithId } from './scripts.ts'
import { readInTalk } from './talk-so-far.ts'

/** What may be meant by somebody who puts right how he was understood */

/** 不对，是 30 分 belongs to what was just written down or drafted. */
const KEEPS_RECORD = new Set(['log-activity', 'log-strength', 'remember'])

const lastSaid = ({ messages }: Conversation, text: string): string =>
  plain(
    messages.filter(({ role, content }) => role === 'USER' && plain(content ?? '') !== text).at(-1)
      ?.content ?? '',
  )

export function repairOf(conversation: Conversation, text: string): Repair | null {
  const { asked, topic } = conversation
  const repair = asked && topic ? (notAnswered(text, lastSaid(conversation, text)) ?? repairIn(text)) : null
  // 不是一个点 是一长条 tells what he expects to hear next.
  if (!repair || isExpected(text, scriptWithId(topic!))) return null
  if (repair.isAsked) return repair
  return scriptWithId(topic!).does || KEEPS_RECORD.has(topic!) ? null : repair
}

const SURE = 0.5

/** The likeliest first: whoever was misunderstood is never told the same again, but the next of these. */
export function readingsOf(
  conversation: Conversation,
  repair: Repair,
  glance: Glance,
): (() => Read | null)[] {
  const { asked, topic } = conversation
  const before = asked!
  const inTalk = (question: string) => readInTalk(conversation, { ...glance, question })
  const whole = (question: string | null) => (question ? asking(question) : null)
  const surely = (question: string | null) =>
    question && (scriptsMeant(question)[0]?.likelihood ?? 0) > SURE ? asking(question) : null
  const saidLast = lastSaid(conversation, glance.question)
  if (repair.isAskedAgain) return [() => inTalk(repair.put), () => asking(repair.put)]
  if (repair.isRepeated)
    return [
      () => surely(saidLast),
      () => (before === saidLast ? null : surely(`${before} ${saidLast}`)),
      ...othersLike(saidLast, scriptWithId(topic!)).map((one) => () => one),
    ]
  const isOfLast = saidLast !== before && repair.denied.some((one) => saidLast.includes(one))
  const last = isOfLast ? withPut(saidLast, repair, glance.today) : null
  // What is asked next of a figure is read best where it stands.
  const isOfFigure = TELLS_FIGURES.has(topic!) || scriptWithId(topic!).tells?.startsWith('planned') === true
  // 我问的是力量课, after 今天那堂还跑吗, asks that of strength.
  const isOfNext =
    repair.isAsked &&
    saidLast !== before &&
    questionsIn(saidLast).length > 0 &&
    !questionsIn(repair.put).length
  return [
    () => (last ? inTalk(last) : null),
    () =>
      isOfNext && !TELLS_FIGURES.has(topic!) ? inTalk(`那${bare(repair.put).replace(/课$/, '')}呢`) : null,
    () => whole(withPut(before, repair, glance.today)),
    () => surely(ofTimeBefore(repair.put, before)),
    () => (isOfFigure ? null : surely(sameOf(before, repair))),
    () => (isOfFigure ? null : surely(bare(repair.put) + before)),
    () => inTalk(repair.put),
    () => whole(sameOf(before, repair)),
    () => asking(repair.put),
  ]
}
