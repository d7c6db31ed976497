import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import type { PlannedSession } from '../../../src/training/days/sessions.ts'
import { datesFrom } from '../../../src/training/load/training-weeks.ts'
import { trainingKindOf } from '../../../src/training/workout/sport.ts'
import type { ParsedQuestion, RunKind, Sport, WishAction } from '../../figures/parsed-question.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { isLong } from '../../figures/adjusting.ts'
import { isHard, ownPlannedAhead, plannedAhead, unfinishedOn, type DatedSession } from '../../figures/plan.ts'
import { kindIn, sportIn } from '../parsing/named.ts'
import { textBeforeReplacement } from '../parsing/wish.ts'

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
function namedIn({ text, name, kind, sport, km, wish }: ParsedQuestion) {
  const { does, amount, session } = wish ?? {}
  const isWanted = km === amount?.value || km === session?.km
  // 长距离换成间歇 names both, the new session last.
  const replaced = does === 'replace' ? textBeforeReplacement(text) : ''
  return {
    name,
    kind: kindIn(replaced) ?? (kind === session?.kind ? null : kind),
    sport: sportIn(replaced) ?? (sport === session?.sport ? null : sport),
    km: isWanted ? null : km,
  }
}

/** Null if the question names none, neither by its name or length nor by its kind */
function namedAmong(dues: readonly DatedSession[], parsed: ParsedQuestion): readonly DatedSession[] | null {
  const { name, kind, sport, km } = namedIn(parsed)
  const called = dues.filter(
    ({ session }) => session.name === name || (km && Math.abs(session.km - km) < 0.5),
  )
  if (called.length) return called
  const isFitting = ({ session }: DatedSession) =>
    (!kind || isOfKind(session, kind)) && (!sport || isOfSport(session, sport))
  return (kind ?? sport) ? dues.filter(isFitting) : null
}

/** If no day is named, only the next one that fits, unless all are meant */
function chosenFrom(dues: readonly DatedSession[], glance: Glance): readonly DatedSession[] {
  const { isAll, ahead: periods, wish } = glance.parsed
  const days = requestedDays(glance)
  const among = periods.length ? dues.filter(({ day }) => days.includes(day)) : dues
  const found = namedAmong(among, glance.parsed) ?? (periods.length ? among : [])
  return periods.length || isAll || wish?.isWeekly ? found : found.slice(0, 1)
}

/**
 * 推迟一天, 少跑两组: if nothing is named, the next session is meant, for 组 the next one with repeats, and for 换成慢跑 the next
 * that isn't easy.
 */
const OF_ONE: readonly WishAction[] = ['move', 'less', 'more', 'replace']

function nextOne({ parsed }: Glance, dues: readonly DatedSession[]): DatedSession[] {
  const { ahead: periods, isAll, wish } = parsed
  const { name, kind, sport } = namedIn(parsed)
  if (!wish || !OF_ONE.includes(wish.does) || periods.length || (name ?? kind ?? sport ?? isAll)) return []
  const hasSets = wish.amount?.unit === 'reps'
  const becomesEasy = wish.session?.kind === 'easy'
  const isMeant = ({ session }: DatedSession) =>
    (!hasSets || isRepeats(session)) && (!becomesEasy || isHard(session) || isLong(session))
  return dues.filter(isMeant).slice(0, 1)
}

/** Leaves out team sessions and races. */
const changeableAhead = (glance: Glance) => ownPlannedAhead(glance).filter(({ session }) => !session.isRace)

/** The sessions that a question wants to change */
export const requestedSessions = memoize((glance): readonly DatedSession[] => {
  const own = changeableAhead(glance)
  const chosen = chosenFrom(own, glance)
  return chosen.length ? chosen : nextOne(glance, own)
})

/** The session that a question is about. It may also be a team's session or a race. */
export const sessionAskedAbout = memoize((glance): DatedSession | undefined => {
  const [found] = chosenFrom(plannedAhead(glance), glance)
  return found ?? (glance.parsed.ahead.length ? undefined : plannedAhead(glance)[0])
})

/** The day of the session that the question names, if that is on another day of the same week; otherwise `day` */
export function dayOfNamedSession(glance: Glance, day: DateKey): DateKey {
  const { name, kind, sport } = namedIn(glance.parsed)
  // A length alone may be the new one.
  if (!(name ?? kind ?? sport)) return day
  const ofWeek = changeableAhead(glance).filter((due) => mondayOf(due.day) === mondayOf(day))
  const days = (namedAmong(ofWeek, glance.parsed) ?? []).map((due) => due.day)
  return days.includes(day) ? day : (days[0] ?? day)
}
