/*
 * Turns a team leader's question into a draft for the whole team. `sessionsFor` reads it either as
 * sessions written out after a colon or as a wish for one more, and the permission check, the
 * wording and the draft itself all go through it, so they agree on what is meant. Most functions
 * here take for granted that `teamLedBy` finds a team, so `looksAfterTeam` or `canWriteForTeam`
 * has to come first.
 */
import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { injuriesOf } from '../body/injuries.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { sessionTimeAndPlace } from '../../src/training/workout/time-place.ts'
import type { Glance } from '../figures/glance.ts'
import { clockIn } from '../figures/question.ts'
import { dayText, spaced } from '../figures/words.ts'
import { type DraftedSession, draftPlan } from '../plans/draft.ts'
import { teamWeek } from '../plans/team-week.ts'
import { writtenSessions } from '../plans/written.ts'
import { sightOf } from '../sight/sight.ts'
import { sessionsOfTeam } from '../teams/sessions.ts'
import type { Team } from '../teams/teams.ts'
import { draftInJob } from './plan-cards.ts'
import { teamLedBy } from './told/team.ts'
import { matesNamed } from './told/who.ts'
import { oneMore, thresholdOf } from './wanted-session.ts'

export const ONLY_FOR = /只(发?给|叫|让|要|喊)/

/** Plans for a team, which only those who look after it may have drafted */

export const looksAfterTeam = (glance: Glance) => teamLedBy(glance) !== undefined

/** Everybody, and those who aren't hurt, as far as they let the asking one know */
function membersOf({ world, userId }: Glance, { members }: Team) {
  const everybody = [...members.keys()]
  // One injury that hasn't recovered is enough. Injuries that the asking one may not see don't
  // count, so such a member stays among the fit.
  const isHurt = (memberId: number) =>
    sightOf(world, userId, memberId).injuries &&
    injuriesOf(world, memberId).some(({ status }) => status !== 'RECOVERED')
  return { everybody, fit: everybody.filter((memberId) => !isHurt(memberId)) }
}

/**
 * `fit` goes along with `everybody`, so that the week can tell the two groups apart. The asking
 * one must lead a team.
 */
export function startTeamWeek(glance: Glance) {
  const { userId, today } = glance
  const team = teamLedBy(glance)!
  const { everybody, fit } = membersOf(glance, team)
  return draftInJob(glance, {
    userId,
    teamId: team.id,
    sessions: teamWeek(today, everybody, fit),
    isWritten: false,
  })
}

/** No pace fits a whole team. */
const byFeel = (node: TrainTaskNode): TrainTaskNode => ({
  ...node,
  ...(node.intensityValue?.mode === 'ABSOLUTE' && {
    intensityType: 'NO_SET',
    intensityValue: { intensityType: 'NO_SET', any: 0 },
  }),
  ...(node.children && { children: node.children.map(byFeel) }),
})

/** 只给程远山加 */
const membersNamed = (glance: Glance) =>
  ONLY_FOR.test(glance.question)
    ? matesNamed(glance).filter(({ userId }) => teamLedBy(glance)!.members.has(userId))
    : []

/**
 * Tested against the session's name, where × marks repeats, as in 6 × 800 米.
 */
const IS_FAST = /×|间歇|坡|节奏/

/** 给队里周四加一堂间歇: one more, to which nobody who is hurt is asked where it is fast */
function sessionWished(glance: Glance): DraftedSession {
  const { date, details } = oneMore(glance, undefined, false)
  const { everybody, fit } = membersOf(glance, teamLedBy(glance)!)
  const only = membersNamed(glance)
  // With eight members of whom one is hurt, 6 × 800 米 goes to seven. If all are fit or the session
  // is slow, nobody is singled out and `participants` is left out.
  const isForSome = IS_FAST.test(details.name ?? '') && fit.length < everybody.length
  // The hour comes from the question alone: where it names none, `undefined` replaces one that the
  // details had.
  const forAll: TrainSetDetails = {
    ...details,
    trainTask: details.trainTask && byFeel(details.trainTask),
    paceRange: undefined,
    scheduledTime: clockIn(glance.question) ?? undefined,
  }
  // Those who are named come before the rule about injuries: they are taken even if they aren't
  // among the fit.
  const participants = only.length
    ? { userIds: only.map((mate) => mate.userId), reason: `只叫${only.map(({ name }) => name).join('、')}` }
    : { userIds: fit, reason: '有伤还没好的先不上强度' }
  return { date, details: forAll, ...((isForSome || only.length > 0) && { participants }) }
}

/** As they were written after a colon, else the one that is asked for */
const sessionsFor = (glance: Glance): DraftedSession[] =>
  /[：:]\s*\D/.test(glance.question)
    ? writtenSessions(glance.question, glance.today, thresholdOf(glance))
    : [sessionWished(glance)]

/**
 * The order matters: working out a wished session needs the team that the first check makes sure
 * of.
 */
export const canWriteForTeam = (glance: Glance) => looksAfterTeam(glance) && sessionsFor(glance).length > 0

/** 明天已经有「四桥长距离」了: whoever asks for one more than that says so, or at which hour. */
function sessionThere({ world, question, today, ...own }: Glance, date: DateKey): string | null {
  // A colon counts too, because sessions that are written out are meant as they stand. So does an
  // hour, which sets the new session apart from the one that is there.
  if (/再|另|还要|多加|[：:]/.test(question) || clockIn(question)) return null
  const team = teamLedBy({ world, question, today, ...own })!
  // The same date as start and end asks for a single day, and the first session found there speaks
  // for it.
  const there = sessionsOfTeam(world, team, date, date)[0]?.details
  if (!there?.name) return null
  const { time } = sessionTimeAndPlace(there)
  return spaced(`${dayText(date, today)}${time ?? ''}已经有「${there.name}」了`)
}

/** What is drafted, in words: 周六 09:00，长距离 15 公里 */
export function forTeamFigures(glance: Glance): Record<string, string | undefined> {
  // `membersNamed` may look into the team, so it isn't called for somebody who leads none.
  const only = looksAfterTeam(glance) ? membersNamed(glance) : []
  const [first, ...more] = canWriteForTeam(glance) ? sessionsFor(glance) : []
  if (!first) return {}
  const there = sessionThere(glance, first.date)
  // Either `there` or `what` is given, never both.
  if (there) return { there }
  const { name, scheduledTime } = first.details
  const when = [dayText(first.date, glance.today), scheduledTime].filter(Boolean).join(' ')
  const forWhom = only.length ? `，只叫${only.map((mate) => mate.name).join('、')}` : ''
  // Only the first session is described. With two more behind it, the sentence ends in 一共 3 堂.
  return { what: `${when}，${name}${forWhom}${more.length ? `，一共 ${more.length + 1} 堂` : ''}` }
}

/**
 * `canWriteForTeam` must hold for the same glance. The sessions are worked out afresh from it, not
 * handed over from the check.
 */
export function draftForTeam(glance: Glance) {
  const { world, userId } = glance
  const sessions = sessionsFor(glance)
  const teamId = teamLedBy(glance)!.id
  const generatedPlanId = draftPlan(world, { userId, teamId, sessions, isWritten: true })
  return { status: 'draft', generatedPlanId, sessionCount: sessions.length }
}
