import type { TrainTaskNode } from '../../../src/lib/api/records.ts'
import { membersToInvite } from '../../body/team-health.ts'
import type { Glance } from '../../figures/glance.ts'
import { clockNamed } from '../../figures/question.ts'
import { draftPlan, type DraftedSession } from '../../plans/draft.ts'
import { teamWeek } from '../../plans/team-week.ts'
import { pastedSessions } from '../../plans/pasted-sessions.ts'
import { managesTeam, teamsOf, type Team } from '../../teams/teams.ts'
import { dayForWantedSession, sessionFrom, wantedSessionOf } from '../changes/wanted-session.ts'
import { teamNamed } from '../computed/team.ts'
import { startDraftJob } from './plans.ts'

/** Drafts plans for a team, if the runner manages one. */

/** Undefined if the runner doesn't manage the team that is meant, or manages several and none is named */
function teamMeant(glance: Glance): Team | undefined {
  const { world, userId } = glance
  const named = teamNamed(glance)
  const own = teamsOf(world, userId).filter((team) => managesTeam(team, userId))
  return named === undefined && own.length === 1 ? own[0] : own.find((team) => team === named)
}
export const managesAnyTeam = (glance: Glance) => teamMeant(glance) !== undefined

export function startTeamWeek(glance: Glance) {
  const { world, userId, today } = glance
  const team = teamMeant(glance)!
  const { everybody, running, fit } = membersToInvite(world, team, userId)
  const sessions = teamWeek(today, everybody, fit, running)
  return startDraftJob(glance, { userId, teamId: team.id, sessions, isWritten: false })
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

/** 给队里周四加一堂间歇: members who mustn't run aren't invited, and nobody injured is invited to anything fast. */
function sessionWished(glance: Glance): DraftedSession {
  const details = sessionFrom(glance, wantedSessionOf(glance))
  const { everybody, running, fit } = membersToInvite(glance.world, teamMeant(glance)!, glance.userId)
  const isFast = /×|坡|节奏/.test(details.name ?? '')
  const userIds = isFast ? fit : running
  const reason = isFast ? '有伤还没好的先不上强度' : '有伤不能跑的先不排'
  return {
    date: dayForWantedSession(glance),
    details: {
      ...details,
      trainTask: details.trainTask && byFeel(details.trainTask),
      paceRange: undefined,
      scheduledTime: clockNamed(glance.parsed.text),
    },
    ...(userIds.length < everybody.length && { participants: { userIds, reason } }),
  }
}

/** The sessions that were typed, else the one that was asked for */
function sessionsFor(glance: Glance): DraftedSession[] {
  const { parsed, today } = glance
  // Two drafts that weren't sent may be in one message. What follows the second isn't for this team.
  const [, list = parsed.typed] = parsed.typed.split('帮我把下面这些课')
  const written = pastedSessions(list, today)
  return written.length || parsed.wish?.does !== 'add' ? written : [sessionWished(glance)]
}

export const canDraftForTeam = (glance: Glance) => managesAnyTeam(glance) && sessionsFor(glance).length > 0

export function draftForTeam(glance: Glance) {
  const { world, userId } = glance
  const sessions = sessionsFor(glance)
  const teamId = teamMeant(glance)!.id
  const generatedPlanId = draftPlan(world, { userId, teamId, sessions, isWritten: true })
  return { status: 'draft', generatedPlanId, sessionCount: sessions.length }
}
