import { randomUUID } from 'node:crypto'
import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { isPresent, mayRun } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { factTold, noteTold } from '../../figures/question.ts'
import { questionForms, type Answer, type Week } from '../texts/scripts.ts'
import { canCorrectLaps, canRepairHeart, proposeHeartRate, proposeLaps } from './corrections.ts'
import {
  canChangePlan,
  canDraftSingle,
  changePlan,
  draftSingle,
  hasUnwanted,
  proposeRemoval,
} from './days.ts'
import { canRemoveGoal, canSaveGoal, removeGoal, saveGoal } from './goals.ts'
import {
  answerMate,
  canAnswerMate,
  canReportMate,
  draftInjury,
  draftInjuryChange,
  hasInjuryNews,
  reportMate,
  tellsInjury,
} from './injuries.ts'
import { proposeNote, rememberFact, suggestFact } from './memory.ts'
import { movesShown } from './moves.ts'
import { canGrowPlan, canStartPlan, draftSessions, growPlan, hasSessions, startPlan } from './plans.ts'
import { proposeActivity, proposeStrength, tellsAmount, tellsExercises } from './records.ts'
import { canWriteForTeam, draftForTeam, looksAfterTeam, startTeamWeek } from './teams.ts'
import { canSend, canSendOne, proposeWorkout, proposeWorkouts } from './watch.ts'

/**
 * What the coach sends with an answer besides words, by the tool that makes it. For a new kind of draft, add its tool
 * to `tools`.
 */

interface Drafting {
  glance: Glance
  /** What the runner answered to a question card */
  formAnswers: readonly FormAnswerEntry[]
  /** The last general advice that the coach gave, if any */
  principle: string | null
}

interface Card {
  /** The name of the form, if it is a question card */
  form?: string
  /** The week to draft if the runner neither typed sessions nor answered a question card */
  week?: Week
}

interface Tool {
  /** If it isn't, another answer without this card is chosen. */
  isPossible: (drafting: Drafting & Card) => boolean
  /** The tool's answer, which the client shows as a card; several for several calls */
  draft: (drafting: Drafting & Card) => object | object[]
}

/** Tools that use the records as they are now, and so are no help with an earlier question. */
const now = (draft: (glance: Glance) => object, isPossible: (glance: Glance) => boolean): Tool => ({
  isPossible: ({ glance }) => isPresent(glance) && isPossible(glance),
  draft: ({ glance }) => draft(glance),
})

const noteFor = ({ glance, principle }: Drafting) => noteTold(glance.parsed.text) ?? principle

const tools: Record<string, Tool | undefined> = {
  askAthlete: {
    isPossible: ({ form }) => form !== undefined,
    draft({ form }) {
      const { then: _, ...card } = questionForms[form!]!
      return { status: 'asked', cardId: `card-${randomUUID()}`, ...card }
    },
  },
  draftPlanFromProvidedSessions: {
    isPossible: ({ glance, formAnswers, week }) => hasSessions(glance, formAnswers, week),
    draft: ({ glance, formAnswers, week }) => draftSessions(glance, formAnswers, week),
  },
  generateTrainingPlan: {
    isPossible: ({ glance, formAnswers }) => canStartPlan(glance, formAnswers),
    draft: ({ glance, formAnswers, week }) => startPlan(glance, formAnswers, week === 'next'),
  },
  generateRacePlan: now(growPlan, (glance) => mayRun(glance) && canGrowPlan(glance)),
  generateTeamTrainingPlan: now(startTeamWeek, looksAfterTeam),
  draftTeamPlanFromProvidedSessions: now(draftForTeam, canWriteForTeam),
  changeMyPlan: now(changePlan, canChangePlan),
  draftSingleSession: now(draftSingle, canDraftSingle),
  proposeScheduleRemoval: now(proposeRemoval, hasUnwanted),
  proposeManualActivity: now(proposeActivity, tellsAmount),
  proposeStrengthConditioningActivity: now(proposeStrength, tellsExercises),
  proposeHeartRateCorrection: now(proposeHeartRate, canRepairHeart),
  proposeLapCorrection: now(proposeLaps, canCorrectLaps),
  recordMyInjury: now(draftInjury, tellsInjury),
  updateMyInjury: now(draftInjuryChange, hasInjuryNews),
  recordTeamMemberInjury: now(reportMate, canReportMate),
  respondToTeamMemberInjury: now(answerMate, canAnswerMate),
  proposeCorosWorkout: now(proposeWorkout, (glance) => mayRun(glance) && canSendOne(glance)),
  proposeCorosWorkouts: now(proposeWorkouts, (glance) => mayRun(glance) && canSend(glance)),
  saveTrainingGoal: now(saveGoal, canSaveGoal),
  removeTrainingGoal: now(removeGoal, canRemoveGoal),
  lookupStrengthMove: { isPossible: () => true, draft: ({ glance }) => movesShown(glance) },
  rememberFact: {
    isPossible: ({ glance }) => factTold(glance.parsed.text) !== null,
    draft: ({ glance }) => rememberFact(glance, factTold(glance.parsed.text)!),
  },
  suggestMemory: now(
    (glance) => suggestFact(glance, factTold(glance.parsed.text)!),
    ({ parsed }) => factTold(parsed.text) !== null,
  ),
  suggestCoachNote: {
    isPossible: (drafting) => noteFor(drafting) !== null,
    draft: (drafting) => proposeNote(drafting.glance, noteFor(drafting)!),
  },
}

/** Null if the tool can't be used. Nothing is drafted or stored before `draft` is called. */
export function draftCard(card: NonNullable<Answer['card']>, given: Drafting) {
  const { tool, questions: form, week } = typeof card === 'string' ? { tool: card } : card
  const known = tools[tool]
  const drafting = { ...given, form, week }
  return known?.isPossible(drafting) ? { tool, form, draft: () => known.draft(drafting) } : null
}
