import { randomUUID } from 'node:crypto'
import type { LoggedExercise, StrengthSet } from '../../src/lib/api/strength.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { dayOf } from '../runs/activity.ts'
import { round } from '../numbers.ts'
import { thresholdToday } from '../figures/ability.ts'
import { activitiesOf, type Glance } from '../figures/glance.ts'
import { clockNamed, daysNamed, timeNamed, withoutDays } from '../figures/question.ts'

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

/** Each with its day, in the order in which they are told */
interface Told {
  date: DateKey
  words: string
  km: number | null
  seconds: number | null
}

const KILOMETRES = /(\d+(?:\.\d+)?)\s*(?:公里|千米|km)/i

/** What has neither a day nor a sport of its own belongs to what was told before it: 昨天跑了 8 公里，42 分钟 */
function activitiesTold({ question, today }: Glance): Told[] {
  const parts: string[] = []
  for (const part of question.split(/[，,、；;。\n]/)) {
    const isAnother = daysNamed(part, today, 'past').length > 0 || /跑|骑|游|走/.test(part)
    if (isAnother || !parts.length) parts.push(part)
    else parts.push(`${parts.pop()} ${part}`)
  }
  let date = today
  return parts
    .map((words) => {
      date = daysNamed(words, today, 'past').find((day) => day <= today) ?? date
      return { date, words, km: Number(KILOMETRES.exec(words)?.[1]) || null, seconds: timeNamed(words) }
    })
    .filter(({ km, seconds }) => km || seconds)
}

export const tellsAmount = (glance: Glance) => activitiesTold(glance).length > 0

/** 8 公里、40 分钟 */
export const amountsTold = (glance: Glance): string | null =>
  activitiesTold(glance)
    .map(({ km, seconds }) => (km ? `${km} 公里` : `${Math.round(seconds! / 60)} 分钟`))
    .join('、') || null

const recordsOn = (glance: Glance, date: DateKey) =>
  activitiesOf(glance)
    .filter((activity) => dayOf(activity) === date)
    .map(({ item: { trainResult, summary } }) => ({
      id: trainResult.id,
      startTime: trainResult.date.slice(11, 16),
      activityType: trainResult.activityType,
      distanceKm: summary?.distance ?? null,
      durationSeconds: parseDurationSeconds(summary?.exerciseTime) || null,
      source: trainResult.entrySource ?? null,
    }))

function draftActivity(glance: Glance, { date, words, km, seconds }: Told) {
  const [, activityType, label] = SPORTS.find(([asked]) => asked.test(words))!
  const threshold = thresholdToday(glance)
  const guessed = !km && seconds && activityType === 'RUN' && threshold ? (seconds * EASY) / threshold : null
  const sameDayRecords = recordsOn(glance, date)
  const isAlike = ({ distanceKm, activityType: sport }: (typeof sameDayRecords)[number]) =>
    normalizeSportType(sport) === activityType && Math.abs((distanceKm ?? 0) - (km ?? 0)) < 0.5
  return {
    draftId: randomUUID(),
    date,
    startTime: clockNamed(words),
    activityType,
    label,
    distanceKm: km ?? (guessed && round(guessed, 1)),
    durationSeconds: seconds,
    distanceEstimated: guessed !== null,
    note: null,
    countsTowardLoad: activityType === 'RUN',
    sameDayRecords,
    looksDuplicate: sameDayRecords.some(isAlike),
  }
}

export const proposeActivity = (glance: Glance) => ({
  status: 'draft',
  items: activitiesTold(glance).map((told) => draftActivity(glance, told)),
})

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

const WEIGHT = /\d+(\.\d+)?\s*(公斤|千克|kg)/i

/** 深蹲 4 组 8 次 60 公斤 */
function exerciseIn(text: string): LoggedExercise[] {
  const [, words = '', sets] =
    /([\p{Script=Han}a-z]+)\s*(\d+)\s*(?:组|[x×*])/iu.exec(text.replace(WEIGHT, '')) ?? []
  const name = words.replace(/^.*?(做了|练了|练的是|还有|再加|力量[：:]?)/, '')
  const numberBefore = (unit: string) =>
    Number(new RegExp(String.raw`(\d+(?:\.\d+)?)\s*(?:${unit})`, 'i').exec(text)?.[1]) || null
  const minutes = /[次下个]/.test(text) ? null : numberBefore('分钟')
  const set = {
    ...EMPTY_SET,
    weightKg: numberBefore('公斤|千克|kg'),
    reps: numberBefore('次|下|个') ?? (Number(/\d\s*[x×*]\s*(\d+)/i.exec(text)?.[1]) || null),
    durationSec: numberBefore('秒') ?? (minutes && minutes * 60),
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
const partsOf = (question: string) => withoutDays(question).split(/[，,、；;。\n]|还有|再加|然后/)
const exercisesTold = (question: string) => partsOf(question).flatMap(exerciseIn)
export const tellsExercises = ({ question }: Glance) => exercisesTold(question).length > 0

const USUAL_MINUTES = 40
const USUAL_EFFORT = 6

export function proposeStrength(glance: Glance) {
  const { question } = glance
  const date = dayTold(glance)
  const exercises = exercisesTold(question)
  const others = partsOf(question).filter((part) => !exerciseIn(part).length)
  const durationMin = Number(/(\d+)\s*分钟/.exec(others.join())?.[1]) || USUAL_MINUTES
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
