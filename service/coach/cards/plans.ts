/*
 * Makes plans from three sources: answers on a question card, sessions pasted into the message,
 * and the runner's next race. Short drafts are saved at once through draftPlan. Longer ones have
 * their sessions worked out first, and then a job reports its steps and saves the plan at the end.
 * Race plans hand only a request to startPlanSkeleton. The checks work out the same sessions or
 * request as the functions that draft or start, so each check should get the same arguments and
 * hold before its partner is called.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { clamp } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { datesFrom } from '../../../src/training/load/training-weeks.ts'
import { mayRun } from '../../figures/limits.ts'
import type { Glance } from '../../figures/glance.ts'
import { daysNamed } from '../../figures/question.ts'
import { nextRace } from '../../figures/races.ts'
import { numberIn } from '../../figures/words.ts'
import { hasActiveJob, startJob } from '../../jobs.ts'
import { AIMS } from '../../plan-maker/aims.ts'
import type { PlanRequest } from '../../plan-maker/records.ts'
import { notify } from '../../notices.ts'
import { requestFault } from '../../plans/request-faults.ts'
import { draftPlan } from '../../plans/draft.ts'
import { comebackWeek, firstWeek, weekAfterInjury } from '../../plans/first-weeks.ts'
import { PLAN_JOB, startPlanSkeleton } from '../../plans/making.ts'
import { draftFirstPlanWeeks, isTooLateForPlan, minWeeksForRace } from '../../plans/next-weeks.ts'
import { pastedSessions } from '../../plans/pasted-sessions.ts'
import { adjustedDetails, usualTrainingOf } from '../changes/wanted-session.ts'
import { coachBehaviour } from '../behaviour.ts'
import { figure } from '../computed/figures.ts'
import { normalizeQuestion } from '../parsing/plain.ts'
import type { DraftedWeek } from '../texts/scripts.ts'

/** Drafts plans: some at once, others in a job that takes a while. */

type FormAnswers = readonly FormAnswerEntry[]

/** Runners who have pain when running get walking breaks, however long they can run. */
const withWalkingBreaks = (answers: FormAnswers): FormAnswers =>
  answers.some(({ optionIds }) => optionIds?.includes('running'))
    ? answers.map((answer) => (answer.questionId === 'now' ? { ...answer, optionIds: ['short'] } : answer))
    : answers

/** Runners who mustn't run get no runs. */
function sessionsFor(glance: Glance, answers: FormAnswers, week?: DraftedWeek) {
  const { parsed, today } = glance
  // Answers about pain or about what is possible mark an injury. This case comes before the check
  // of mayRun, since weekAfterInjury is told whether running is allowed and can plan accordingly.
  const isHurt = answers.some(({ questionId }) => questionId === 'pain' || questionId === 'can')
  if (isHurt) return weekAfterInjury(answers, today, mayRun(glance))
  if (!mayRun(glance)) return []
  if (week === 'comeback') return comebackWeek(today)
  // Without answers, the sessions are read from what the runner typed. Text without any gives an
  // empty list, which makes canDraftSessions false.
  return answers.length ? firstWeek(withWalkingBreaks(answers), today) : pastedSessions(parsed.typed, today)
}
/**
 * Borrows the parameters of sessionsFor, so that the check can't drift away from what
 * draftSessions drafts.
 */
export const canDraftSessions = (...given: Parameters<typeof sessionsFor>) => sessionsFor(...given).length > 0

export function draftSessions(glance: Glance, answers: FormAnswers, week?: DraftedWeek) {
  const { world, userId, today } = glance
  const sessions = sessionsFor(glance, answers, week)
  // Neither answers nor a prepared week means that the runner wrote the sessions. Such a draft
  // gets no range of dates.
  const isWritten = !answers.length && !week
  const firstDay = week === 'comeback' ? today : shiftDateKey(today, 1)
  const dates = isWritten ? undefined : datesFrom(firstDay)
  const generatedPlanId = draftPlan(world, { userId, sessions, dates, isWritten })
  // Two sessions on one day count as one day here but as two in `sessionCount`.
  const dayCount = new Set(sessions.map(({ date }) => date)).size
  return { status: 'draft', generatedPlanId, dayCount, sessionCount: sessions.length }
}

