import { randomUUID } from 'node:crypto'
import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { Glance } from '../figures/glance.ts'
import { canCorrectLaps, canRepairHeart, proposeHeartRate, proposeLaps } from './correction-cards.ts'
import { canChangePlan, changePlan, draftSingle, hasUnwanted, proposeRemoval } from './day-cards.ts'
import { isPresent } from '../figures/body.ts'
import {
  aimWithoutRace,
  canTakeBack,
  changesRace,
  dropRace,
  dropsRace,
  entersRace,
  hopesForLater,
  hopesForRace,
  saveGoal,
  takeBack,
} from './goal-cards.ts'
import {
  answerTeammate,
  canAnswerTeammate,
  canReportTeammate,
  draftInjury,
  draftInjuryChange,
  hasInjuryNews,
  reportTeammate,
} from './injury-cards.ts'
import { placeNamed } from './reading/body.ts'
import { factTold, nickTold, noteTold } from '../figures/question.ts'
import { proposeNote, rememberFact, suggestFact } from './memory.ts'
import { movesShown } from './moves.ts'
import { canGrowPlan, draftSessions, growPlan, hasSessions, startPlan } from './plan-cards.ts'
import { proposeActivity, proposeStrength, tellsAmount, tellsExercises } from './record-cards.ts'
import { questionForms, type Answer, type QuestionForm } from './scripts.ts'
import { canWriteForTeam, draftForTeam, looksAfterTeam, startTeamWeek } from './team-cards.ts'
import { canSend, canSendOne, proposeWorkout, proposeWorkouts } from './watch-cards.ts'

const nickAsFact = ({ question }: Glance): string | null => {
  const nick = nickTold(question)
  return nick && `叫${nick}`
}

/**
 * What the coach hands over with an answer. A room that lets him draft something adds its tool here; until then he
 * takes an answer that does without.
 */
interface Card {
  /** Without it he always can. */
  isPossible?: (drafting: Drafting) => boolean
  /** The tool's answer, which the client shows as a card; several for several calls */
  draft: (drafting: Drafting) => object | object[]
}

interface Drafting {
  glance: Glance
  /** Of a question card */
  form?: string
  /** Which sessions he drafts, where neither the runner wrote nor a question card asked for any */
  week?: 'comeback'
  /** What was said before that holds for everybody, if anything was */
  principle: string | null
  /** What the runner answered to a question card */
  told: readonly FormAnswerEntry[]
  /** What he says with it */
  say: readonly string[]
}

/** Whatever the runner answers, there has to be something to say to it. */
const canMeetAnswers = ({ purpose, then }: QuestionForm) =>
  purpose === 'READ_TRAINING' || then?.some(({ when, card }) => !when && (!card || isKnown(card))) === true

/** It concerns what stands in the records now; for an earlier question that is another matter. */
const now = (
  draft: (glance: Glance, say: readonly string[]) => object,
  isPossible: (glance: Glance) => boolean = () => true,
): Card => ({
  isPossible: ({ glance }) => isPresent(glance) && isPossible(glance),
  draft: ({ glance, say }) => draft(glance, say),
})

const cards: Record<string, Card | undefined> = {
  askAthlete: {
    isPossible: ({ form }) => canMeetAnswers(questionForms[form!]!),
    draft({ form }) {
      const { then: _, ...card } = questionForms[form!]!
      return { status: 'asked', cardId: `card-${randomUUID()}`, ...card }
    },
  },
  draftPlanFromProvidedSessions: {
    isPossible: ({ glance, told, week }) => hasSessions(glance, told, week),
    draft: ({ glance, told, week }) => draftSessions(glance, told, week),
  },
  generateTrainingPlan: {
    draft: ({ glance, told }) => startPlan(glance, told),
  },
  generateTeamTrainingPlan: now(startTeamWeek, looksAfterTeam),
  draftTeamPlanFromProvidedSessions: now(draftForTeam, canWriteForTeam),
  generateRacePlan: now(growPlan, canGrowPlan),
  changeMyPlan: now(changePlan, canChangePlan),
  draftSingleSession: now(draftSingle),
  proposeScheduleRemoval: now(proposeRemoval, hasUnwanted),
  proposeManualActivity: now(proposeActivity, tellsAmount),
  proposeStrengthConditioningActivity: now(proposeStrength, tellsExercises),
  proposeHeartRateCorrection: now(proposeHeartRate, canRepairHeart),
  proposeLapCorrection: now(proposeLaps, canCorrectLaps),
  recordMyInjury: now(draftInjury, ({ question }) => placeNamed(question) !== null),
  updateMyInjury: now(draftInjuryChange, hasInjuryNews),
  recordTeamMemberInjury: now(reportTeammate, canReportTeammate),
  respondToTeamMemberInjury: now(answerTeammate, canAnswerTeammate),
  proposeCorosWorkout: now(proposeWorkout, canSendOne),
  proposeCorosWorkouts: now(proposeWorkouts, canSend),
  saveTrainingGoal: now(
    saveGoal,
    (glance) =>
      canTakeBack(glance) ||
      entersRace(glance) ||
      changesRace(glance) ||
      hopesForRace(glance) ||
      hopesForLater(glance),
  ),
  removeTrainingGoal: now(
    (glance) => (dropsRace(glance) ? dropRace(glance) : takeBack(glance)!),
    (glance) => canTakeBack(glance) || dropsRace(glance),
  ),
  suggestMemory: now((glance) => suggestFact(glance, factTold(glance.question)!)),
  lookupStrengthMove: { draft: ({ glance }) => movesShown(glance) },
  rememberFact: {
    draft: ({ glance }) =>
      rememberFact(glance, aimWithoutRace(glance) ?? nickAsFact(glance) ?? factTold(glance.question)!),
  },
  suggestCoachNote: {
    isPossible: ({ glance, principle }) => (noteTold(glance.question) ?? principle) !== null,
    draft: ({ glance, principle }) => proposeNote(glance, (noteTold(glance.question) ?? principle)!),
  },
}

type CardName = NonNullable<Answer['card']>

const toolOf = (card: CardName) => (typeof card === 'string' ? card : card.tool)
export const isKnown = (card: CardName) => cards[toolOf(card)] !== undefined

/** Null where he can't; what he can is done only when the result is asked for. */
export function draftCard(card: CardName, given: Omit<Drafting, 'form' | 'week'>) {
  const tool = toolOf(card)
  const { questions: form, week } = typeof card === 'string' ? {} : card
  const drafting = { ...given, form, week }
  const known = cards[tool]
  if (!known || known.isPossible?.(drafting) === false) return null
  return { tool, form, draft: () => known.draft(drafting) }
}
