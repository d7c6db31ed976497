/*
 * Builds a Markdown digest: bullets for sign-up titles, the latest plan, up to three texts with
 * the most reactions and the last open question, then a line naming speakers. Names and titles
 * come from the caller's functions. If everything was deleted, the result is an empty string.
 */
import type { Message } from './messages.ts'

/** The coach's summary of the messages that somebody has missed */

const QUESTIONS = /[?？]$|吗$/
const MAX = 3

/**
 * Repeats go before the cut, so one talkative person can't use up the three places.
 */
const nameList = (names: readonly string[]) => [...new Set(names)].slice(0, MAX).join('、')

export function digestOf(
  messages: readonly Message[],
  nameOf: (userId: number) => string,
  titleOf: (signup: Message) => string | undefined,
): string {
  const said = messages.filter(({ deletedAt }) => !deletedAt)
  const withBody = said.filter(({ kind, body }) => kind === 'TEXT' && body)
  const liked = withBody
    .filter(({ reactions }) => reactions.size)
    .sort((one, other) => givers(other) - givers(one))
    .slice(0, MAX)
  const signups = said.flatMap((message) => titleOf(message) ?? [])
  const plans = said.filter(({ reference }) => reference?.kind === 'PLAN')
  // Takes the last match, so `messages` has to come oldest first.
  const open = withBody.filter(({ body }) => QUESTIONS.test(body!)).at(-1)
  return [
    ...signups.map((title) => `- **报名** ${title}`),
    ...plans.slice(-1).map(({ authorId, body }) => `- **${nameOf(authorId)}** 发了训练：${body ?? '见计划'}`),
    ...liked.map(({ authorId, body }) => `- **${nameOf(authorId)}** ${body}`),
    ...(open ? [`- **${nameOf(open.authorId)}** 在问：${open.body}`] : []),
    ...(said.length ? [`\n说话的有 ${nameList(said.map(({ authorId }) => nameOf(authorId)))} 等人。`] : []),
  ].join('\n')
}

/**
 * Reactions of sizes 2 and 1 give 3.
 */
const givers = ({ reactions }: Message) => [...reactions.values()].reduce((sum, { size }) => sum + size, 0)
