import type { PlanProposal } from '@/lib/api/generated-plans'
import type { TrainSet } from '@/lib/api/records'
import { openView } from '@/lib/navigation'
import { definePanel } from '@/lib/panels'
import { todayKey, type DateKey } from '@/lib/time'
import type { ChosenExercise } from '@/training/strength/prescription'

/** Any room can request the dialog for a session or a race; the shell shows it. */

export interface EditRequest {
  what: 'session' | 'race'
  /** The session that is changed; null for a new one, and for races */
  plan: TrainSet | null
  /** Set if `plan` is only a proposal, which waits in the calendar for the runner's yes */
  proposalId?: number
  /** The team, for a team's session */
  teamId?: number
  /** The race that is changed */
  goalId?: string | number | null
  /** The day of a new session or race; today if undefined */
  date?: DateKey
  /** The half of the day, if the runner pressed one */
  slot?: 'AM' | 'PM'
  /** What a new strength session is made of */
  exercises?: readonly ChosenExercise[]
  onSaved?: () => unknown
}

export const editPanel = definePanel<EditRequest>('writing', () => import('./WritingDesk.vue'))

/** If only coming days are shown, a new session starts on the first of them; undefined means today. */
export const startDayFor = (firstShown: DateKey | null | undefined): DateKey | undefined =>
  firstShown && firstShown > todayKey() ? firstShown : undefined

export const addPlan = (date?: DateKey, slot?: EditRequest['slot']) =>
  editPanel.open({ what: 'session', plan: null, date, slot })
export const addTeamPlan = (teamId: number, date?: DateKey) =>
  editPanel.open({ what: 'session', plan: null, teamId, date })
export const planExercises = (chosen: Required<Pick<EditRequest, 'date' | 'exercises' | 'onSaved'>>) =>
  editPanel.open({ what: 'session', plan: null, ...chosen })
/**
 * Opens the coach, so that the runner can paste sessions from elsewhere into the conversation, for themselves or for a
 * team.
 */
export const transcribePlan = (teamId?: number, teamName?: string) =>
  openView('coach', {
    draft: `帮我把下面这些课原样录进${teamId ? '团队' : ''}课表${teamName ? `（${teamName}）` : ''}，不要改动内容：\n`,
    about: teamId ? { kind: 'TEAM', teamId } : undefined,
    hint: '把课贴在后面，或发张截图。',
  })
export const addRace = (date?: DateKey) => editPanel.open({ what: 'race', plan: null, date })
export const editRace = (goalId: string | number) => editPanel.open({ what: 'race', plan: null, goalId })
export const editProposal = ({ id, date, ordinal, details }: PlanProposal) =>
  editPanel.open({
    what: 'session',
    plan: { id, date: date.slice(0, 10), ordinal, details },
    proposalId: id,
  })
/** For a race, this opens the form of the race instead. */
export function editPlan(plan: TrainSet) {
  const goalId = plan.details?.raceGoalId
  if (goalId) editRace(goalId)
  else editPanel.open({ what: 'session', plan, teamId: plan.teamId ?? undefined })
}