// ---- Plans that take a while ----

const STEPS = [
  'input_loaded.completed',
  'training_query_built.completed',
  'requirements_started.started',
  'requirements_completed.completed',
  'candidate_design_started.started',
  'candidate_design_completed.completed',
  'final_plan_started.started',
  'final_plan_completed.completed',
  'plan_review_started.started',
  'plan_review_completed.completed',
  'validation_started.started',
  'validation_completed.completed',
]
/**
 * Is multiplied by the coach's pace. At a pace of 1, the twelve steps take 18 seconds.
 */
const STEP_MS = 1500

/**
 * The caller gets the id and status of the job, not the plan. The draft is complete before the job
 * starts, so later changes to the runner's data don't alter it.
 */
export function startDraftJob({ world, userId }: Glance, draft: Parameters<typeof draftPlan>[1]) {
  const { id, status } = startJob(world, { type: 'plan_generate', ownerId: userId }, async (tell) => {
    for (const step of STEPS) {
      await pause(STEP_MS * coachBehaviour(world).pace)
      tell(`plan.engine.${step}`, {})
    }
    // The plan is saved before the notice goes out, so that it exists when the runner is told that
    // it is ready.
    const resultId = draftPlan(world, draft)
    tell('plan.generated_plan_saved', {})
    notify(world, userId, { type: 'PLAN_READY', title: '训练计划排好了', content: {} })
    return { resultType: 'GENERATED_PLAN', resultId }
  })
  return { status, jobType: 'plan_generate', jobId: id }
}

// ---- The race at the end of a plan ----

const RACES: Record<string, string> = { k5: '5 公里', k10: '10 公里', half: '半程马拉松', full: '全程马拉松' }

interface Race {
  raceProject: string
  raceDate: DateKey
  targetPaceSecPerKm?: number
}

/**
 * Fits the next race to one of the distances in AIMS, with a tolerance of less than 0.1 km for
 * rounded lengths. Gives null if there is no race, if no distance fits, or if the race is less
 * than two days away.
 */
function nextRaceAsRequest(glance: Glance): Race | null {
  const race = nextRace(glance)
  const raceProject =
    race && Object.keys(AIMS).find((name) => Math.abs((AIMS[name]!.km ?? 0) - race.km) < 0.1)
  if (!raceProject || race.days < 2) return null
  // 10 km in 3000 seconds gives 300 seconds per km. Without a target time this is false, and
  // spreading false adds no pace.
  const pace = race.wanted > 0 && { targetPaceSecPerKm: Math.round(race.wanted / race.km) }
  return { raceProject, raceDate: race.date, ...pace }
}

/**
 * Looks at the first chosen option only. The empty string for a missing answer lets callers slice
 * it or use it as a key without a check.
 */
const optionIn = (answers: FormAnswers, id: string) =>
  answers.find(({ questionId }) => questionId === id)?.optionIds?.[0] ?? ''

/** The race from a question card. If no date is given, it is as far away as the plan needs. */
function raceFromCard({ today }: Glance, answers: FormAnswers): Race | null {
  const raceProject = RACES[optionIn(answers, 'distance')]
  if (!raceProject) return null
  const said = answers.find(({ questionId }) => questionId === 'date')?.text ?? ''
  const [raceDate] = daysNamed(normalizeQuestion(said), today, 'future')
  // If the shortest plan for the distance has 8 weeks, the race is set 56 days from today.
  return { raceProject, raceDate: raceDate ?? shiftDateKey(today, 7 * minWeeksForRace(raceProject)) }
}

/** How many weeks a plan without a race has, and the most that are drafted without a question card */
const FEW_WEEKS = 4
/** Two runs fewer than usual if the weeks begin with easy days after an illness or a danger */
const daysAWeek = (glance: Glance) =>
  clamp(usualTrainingOf(glance).runs - (figure(glance, 'eased.until') ? 2 : 0), 3, 7)

