import { setTimeout as pause } from 'node:timers/promises'
import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { clamp } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { mayRun } from '../../figures/body.ts'
import { runsOfDays, type Glance } from '../../figures/glance.ts'
import { nextRace } from '../../figures/races.ts'
import { isAtWork, startJob } from '../../jobs.ts'
import { AIMS } from '../../maker/aims.ts'
import { notify } from '../../notices.ts'
import { requestFault } from '../../plans/asked.ts'
import { draftPlan } from '../../plans/draft.ts'
import { comebackWeek, firstWeek, returnWeek } from '../../plans/first-weeks.ts'
import { PLAN_JOB, startPlanSkeleton } from '../../plans/making.ts'
import { nextWeeks } from '../../plans/next-weeks.ts'
import { writtenSessions } from '../../plans/written.ts'
import { usualOf } from '../changes/wanted-session.ts'
import { manner } from '../manner.ts'
import type { Week } from '../texts/scripts.ts'

/** Plans: a week at once, weeks after some work */

type Told = readonly FormAnswerEntry[]

/** From the answers to a question card, or from lines that the runner wrote; none to run for who mustn't */
function sessionsFor(glance: Glance, told: Told, week?: Week) {
  const { asked, today } = glance
  const isHurt = told.some(({ questionId }) => questionId === 'pain' || questionId === 'can')
  if (isHurt) return returnWeek(told, today, mayRun(glance))
  if (!mayRun(glance)) return []
  if (week === 'comeback') return comebackWeek(today)
  return told.length ? firstWeek(told, today) : writtenSessions(asked.text, today, usualOf(glance).threshold)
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

export function startPlan(glance: Glance, told: Told, isOneWeek = false) {
  const days = told.find(({ questionId }) => questionId === 'days')?.optionIds?.[0]
  const usual = usualOf(glance)
  const weeks = nextWeeks({ ...usual, runs: Number(days?.slice(1)) || usual.runs }, glance.today)
  const end = shiftDateKey(mondayOf(glance.today), 14)
  const sessions = isOneWeek ? weeks.filter(({ date }) => date < end) : weeks
  return draftInJob(glance, { userId: glance.userId, sessions, isWritten: false })
}

// ---- The way to a race, week after week ----

const LONGEST_DAYS = 84

function racePlanRequest(glance: Glance) {
  const race = nextRace(glance)
  const project = race && Object.keys(AIMS).find((name) => Math.abs((AIMS[name]!.km ?? 0) - race.km) < 0.1)
  if (!project || race.days > LONGEST_DAYS) return null
  return {
    startDate: glance.today,
    raceDate: race.date,
    raceProject: project,
    weeklyTrainableDays: clamp(Math.round(runsOfDays(glance, 28).length / 4), 3, 7),
    ...(race.wanted > 0 && { targetPaceSecPerKm: Math.round(race.wanted / race.km) }),
  }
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
