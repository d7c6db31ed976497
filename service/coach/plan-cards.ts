/*
 * Turns what is known of a runner into plan drafts. A single week is worked out and stored within
 * the call, so its plan id comes back at once. Longer plans are worked out at once too, but stored
 * only when a job has gone through its steps, so the caller gets a job id and the runner a notice
 * later. The way to a race is handed to a job of the plans code, after a request built from the
 * next race and the recent runs has been checked.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, WEEK_LENGTH, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { isAtWork, startJob } from '../jobs.ts'
import { notify } from '../notices.ts'
import { requestFault } from '../plans/asked.ts'
import { draftPlan, type DraftedSession } from '../plans/draft.ts'
import { comebackWeek, firstWeek, returnWeek } from '../plans/first-weeks.ts'
import { AIMS } from '../maker/aims.ts'
import { PLAN_JOB, startPlanSkeleton } from '../plans/making.ts'
import { nextWeeks } from '../plans/next-weeks.ts'
import { writtenSessions } from '../plans/written.ts'
import { bodySituations } from '../figures/body.ts'
import { thresholdToday } from '../figures/ability.ts'
import { ahead, isOfTeam } from '../figures/plan.ts'
import { nextRace } from '../figures/races.ts'
import { runsOfDays, type Glance } from '../figures/glance.ts'
import { kilometresOf } from '../runs/activity.ts'
import { manner } from './manner.ts'
import { daysTold, wantsWeek, WEEKDAYS } from './reading/week-wish.ts'

/** Plans that the coach hands over: a week at once, weeks after some work */

type Told = readonly FormAnswerEntry[]

/** From the answers to a question card, or from lines that the runner wrote */
function sessionsFor(glance: Glance, told: Told, week?: 'comeback') {
  const { question, today } = glance
  // The order decides: a comeback week needs no answers, and an empty list of answers means that
  // the question itself holds the sessions.
  if (week) return comebackWeek(today)
  // BEGINNER is declared further down, so nothing may call this while the module is still loading.
  if (!told.length) return writtenSessions(question, today, thresholdToday(glance) ?? BEGINNER.threshold)
  return told.some(({ questionId }) => questionId === 'pain' || questionId === 'can')
    ? returnWeek(told, today, glance.mayRunAgain || !bodySituations.stopped(glance))
    : firstWeek(told, today)
}
/**
 * Works the sessions out from the same arguments as draftSessions and stores nothing, so it can be
 * asked first.
 */
export const hasSessions = (...given: Parameters<typeof sessionsFor>) => sessionsFor(...given).length > 0

