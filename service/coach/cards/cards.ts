import { randomUUID } from 'node:crypto'
import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { isGlanceOfToday } from '../../figures/body.ts'
import { mayRun } from '../../figures/limits.ts'
import type { Glance } from '../../figures/glance.ts'
import { factToRemember, noteIn } from '../../figures/question.ts'
import { questionForms, type Answer, type DraftedWeek } from '../texts/scripts.ts'
import { canCorrectHeartRate, canCorrectLaps, proposeHeartRate, proposeLaps } from './corrections.ts'
import {
  canDraftSession,
  canProposePlanChanges,
  canProposeRemoval,
  draftSession,
  proposePlanChanges,
  proposeRemoval,
} from './days.ts'
import { canRemoveGoal, canSaveGoal, removeGoal, saveGoal } from './goals.ts'
import {
  canDraftInjuryResponse,
  canDraftMateInjury,
  draftInjury,
  draftInjuryChange,
  draftInjuryResponse,
  draftMateInjury,
  reportsInjury,
  reportsInjuryChange,
} from './injuries.ts'
import { proposeNote, rememberFact, suggestFact } from './memory.ts'
import { strengthMoveDemos } from './moves.ts'
import {
  canDraftSessions,
  canStartPlan,
  canStartRacePlan,
  draftSessions,
  startPlan,
  startRacePlan,
} from './plans.ts'
import { proposeActivity, proposeStrength, reportsActivity, reportsStrength } from './records.ts'
import { canDraftForTeam, draftForTeam, managesAnyTeam, startTeamWeek } from './teams.ts'
import { canSendOneWorkout, canSendWorkouts, proposeWorkout, proposeWorkouts } from './watch.ts'

/**
 * The cards that the coach sends with an answer, by the tool that makes them. For a new kind of card, add its tool to
 * `tools`.
 */

interface Drafting {
  glance: Glance
  /** What the runner answered to a question card */
  formAnswers: readonly FormAnswerEntry[]
  /** General advice on a recent topic of the conversation, if any */
  principle: string | null
}

interface Card {
  /** The name of the form, if it is a question card */
  form?: string
  /** Which single week to draft, if the script says so */
  week?: DraftedWeek
}

interface Tool {
  /** If false, the coach gives another answer, or the script's last one without its card. */
  isPossible: (drafting: Drafting & Card) => boolean
  /** The tool's result, which the client shows as a card; a list if the tool is called several times */
  draft: (drafting: Drafting & Card) => object | object[]
}

/** Makes a tool that uses the current records. It can't be used for a question from an earlier day. */
const now = (draft: (glance: Glance) => object, isPossible: (glance: Glance) => boolean): Tool => ({
  isPossible: ({ glance }) => isGlanceOfToday(glance) && isPossible(glance),
  draft: ({ glance }) => draft(glance),
})

const noteFor = ({ glance, principle }: Drafting) => noteIn(glance.parsed.text) ?? principle

const tools: Record<string, Tool | undefined> = {
  askAthlete: {
    isPossible: ({ form }) => form !== undefined,
    draft({ form }) {
      const { then: _, ...card } = questionForms[form!]!
      return { status: 'asked', cardId: `card-${randomUUID()}`, ...card }
    },
  },
  draftPlanFromProvidedSessions: {
    isPossible: ({ glance, formAnswers, week }) => canDraftSessions(glance, formAnswers, week),
    draft: ({ glance, formAnswers, week }) => draftSessions(glance, formAnswers, week),
  },
  generateTrainingPlan: {
    isPossible: ({ glance, formAnswers }) => canStartPlan(glance, formAnswers),
    draft: ({ glance, formAnswers, week }) => startPlan(glance, formAnswers, week === 'next'),
  },
  generateRacePlan: now(startRacePlan, (glance) => mayRun(glance) && canStartRacePlan(glance)),
  generateTeamTrainingPlan: now(startTeamWeek, managesAnyTeam),
  draftTeamPlanFromProvidedSessions: now(draftForTeam, canDraftForTeam),
  changeMyPlan: now(proposePlanChanges, canProposePlanChanges),
  draftSingleSession: now(draftSession, canDraftSession),
  proposeScheduleRemoval: now(proposeRemoval, canProposeRemoval),
  proposeManualActivity: now(proposeActivity, reportsActivity),
  proposeStrengthConditioningActivity: now(proposeStrength, reportsStrength),
  proposeHeartRateCorrection: now(proposeHeartRate, canCorrectHeartRate),
  proposeLapCorrection: now(proposeLaps, canCorrectLaps),
  recordMyInjury: now(draftInjury, reportsInjury),
  updateMyInjury: now(draftInjuryChange, reportsInjuryChange),
  recordTeamMemberInjury: now(draftMateInjury, canDraftMateInjury),
  respondToTeamMemberInjury: now(draftInjuryResponse, canDraftInjuryResponse),
  proposeCorosWorkout: now(proposeWorkout, (glance) => mayRun(glance) && canSendOneWorkout(glance)),
  proposeCorosWorkouts: now(proposeWorkouts, (glance) => mayRun(glance) && canSendWorkouts(glance)),
  saveTrainingGoal: now(saveGoal, canSaveGoal),
  removeTrainingGoal: now(removeGoal, canRemoveGoal),
  lookupStrengthMove: { isPossible: () => true, draft: ({ glance }) => strengthMoveDemos(glance) },
  rememberFact: {
    isPossible: ({ glance }) => factToRemember(glance.parsed.text) !== null,
    draft: ({ glance }) => rememberFact(glance, factToRemember(glance.parsed.text)!),
  },
  suggestMemory: now(
    (glance) => suggestFact(glance, factToRemember(glance.parsed.text)!),
    ({ parsed }) => factToRemember(parsed.text) !== null,
  ),
  suggestCoachNote: {
    isPossible: (drafting) => noteFor(drafting) !== null,
    draft: (drafting) => proposeNote(drafting.glance, noteFor(drafting)!),
  },
}

/** Null if the tool can't be used. Nothing is stored before `draft` is called. */
export function draftCard(card: NonNullable<Answer['card']>, given: Drafting) {
  const { tool, questions: form, week } = typeof card === 'string' ? { tool: card } : card
  const known = tools[tool]
  const drafting = { ...given, form, week }
  return known?.isPossible(drafting) ? { tool, form, draft: () => known.draft(drafting) } : null
}
