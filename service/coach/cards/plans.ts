import { setTimeout as pause } from 'node:timers/promises'
import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { clamp } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { mayRun } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { daysNamed } from '../../figures/question.ts'
import { nextRace } from '../../figures/races.ts'
import { isAtWork, startJob } from '../../jobs.ts'
import { AIMS } from '../../plan-maker/aims.ts'
import type { PlanRequest } from '../../plan-maker/records.ts'
import { notify } from '../../notices.ts'
import { requestFault } from '../../plans/asked.ts'
import { draftPlan } from '../../plans/draft.ts'
import { comebackWeek, firstWeek, returnWeek } from '../../plans/first-weeks.ts'
import { PLAN_JOB, startPlanSkeleton } from '../../plans/making.ts'
import { isTooNear, leastWeeks, nextWeeks } from '../../plans/next-weeks.ts'
import { pastedSessions } from '../../plans/pasted-sessions.ts'
import { asLeft, usualOf } from '../changes/wanted-session.ts'
import { manner } from '../manner.ts'
import { plain } from '../parsing/plain.ts'
import type { Week } from '../texts/scripts.ts'

/** Plans: a week at once, weeks after some work */

type Told = readonly FormAnswerEntry[]

/** Whoever hurts while running walks in between, however far they could run. */
const carefully = (told: Told): Told =>
  told.some(({ optionIds }) => optionIds?.includes('running'))
    ? told.map((answer) => (answer.questionId === 'now' ? { ...answer, optionIds: ['short'] } : answer))
    : told

/** From the answers to a question card, or from lines that the runner wrote; none to run for who mustn't */
function sessionsFor(glance: Glance, told: Told, week?: Week) {
  const { parsed, today } = glance
  const isHurt = told.some(({ questionId }) => questionId === 'pain' || questionId === 'can')
  if (isHurt) return returnWeek(told, today, mayRun(glance))
  if (!mayRun(glance)) return []
  if (week === 'comeback') return comebackWeek(today)
  return told.length
    ? firstWeek(carefully(told), today)
    : pastedSessions(parsed.text, today, usualOf(glance).threshold)
}
export const hasSessions = (...given: Parameters<typeof sessionsFor>) => sessionsFor(...given).length > 0

export function draftSessions(glance: Glance, told: Told, week?: Week) {
  const { world, userId } = glance
  const sessions = sessionsFor(glance, told, week)
  const generatedPlanId = draftPlan(world, { userId, sessions, isWritten: !told.length && !week })
  const dayCount = new Set(sessions.map(({ date }) => date)).size
  return { status: 'draft', generatedPlanId, dayCount, sessionCount: sessions.length }
}

// ---- Weeks, which take their time ----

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
const STEP_MS = 1500

export function draftInJob({ world, userId }: Glance, draft: Parameters<typeof draftPlan>[1]) {
  const { id, status } = startJob(world, { type: 'plan_generate', ownerId: userId }, async (tell) => {
    for (const step of STEPS) {
      await pause(STEP_MS * manner(world).pace)
      tell(`plan.engine.${step}`, {})
    }
    const resultId = draftPlan(world, draft)
    tell('plan.generated_plan_saved', {})
    notify(world, userId, { type: 'PLAN_READY', title: '训练计划排好了', content: {} })
    return { resultType: 'GENERATED_PLAN', resultId }
  })
  return { status, jobType: 'plan_generate', jobId: id }
}

// ---- Towards what they lead ----

const RACES: Record<string, string> = { k5: '5 公里', k10: '10 公里', half: '半程马拉松', full: '全程马拉松' }

interface Race {
  raceProject: string
  raceDate: DateKey
  targetPaceSecPerKm?: number
}

function nextRaceAsked(glance: Glance): Race | null {
  const race = nextRace(glance)
  const raceProject =
    race && Object.keys(AIMS).find((name) => Math.abs((AIMS[name]!.km ?? 0) - race.km) < 0.1)
  if (!raceProject || race.days < 2) return null
  const pace = race.wanted > 0 && { targetPaceSecPerKm: Math.round(race.wanted / race.km) }
  return { raceProject, raceDate: race.date, ...pace }
}

const optionIn = (told: Told, id: string) =>
  told.find(({ questionId }) => questionId === id)?.optionIds?.[0] ?? ''

/** As a question card was answered; without a day it is as far off as it has to be. */
function raceTold({ today }: Glance, told: Told): Race | null {
  const raceProject = RACES[optionIn(told, 'distance')]
  if (!raceProject) return null
  const said = told.find(({ questionId }) => questionId === 'date')?.text ?? ''
  const [raceDate] = daysNamed(plain(said), today, 'future')
  return { raceProject, raceDate: raceDate ?? shiftDateKey(today, 7 * leastWeeks(raceProject)) }
}

/** Of what isn't asked for as a whole */
const FEW_WEEKS = 4
const daysAWeek = (glance: Glance) => clamp(usualOf(glance).runs, 3, 7)

function requestFor(glance: Glance, told: Told): PlanRequest {
  const race = told.length ? raceTold(glance, told) : nextRaceAsked(glance)
  const monday = shiftDateKey(mondayOf(glance.today), 7)
  const isSoon = race && race.raceDate <= shiftDateKey(monday, 7)
  return {
    startDate: isSoon ? shiftDateKey(glance.today, 1) : monday,
    weeklyTrainableDays: Number(optionIn(told, 'days').slice(1)) || daysAWeek(glance),
    ...(race ?? { goal: 'BASE', goalWeeks: FEW_WEEKS }),
  }
}

export const canStartPlan = (glance: Glance, told: Told): boolean =>
  mayRun(glance) && !isTooNear(glance.world, glance.userId, requestFor(glance, told))

export function startPlan(glance: Glance, told: Told, isOneWeek = false) {
  const { world, userId } = glance
  const weeks = isOneWeek ? 1 : told.length ? undefined : FEW_WEEKS
  const sessions = nextWeeks(world, userId, requestFor(glance, told), weeks).map((session) => ({
    ...session,
    details: asLeft(glance, session),
  }))
  return draftInJob(glance, { userId, sessions, isWritten: false })
}

// ---- The way to a race, week after week ----

const LONGEST_DAYS = 84

function racePlanRequest(glance: Glance) {
  const race = nextRaceAsked(glance)
  if (!race || daysBetween(glance.today, race.raceDate) > LONGEST_DAYS) return null
  return { startDate: glance.today, weeklyTrainableDays: daysAWeek(glance), ...race }
}

export function canGrowPlan(glance: Glance): boolean {
  const { world, userId, today } = glance
  const request = racePlanRequest(glance)
  return request !== null && !requestFault(request, today) && !isAtWork(world, PLAN_JOB, userId)
}

export function growPlan(glance: Glance) {
  const request = racePlanRequest(glance)!
  const { id, type, status } = startPlanSkeleton(glance.world, glance.userId, request)
  return { status, jobType: type, jobId: id, startDate: request.startDate, raceDate: request.raceDate }
}
