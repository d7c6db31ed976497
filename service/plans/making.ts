import { setTimeout as pause } from 'node:timers/promises'
import { sumOf } from '../../src/lib/checks.ts'
import { raceAim, type RaceAim } from '../../src/plans/race/race-aim.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { storedPaceText } from '../../src/training/workout/coach-words.ts'
import { changeJob, isJobOver, startJob, type Job } from '../jobs.ts'
import { notify } from '../notices.ts'
import { todayOf } from '../people.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { worldPart, type World } from '../world.ts'
import { conflictIn } from './request-faults.ts'
import { savePlan } from './saved-plans.ts'
import { updatePlansFromRaces } from './races.ts'
import { GOAL_AIMS } from '../plan-maker/aims.ts'
import { distanceName } from '../plan-maker/paces.ts'
import { makePlan, type MadePlan } from '../plan-maker/plan.ts'
import type { PlanRequest, PlanRunner } from '../plan-maker/records.ts'
import { planRunnerFor, recentWeeklyKm } from './runner.ts'

/**
 * Makes a plan and reports it step by step, so that the runner can watch: first what is known about them, then the
 * phases, the key sessions, and one week after the other.
 */

export const PLAN_JOB = 'plan_skeleton'

/** How plans are made in this world; `routes/plan-skeletons.ts` tells how to change it. */
export const planMaking = worldPart('plan-making', () => ({
  /** 1 takes some 25 seconds, 0 none */
  pace: 1,
  /** How many plans of other people are before the next one in the queue */
  ahead: 0,
  /** The error code with which the next plan fails; empty for none */
  failure: '',
  /** For tests: the step before which all plans wait until this changes, or `queue` to wait in the queue */
  waitsAt: '',
}))

async function pauseAt(world: World, step: string) {
  while (planMaking(world).waitsAt === step) await pause(50)
}

/** In seconds, at the usual pace: the wait for each plan in the queue, and the time for making one */
const SECONDS_EACH = 6
const SECONDS_WHOLE = 25
/** The most weeks in one block, by default. The rest of a longer plan follows in later blocks. */
const BLOCK_WEEKS = 8

const inTime = (world: World, seconds: number) =>
  new Date(world.now().getTime() + seconds * 1000).toISOString()

/** The time for making a plan, compared to the usual one, by `reasoningEffort` */
const EFFORTS: Record<string, number> = { none: 0.7, low: 1, high: 2, max: 2.7 }
const effortOf = (effort = 'low') => EFFORTS[effort] ?? 1

/** How many plans are ahead in the queue, and when the one after them would start and be finished */
export const estimateQueue = (world: World, effort?: string, ahead = planMaking(world).ahead) => {
  const { pace } = planMaking(world)
  return {
    aheadCount: ahead,
    runningCount: ahead ? 1 : 0,
    estimatedStartAt: inTime(world, ahead * SECONDS_EACH * pace),
    estimatedFinishAt: inTime(world, (ahead * SECONDS_EACH + SECONDS_WHOLE * effortOf(effort)) * pace),
    overdue: false,
  }
}

async function waitInQueue(world: World, job: Job, effort?: string) {
  const settings = planMaking(world)
  let { ahead } = settings
  settings.ahead = 0
  for (; ahead > 0 && !isJobOver(job); ahead--) {
    changeJob(job, { queue: estimateQueue(world, effort, ahead) })
    await pauseAt(world, 'queue')
    await pause(SECONDS_EACH * 1000 * settings.pace)
  }
}

// ---- Facts about the runner ----

const LITERATURE = 12

function factsOn(
  request: PlanRequest,
  runner: PlanRunner,
  weeks: readonly number[],
  { plan }: MadePlan,
  { time }: RaceAim,
) {
  const { raceProject, goal, targetPaceSecPerKm: pace } = request
  const { weekKm, longestKm, isAssumed, thresholdPace, bests = [], injury } = runner
  const aim = raceProject ?? GOAL_AIMS[goal!]!
  const facts: [label: string, value: string | number | false | undefined][] = [
    ['平时每周跑量', !isAssumed && `${weekKm} 公里/周`],
    ['阈值配速', thresholdPace && storedPaceText(thresholdPace)],
    ['最长一次', !isAssumed && `${longestKm} 公里`],
    ['目标', pace && time ? `${aim} 目标 ${formatClockDuration(time)}` : aim],
    ['近几周跑量', weeks.some(Boolean) && `${weeks.map(Math.round).reverse().join(' / ')} km`],
    [
      '最好成绩',
      bests.map(({ km: far, seconds }) => `${distanceName(far)} ${formatClockDuration(seconds)}`).join(' · '),
    ],
    ['轻松跑配速', plan.paceAnchor.z2Text],
    ['伤病', injury && `${injury.site}还在恢复`],
  ]
  return facts.flatMap(([label, value]) => (value ? [{ label, value: String(value) }] : []))
}

// ---- The steps that are reported ----