export function draftSessions(glance: Glance, told: Told, week?: 'comeback') {
  const { world, userId } = glance
  const sessions = sessionsFor(glance, told, week)
  // True just where sessionsFor read the runner's own lines; the two conditions must change
  // together.
  const generatedPlanId = draftPlan(world, { userId, sessions, isWritten: !told.length && !week })
  // Two sessions on one date are one day: three sessions on two dates give a dayCount of 2 and a
  // sessionCount of 3.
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
/**
 * At a pace of 1 the twelve steps take 18 seconds.
 */
const STEP_MS = 1500

/** For somebody of whom nothing is known */
const BEGINNER = { weekKm: 15, runs: 3, threshold: 390 }

function usualOf(glance: Glance, told: Told) {
  const runs = runsOfDays(glance, 28)
  // The number follows the first character of the option's id: d4 would give 4. Without such an
  // answer this becomes NaN, and the recorded runs count instead.
  const days = told.find(({ questionId }) => questionId === 'days')?.optionIds?.[0]
  // Four weeks are averaged, and a zero falls through to the beginner's value: 100 km give 25 a
  // week, while a single run rounds to 0 a week and is taken as 3.
  return {
    weekKm: sumOf(runs.map(({ activity }) => kilometresOf(activity))) / 4 || BEGINNER.weekKm,
    runs: Number(days?.slice(1)) || Math.round(runs.length / 4) || BEGINNER.runs,
    threshold: thresholdToday(glance) ?? BEGINNER.threshold,
  }
}

/**
 * Returns the job as it stands at its start; the draft is already worked out, and only its storing
 * waits.
 */
export function draftInJob({ world, userId }: Glance, draft: Parameters<typeof draftPlan>[1]) {
  const { id, status } = startJob(world, { type: 'plan_generate', ownerId: userId }, async (tell) => {
    for (const step of STEPS) {
      await pause(STEP_MS * manner(world).pace)
      tell(`plan.engine.${step}`, {})
    }
    // The plan is stored before anything tells of it, so whoever follows the event or the notice
    // finds it.
    const resultId = draftPlan(world, draft)
    tell('plan.generated_plan_saved', {})
    notify(world, userId, { type: 'PLAN_READY', title: '训练计划排好了', content: {} })
    return { resultType: 'GENERATED_PLAN', resultId }
  })
  return { status, jobType: 'plan_generate', jobId: id }
}

const weekdayOf = (date: DateKey) => WEEKDAYS[weekdayIndex(date)]!
/**
 * Judged by the name alone; a session without one counts as easy.
 */
const isKey = ({ details }: DraftedSession) => /×|节奏|长距离/.test(details.name ?? '')

/** On no day that the runner can't or that is the team's; what matters most there takes an easy one's place. */
function onOwnDays(glance: Glance, sessions: readonly DraftedSession[]): DraftedSession[] {
  const own = daysTold(glance.question) ?? WEEKDAYS
  // The team's sessions are counted out by date, so nothing else is put on a day that holds one.
  const ofTeam = new Set(ahead(glance).flatMap((due) => (isOfTeam(due) ? due.day : [])))
  const isFree = ({ date }: DraftedSession) => own.includes(weekdayOf(date)) && !ofTeam.has(date)
  // A new array, so the replacements below leave the caller's list as it was.
  const staying = sessions.filter(isFree)
  // 周三周日跟团: there the team has what matters.
  if (/团|队/.test(glance.question)) return staying
  // Only what the runner's own days push out looks for a new place; what falls on a day of the
  // team is dropped.
  for (const key of sessions.filter((one) => !isFree(one) && isKey(one) && !ofTeam.has(one.date))) {
    // The place must be an easy run of the same week. Once taken it holds a key session, so a
    // second one can't land there; without a place the key session is left out.
    const place = staying.findIndex(
      (one) => mondayOf(one.date) === mondayOf(key.date) && !isKey(one) && one.details.activityType === 'RUN',
    )
    if (place >= 0) staying[place] = { ...key, date: staying[place]!.date }
  }
  return staying
}

export function startPlan(glance: Glance, told: Told) {
  const weeks = nextWeeks(usualOf(glance, told), glance.today)
  const [first] = weeks
  // Cut at the Monday after the first session: if that is on a Wednesday, the week ends with the
  // Sunday four days later.
  const sessions = wantsWeek(glance)
    ? weeks.filter(({ date }) => date < shiftDateKey(mondayOf(first!.date), WEEK_LENGTH))
    : weeks
  return draftInJob(glance, {
    userId: glance.userId,
    sessions: onOwnDays(glance, sessions),
    isWritten: false,
  })
}

// ---- The way to a race, week after week ----

const LONGEST_DAYS = 84

function racePlanRequest(glance: Glance) {
  const race = nextRace(glance)
  // Distances within 100 metres count as the same, so a half marathon told as 21.1 km still finds
  // its aim.
  const project = race && Object.keys(AIMS).find((name) => Math.abs((AIMS[name]!.km ?? 0) - race.km) < 0.1)
  if (!project || race.days > LONGEST_DAYS) return null
  // The runs a week are kept between 3 and 7: six runs in four weeks round to 2 and become 3. The
  // pace is left out unless a time is wanted; 12600 seconds over 42.195 km give 299.
  return {
    startDate: glance.today,
    raceDate: race.date,
    raceProject: project,
    weeklyTrainableDays: Math.min(7, Math.max(3, Math.round(runsOfDays(glance, 28).length / 4))),
    ...(race.wanted > 0 && { targetPaceSecPerKm: Math.round(race.wanted / race.km) }),
  }
}

export function canGrowPlan(glance: Glance): boolean {
  const { world, userId, today } = glance
  const request = racePlanRequest(glance)
  // The request must be there before its faults can be looked for, and a runner has one such job
  // at a time.
  return request !== null && !requestFault(request, today) && !isAtWork(world, PLAN_JOB, userId)
}

/**
 * Call this only after canGrowPlan said yes: the request is taken as present and isn't checked
 * again.
 */
export function growPlan(glance: Glance) {
  const request = racePlanRequest(glance)!
  const { id, type, status } = startPlanSkeleton(glance.world, glance.userId, request)
  return { status, jobType: type, jobId: id, startDate: request.startDate, raceDate: request.raceDate }
}
