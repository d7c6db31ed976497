import type { Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'
import { CHANGES } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import { sessionWanted } from './plan-changes.ts'
import { doesOf, type Does, type Wish } from './reading/change.ts'
import { scriptWithId, type Script } from './scripts.ts'
import { wishesIn } from './several-wishes.ts'
import { hourNamed } from './wanted-session.ts'
import { daysMeant, leavesChoice, sessionsMeant } from './which-session.ts'
import { plannedMove, swappedDays, weeklyMove, whichSessionSituations } from './other-day.ts'

/** What a question wants of the plan, as a record that what is said next can change */

/** It changes sessions of the plan. */
export const changesPlan = ({ does }: Pick<Script, 'does'>): boolean =>
  does === 'several' || CHANGES.includes(does)

const SIZES: readonly Does[] = ['less', 'more', 'replace']
const isLengthOfDay = (glance: Glance) =>
  daysMeant(glance).length === 1 && whichSessionSituations.namesLength(glance)

function asWish(glance: Glance): Wish {
  const asked = doesOf(glance) ?? 'open'
  const move = asked === 'move' || asked === 'time' ? plannedMove(glance) : null
  const does = asked === 'time' && move?.isAsWanted ? 'move' : asked
  const dues = sessionsMeant(glance)
  const wish = { does, of: dues.map(({ session }) => session.plan.id), how: [glance.question] }
  // 明天想跑 10 公里, where nothing stands, is one more.
  const isOneMore = SIZES.includes(does) && !dues.length && isLengthOfDay(glance)
  if (does === 'add' || isOneMore) return { ...wish, does: 'add', of: [], to: sessionWanted(glance).date }
  // 下周去玩三天 leaves open which, and names the week.
  if (does === 'free' && !dues.length)
    return { ...wish, to: periodsIn(glance.question, glance.today, 'future')[0]?.from }
  if (does === 'free' || does === 'only') return { ...wish, isLeft: leavesChoice(glance) }
  if (does === 'swap') return { ...wish, ...exchange(glance) }
  if (does === 'time')
    return { ...wish, hour: hourNamed(glance.question, dues[0]?.session.plan.details?.slot) ?? undefined }
  return does === 'move' && move && !weeklyMove(glance)
    ? { ...wish, to: move.to, isTaken: move.isTaken, hour: move.hour ?? undefined }
    : wish
}

/** The sessions of the one day, and the other day */
function exchange(glance: Glance): Partial<Wish> {
  const days = swappedDays(glance) ?? []
  const [one] = days.flatMap((day) => {
    const of = sessionsMeant(glance).flatMap((due) => (due.day === day ? due.session.plan.id : []))
    return of.length ? { of, to: days.find((other) => other !== day) } : []
  })
  return one ?? {}
}

function wishesOf(glance: Glance): readonly Wish[] {
  const parts = wishesIn(glance)
  return glance.wishes ?? (parts.length ? parts : [glance]).map(asWish)
}

/** After these what was wanted still is. */
const KEEPING = ['keep', 'fallback', 'not-caught']
/** What is wanted once this script answers; another matter leaves it for one more word: 再少点. */
export function wishesAfter(
  { topic, wishes }: Pick<Conversation, 'topic' | 'wishes'>,
  { id, does, tells }: Script,
  glance: Glance,
): readonly Wish[] {
  if (changesPlan({ does })) return wishesOf(glance)
  const isStill = KEEPING.includes(does ?? id) || tells?.startsWith('planned')
  const isFresh = topic !== null && changesPlan(scriptWithId(topic))
  return isStill || isFresh ? wishes : []
}