interface Step {
  name: string
  /** How long it takes, at the usual pace */
  seconds: number
  payload: { summary: string; progress: number; [more: string]: unknown }
}

const KEYS = { seconds: 4, from: 32, to: 40 }
const DAYS = { seconds: 12, from: 40, to: 95 }
const partOf = ({ from, to }: typeof KEYS, done: number, all: number) =>
  Math.round(from + ((to - from) * done) / all)

function* stepsOf(
  { plan, arc, firstWeekNumber, lastWeekNumber, nextBlock }: MadePlan,
  facts: object[],
): Generator<Step> {
  const { weeks, raceDate, raceProject, raceModel, paceBandTable } = plan
  const total = weeks.length
  const scope = { arcWeeks: arc.weeks, weeks: total, firstWeekNumber }
  const step = (name: string, seconds: number, progress: number, summary: string, more = {}): Step => ({
    name,
    seconds,
    payload: { summary, progress, ...more },
  })
  yield step('profile_ready', 2, 8, '看完了你的训练档案', { profileFacts: facts, paceBandTable })
  const ofRace = raceDate ? { raceDate, raceProject, raceModel } : {}
  yield step('period_computed', 1.5, 14, `${raceDate ? '到比赛' : '这份计划'}共 ${arc.weeks} 周`, {
    ...scope,
    ...ofRace,
  })
  yield step('knowledge_ready', 1.5, 20, `挑了 ${LITERATURE} 条相关的训练资料`, {
    knowledgeCount: LITERATURE,
  })
  yield step('periodization_started', 0.5, 22, '正在划分训练阶段')
  if (nextBlock || firstWeekNumber > 1) {
    const span = `第 ${firstWeekNumber}–${lastWeekNumber} 周`
    yield step('stage_window', 1, 25, `周期较长，这次先排${span}`, scope)
  }
  const phases = arc.phases.map((phase) => ({
    ...phase,
    inScope: phase.startWeek <= lastWeekNumber && phase.endWeek >= firstWeekNumber,
  }))
  yield step(
    'periodization_ready',
    1.5,
    30,
    phases.map(({ name, weeks: long }) => `${name} ${long} 周`).join('，'),
    {
      ...scope,
      blocks: phases.length,
      phases,
    },
  )
  yield step('intensity_started', 0.5, KEYS.from, '正在定每周的关键课')
  for (const index of weeks.keys()) {
    const structuredWeeks = index + 1
    const text = `已定下 ${structuredWeeks} 周的关键课`
    const progress = partOf(KEYS, structuredWeeks, total)
    yield step('structure_week_ready', KEYS.seconds / total, progress, text, {
      structuredWeeks,
      weeks: total,
    })
  }
  const keys = sumOf(weeks.map(({ intensityKeySessions }) => intensityKeySessions.length))
  yield step('intensity_ready', 0.5, DAYS.from, `${keys} 节关键课都定好了`)
  yield step('drafting', 0, DAYS.from, '开始排每天的课', { week: 0, weeks: total })
  for (const [index, week] of weeks.entries()) {
    const done = index + 1
    const progress = partOf(DAYS, done, total)
    yield step('week_ready', DAYS.seconds / total, progress, `第 ${week.week} 周排好了`, {
      week: done,
      weeks: total,
      newWeeks: [week],
    })
  }
  yield step('validated', 1, 98, '日期和天数都核对过了')
}

/** A conflict is only reported once the phases are planned. */
const FAILS_AT = 'intensity_started'

export function startPlanSkeleton(world: World, userId: number, request: PlanRequest): Job {
  const settings = planMaking(world)
  const { failure } = settings
  settings.failure = ''
  const inLine = (job: Job) => waitInQueue(world, job, request.reasoningEffort)
  return startJob(world, { type: PLAN_JOB, ownerId: userId, waitForTurn: inLine }, async (tell) => {
    const runner = planRunnerFor(world, userId, request)
    const made = makePlan({ blockWeeks: BLOCK_WEEKS, ...request }, runner)
    const weeks = request.analyzeHistory === false ? [] : recentWeeklyKm(world, userId)
    const conflict = failure ? { code: failure } : conflictIn(request)
    const aim = raceAim(request, profileOf(world, userId), todayOf(world, userId))
    const facts = factsOn(request, runner, weeks, made, aim)
    for (const { name, seconds, payload } of stepsOf(made, facts)) {
      await pause(seconds * 1000 * settings.pace * effortOf(request.reasoningEffort))
      await pauseAt(world, name)
      if (conflict && name === FAILS_AT) {
        tell(`plan.skeleton.${name}.failed`, { stage: name })
        throw new Error(conflict.code, { cause: conflict })
      }
      tell(`plan.skeleton.${name}`, payload)
    }
    const { id } = savePlan(world, userId, request, made)
    // The race to which the earlier weeks led may have moved.
    updatePlansFromRaces(world, userId)
    notify(world, userId, { type: 'PLAN_READY', title: '训练计划排好了', content: { generatedPlanId: id } })
    return { resultType: 'GENERATED_PLAN', resultId: id }
  })
}
