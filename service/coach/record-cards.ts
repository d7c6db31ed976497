import { randomUUID } from 'node:crypto'
import type { LoggedExercise, StrengthSet } from '../../src/lib/api/strength.ts'
import { normalizeSportType, sportTypeLabel } from '../../src/training/workout/sport.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { dayOf } from '../runs/activity.ts'
import { round } from '../runs/numbers.ts'
import { thresholdToday } from './figures/ability.ts'
import { activitiesOf, type Glance } from './glance.ts'
import { amountNamed, daysNamed, withoutDays } from './question.ts'

/** What the coach writes down of training that no device recorded. The runner looks at it before it is a record. */

const dayTold = ({ question, today }: Glance) =>
  daysNamed(question, today, 'past').find((day) => day <= today) ?? today

// ---- Runs, rides, swims ----

const SPORTS: [asked: RegExp, type: string, label: string][] = [
  [/骑/, 'RIDE', '骑行'],
  [/游/, 'SWIM', '游泳'],
  [/走|徒步/, 'WALK', '快走'],
  [/跑步机/, 'RUN', '跑步机'],
  [/./, 'RUN', '跑步'],
]
/** An easy run as a share of the threshold's speed */
const EASY = 0.8

const amountsTold = (question: string) => {
  const texts = question.split(/[，,、；;]/).flatMap((part) => amountNamed(part)?.split(' ') ?? [])
  const valueOf = (unit: string) => Number(texts[texts.indexOf(unit) - 1]) || null
  const minutes = valueOf('分钟')
  return { km: valueOf('公里'), seconds: minutes && minutes * 60 }
}

export const tellsAmount = ({ question }: Glance) => amountNamed(question) !== null

export function proposeActivity(glance: Glance) {
  const { question } = glance
  const date = dayTold(glance)
  const [, activityType, label] = SPORTS.find(([asked]) => asked.test(question))!
  const { km, seconds } = amountsTold(question)
  const threshold = thresholdToday(glance)
  const guessed = !km && seconds && activityType === 'RUN' && threshold ? (seconds * EASY) / threshold : null
  const sameDayRecords = activitiesOf(glance)
    .filter((activity) => dayOf(activity) === date)
    .map(({ item: { trainResult, summary } }) => ({
      id: trainResult.id,
      startTime: trainResult.date.slice(11, 16),
      activityType: trainResult.activityType,
      distanceKm: summary?.distance ?? null,
      durationSeconds: parseDurationSeconds(summary?.exerciseTime) || null,
      source: trainResult.entrySource ?? null,
    }))
  const isAlike = ({ distanceKm, activityType: sport }: (typeof sameDayRecords)[number]) =>
    normalizeSportType(sport) === activityType && Math.abs((distanceKm ?? 0) - (km ?? 0)) < 0.5
  return {
    status: 'draft',
    items: [
      {
        draftId: randomUUID(),
        date,
        startTime: null,
        activityType,
        label: label || sportTypeLabel(activityType),
        distanceKm: km ?? (guessed && round(guessed, 1)),
        durationSeconds: seconds,
        distanceEstimated: guessed !== null,
        note: null,
        countsTowardLoad: activityType === 'RUN',
        sameDayRecords,
        looksDuplicate: sameDayRecords.some(isAlike),
      },
    ],
  }
}

// ---- Strength, set by set ----

const EMPTY_SET: StrengthSet = {
  weightKg: null,
  reps: null,
  rpe: null,
  durationSec: null,
  restSec: null,
  distanceM: null,
  rounds: null,
}

/** 深蹲 4 组 8 次 60 公斤 */
function exerciseIn(text: string): LoggedExercise[] {
  const [, words = '', sets] = /([\p{Script=Han}a-z]+)\s*(\d+)\s*组/iu.exec(text) ?? []
  const name = words.replace(/^.*?(做了|练了|练的是|还有|再加)/, '')
  const numberBefore = (unit: string) =>
    Number(new RegExp(String.raw`(\d+(?:\.\d+)?)\s*(?:${unit})`, 'i').exec(text)?.[1]) || null
  const set = {
    ...EMPTY_SET,
    weightKg: numberBefore('公斤|千克|kg'),
    reps: numberBefore('次|下|个'),
    durationSec: numberBefore('秒'),
  }
  if (!name || !sets || !(set.reps ?? set.durationSec)) return []
  return [
    {
      exerciseId: null,
      name,
      nameZh: null,
      target: null,
      bodyPart: null,
      equipment: null,
      sets: Array.from({ length: Math.min(Number(sets), 12) }, () => ({ ...set })),
    },
  ]
}
const exercisesTold = (question: string) =>
  withoutDays(question)
    .split(/[，,、；;。\n]/)
    .flatMap(exerciseIn)
export const tellsExercises = ({ question }: Glance) => exercisesTold(question).length > 0

const USUAL_MINUTES = 40
const USUAL_EFFORT = 6

export function proposeStrength(glance: Glance) {
  const { question } = glance
  const date = dayTold(glance)
  const exercises = exercisesTold(question)
  const durationMin = Number(/(\d+)\s*分钟/.exec(question)?.[1]) || USUAL_MINUTES
  const session = {
    date,
    startTime: null,
    title: `力量：${exercises[0]!.name}等 ${exercises.length} 项`,
    kind: 'STRENGTH',
    durationMin,
    rpe: USUAL_EFFORT,
    note: null,
    exercises,
  }
  if (exercises.length === 1) session.title = exercises[0]!.name
  return {
    status: 'draft',
    items: [
      {
        draftId: randomUUID(),
        date,
        activityType: 'STRENGTH',
        label: '力量',
        durationSeconds: durationMin * 60,
        strengthSession: session,
      },
    ],
  }
}