/** 3 for 一周只能跑三天, but null for 每周跑一次长距离 */
const daysNamedAWeek = ({ parsed }: Glance): number | null => {
  // The lookbehind keeps 上一周跑三次 from counting, as that tells of a past week. The lookahead demands
  // that the phrase ends after 天 or 次, so that a number of sessions of one kind isn't taken for
  // the days of the whole week.
  const [, count] =
    /(?<![上下这本])[一每]个?周(?:只|就|最多|能|可以|想|跑|练)*([一两二三四五六七\d])[天次](?=[\s，,。帮给你]|$)/.exec(
      parsed.text,
    ) ?? []
  return count ? numberIn(count) : null
}

/** 每天只有半小时: plans contain longer runs, so the coach only advises. */
export const hasLittleTime = ({ parsed }: Glance): boolean =>
  /(每|(?<!第)一)天[^，,。\s]{0,5}(半个?小时|(?<!\d)([12]?\d|30)分钟)/.test(parsed.text)

/**
 * The card, if there is one, decides the race alone. The next race in the calendar is used only
 * without answers, and without any race the plan builds a base.
 */
function requestFor(glance: Glance, answers: FormAnswers): PlanRequest {
  const race = answers.length ? raceFromCard(glance, answers) : nextRaceAsRequest(glance)
  const monday = shiftDateKey(mondayOf(glance.today), 7)
  // Next Monday is too late a start if the race comes within a week of it. On a Wednesday, Monday
  // is 5 days away, so a race up to 12 days away makes the plan start tomorrow.
  const isSoon = race && race.raceDate <= shiftDateKey(monday, 7)
  // The days per week come from the card, then from the question, then from the usual training.
  // The slice drops the first character of the option id, so `d4` would give 4. A missing option
  // becomes 0 and falls through to the next source.
  return {
    startDate: isSoon ? shiftDateKey(glance.today, 1) : monday,
    weeklyTrainableDays:
      Number(optionIn(answers, 'days').slice(1)) || daysNamedAWeek(glance) || daysAWeek(glance),
    ...(race ?? { goal: 'BASE', goalWeeks: FEW_WEEKS }),
  }
}

export const canStartPlan = (glance: Glance, answers: FormAnswers): boolean =>
  mayRun(glance) && !isTooLateForPlan(glance.world, glance.userId, requestFor(glance, answers))

export function startPlan(glance: Glance, answers: FormAnswers, isOneWeek = false) {
  const { world, userId } = glance
  // With a card, undefined leaves the number of weeks to draftFirstPlanWeeks.
  const weeks = isOneWeek ? 1 : answers.length ? undefined : FEW_WEEKS
  const drafted = draftFirstPlanWeeks(world, userId, requestFor(glance, answers), weeks)
  const sessions = drafted.sessions.map((session) => ({
    ...session,
    details: adjustedDetails(glance, session),
  }))
  return startDraftJob(glance, { userId, dates: drafted.dates, sessions, isWritten: false })
}

// ---- Race plans ----

const LONGEST_DAYS = 84

function racePlanRequest(glance: Glance) {
  const race = nextRaceAsRequest(glance)
  // A race exactly 84 days away still passes, one 85 days away doesn't.
  if (!race || daysBetween(glance.today, race.raceDate) > LONGEST_DAYS) return null
  return { startDate: glance.today, weeklyTrainableDays: daysAWeek(glance), ...race }
}

export function canStartRacePlan(glance: Glance): boolean {
  const { world, userId, today } = glance
  const request = racePlanRequest(glance)
  // The null check comes first because requestFault needs a request. A plan job that is still
  // active for this runner blocks a second one.
  return request !== null && !requestFault(request, today) && !hasActiveJob(world, PLAN_JOB, userId)
}

export function startRacePlan(glance: Glance) {
  const request = racePlanRequest(glance)!
  const { id, type, status } = startPlanSkeleton(glance.world, glance.userId, request)
  return { status, jobType: type, jobId: id, startDate: request.startDate, raceDate: request.raceDate }
}
