import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import type { PlannedSession } from '../../../src/training/days/sessions.ts'
import { datesFrom } from '../../../src/training/load/training-weeks.ts'
import { trainingKindOf } from '../../../src/training/workout/sport.ts'
import type { ParsedQuestion, RunKind, Sport, WishAction } from '../../figures/parsed-question.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { isLong } from '../../figures/adjusting.ts'
import { isHard, ownPlannedAhead, plannedAhead, unfinishedOn, type DatedSession } from '../../figures/plan.ts'

/** Which of the planned days and sessions a question means */

// ---- Days ----

/**
 * The days that a question means, from today on. If it names the only days for running, the other days of that week are
 * meant.
 */
export const requestedDays = memoize(({ parsed, today }): DateKey[] => {
  const days = parsed.ahead.flatMap(({ from, to }) => datesFrom(from, daysBetween(from, to) + 1))
  const meant = parsed.wish?.others
    ? datesFrom(mondayOf(days[0] ?? today)).filter((day) => days.length && !days.includes(day))
    : [...new Set(days)]
  return meant.filter((day) => day >= today)
})

/**
 * For an additional session: the first of the next seven days that has no run, and no hard session on the day before or
 * after. If the question names days, only these count.
 */
export function freeDayForSession(glance: Glance): DateKey | undefined {
  const named = requestedDays(glance)
  const isQuiet = (day: DateKey) =>
    !unfinishedOn(glance, day).some(({ isRun }) => isRun) &&
    [-1, 1].every((distance) => !unfinishedOn(glance, shiftDateKey(day, distance)).some(isHard))
  return (named.length ? named : datesFrom(shiftDateKey(glance.today, 1))).find(
    (day) => day > glance.today && isQuiet(day),
  )
}

// ---- Sessions ----

const isRepeats = ({ name }: PlannedSession) => /^\d+ ×|间歇|重复跑/.test(name)

const IS_OF_KIND: Record<RunKind, (session: PlannedSession) => boolean> = {
  race: ({ isRace }) => isRace,
  trail: ({ name }) => /越野|山/.test(name),
  reps: isRepeats,
  long: isLong,
  easy: (session) => session.isRun && !session.isRace && !isHard(session) && !isLong(session),
  tempo: ({ name }) => /节奏|阈值|乳酸/.test(name),
  hills: ({ name }) => name.includes('坡'),
  hard: isHard,
}

export const isOfKind = (session: PlannedSession, kind: RunKind) => IS_OF_KIND[kind](session)

function isOfSport({ isRun, plan: { details } }: PlannedSession, sport: Sport): boolean {
  if (sport === 'RUN') return isRun
  return sport === 'STRENGTH'
    ? trainingKindOf(details?.activityType, details?.conditioningKind) === 'auxiliary'
    : details?.activityType === sport
}

/** The words that say which session is meant, without those that say what becomes of it */
function namedIn({ name, kind, sport, km, wish }: ParsedQuestion) {
  const { amount, session } = wish ?? {}
  const isWanted = km === amount?.value || km === session?.km
  return {
    name,
    kind: kind === session?.kind ? null : kind,
    sport: sport === session?.sport ? null : sport,
    km: isWanted ? null : km,
  }
}

/** If no day is named, only the next one that fits, unless all are meant */
function chosenFrom(dues: readonly DatedSession[], glance: Glance): DatedSession[] {
  const { isAll, ahead: periods, wish } = glance.parsed
  const { name, kind, sport, km } = namedIn(glance.parsed)
  const days = requestedDays(glance)
  const among = periods.length ? dues.filter(({ day }) => days.includes(day)) : dues
  const called = among.filter(
    ({ session }) => session.name === name || (km && Math.abs(session.km - km) < 0.5),
  )
  const fitting = among.filter(
    ({ session }) => (!kind || isOfKind(session, kind)) && (!sport || isOfSport(session, sport)),
  )
  const found = called.length ? called : (kind ?? sport ?? periods[0]) ? fitting : []
  return periods.length || isAll || wish?.isWeekly ? found : found.slice(0, 1)
}

/** 推迟一天, 少跑两组: if nothing is named, the next session is meant, or for 组 the next one with repeats. */
const OF_ONE: readonly WishAction[] = ['move', 'less', 'more', 'replace']

function nextOne({ parsed }: Glance, dues: readonly DatedSession[]): DatedSession[] {
  const { ahead: periods, isAll, wish } = parsed
  const { name, kind, sport } = namedIn(parsed)
  if (!wish || !OF_ONE.includes(wish.does) || periods.length || (name ?? kind ?? sport ?? isAll)) return []
  const hasSets = wish.amount?.unit === 'reps'
  return dues.filter(({ session }) => !hasSets || isRepeats(session)).slice(0, 1)
}

/** The sessions that a question wants to change, leaving out team sessions and races */
export const requestedSessions = memoize((glance): DatedSession[] => {
  const own = ownPlannedAhead(glance).filter(({ session }) => !session.isRace)
  const chosen = chosenFrom(own, glance)
  return chosen.length ? chosen : nextOne(glance, own)
})

/** The session that a question is about. It may also be a team's session or a race. */
export const sessionAskedAbout = memoize((glance): DatedSession | undefined => {
  const [found] = chosenFrom(plannedAhead(glance), glance)
  return found ?? (glance.parsed.ahead.length ? undefined : plannedAhead(glance)[0])
})
