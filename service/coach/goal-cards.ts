import { formatClockDuration } from '../../src/training/format.ts'
import { diaryOf, replace } from '../training/diary.ts'
import { randomUUID } from 'node:crypto'
import { profileOf, raceOver, type StoredGoal } from '../profile/athlete-profile.ts'
import { followGoals, keepGoal, undoGoal } from '../profile/races.ts'
import { periodsIn } from '../figures/periods.ts'
import { hopeNamed } from '../figures/race-times.ts'
import { dayText } from '../figures/words.ts'
import { changeAsked, type Does } from './reading/change.ts'
import { distanceIn } from './reading/figure.ts'
import { hoped, hopesToFinish, nextRace } from '../figures/races.ts'
import { once, type Glance } from '../figures/glance.ts'
import type { World } from '../world.ts'
import type { Script } from './scripts.ts'
import { scriptFor } from './choosing.ts'

/** A time that the runner wants of the next race. It is kept at once, and the receipt or a word takes it back. */

export function hopesForRace(glance: Glance): boolean {
  const race = nextRace(glance)
  if (race && hopesToFinish(glance)) return true
  const km = hoped(glance)?.km
  return Boolean(race && km && Math.abs(race.km - km) < 0.1)
}

/** A time over a distance for which no race is in the calendar */
export const hopesElsewhere = (glance: Glance) => hoped(glance) !== null && !hopesForRace(glance)

export function saveGoal(glance: Glance) {
  const undone = wantsBack(glance) ? takeBack(glance) : null
  if (undone) return undone
  const entered = enteredRace(glance)
  if (entered) return keepRace(glance, entered)
  const { raceGoals } = profileOf(glance.world, glance.userId)
  const { goalId, name } = nextRace(glance)!
  const previous = raceGoals.find((goal) => goal.goalId === goalId)!
  const targetResult = hopesToFinish(glance) ? '' : formatClockDuration(hoped(glance)!.wanted)
  replace(raceGoals, previous, { ...previous, targetResult, targetMode: 'time' })
  savedOf(glance).set(glance.userId, { goalId: String(goalId), name, previous })
  return { status: 'updated', goalRef: String(goalId), text: `${name} ${targetResult || '跑完'}`, previous }
}

// ---- Taken back, or put right, by the next word ----

interface Saved {
  goalId: string
  name: string
  /** Null for a race that wasn't there before */
  previous: StoredGoal | null
}

const saved = new WeakMap<World, Map<number, Saved>>()
function savedOf({ world }: Glance) {
  const known = saved.get(world) ?? new Map<number, Saved>()
  saved.set(world, known)
  return known
}

const BACK = '目标改回原来的'
const wantsBack = ({ question }: Glance) => scriptFor(question).id === 'goal-back'
export const canTakeBack = (glance: Glance) => wantsBack(glance) && savedOf(glance).has(glance.userId)

export function takeBack(glance: Glance) {
  const { world, userId, today } = glance
  const last = savedOf(glance).get(userId)
  if (!last) return null
  const { goalId, name, previous } = last
  const profile = profileOf(world, userId)
  const before = [...profile.raceGoals]
  const stood = before.find((goal) => goal.goalId === goalId)
  undoGoal(profile, goalId, previous)
  followGoals(diaryOf(world, userId), before, profile.raceGoals, today)
  savedOf(glance).delete(userId)
  return {
    status: previous ? 'updated' : 'removed',
    goalRef: goalId,
    text: `${name} ${previous?.targetResult ?? ''}`.trim(),
    previous: stood ?? previous,
  }
}

export function backFigures(glance: Glance) {
  const { name, previous } = savedOf(glance).get(glance.userId) ?? {}
  if (!name) return {}
  return previous ? { name, goal: String(previous.targetResult ?? '') } : { race: name }
}

const LEADS_UP =
  /不是[\d:：小时分半秒]+|写错了?|说错了?|打错了?|不对|算了|还是|要不|应该|那么?|就|按|定|改|回|[成到为是]|吧|呢|[\s，,。]/g
const ONLY_TIME = /^(?:[\d:：]+|\d小时(?:半|\d{1,2}分?半?)?|\d{2,3}分半?钟?)$/

const DROPS = /^(算了|撤销|取消|不改)[了吧啊。]*$/

/** 算了先别改 and 还是 83 after a goal was saved */
export function goalInFull(text: string, { id, does }: Script, wants: Does | null): string | null {
  if (does !== 'goal' && does !== 'enter' && id !== 'own-goal') return null
  const time = text.replaceAll(LEADS_UP, '')
  if (ONLY_TIME.test(time) && time !== text)
    return `目标改成${/^\d\d$/.test(time) ? clockOfMinutes(Number(time)) : time}`
  return wants === 'keep' || DROPS.test(text) ? BACK : null
}

/** 1:23:00 for 83 */
const clockOfMinutes = (minutes: number) =>
  `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}:00`

// ---- A race that the runner has entered ----

/** 杭州 in 4 月 18 号报了杭州半马 */
const BEFORE_RACE = /[\p{Script=Han}]+(?=半马|全马|马拉松|半程|\s*\d+\s*公里)/u
/** What stands between the place and all else */
const NO_PLACE = /.*(?:[的了场个号日天跑加去有报上下中到]|参加|报名|首|人生|第一)/u
function placeNamed(question: string): string {
  const place = BEFORE_RACE.exec(question)?.[0].replace(NO_PLACE, '') ?? ''
  return place.length > 1 && place.length < 6 ? place : ''
}

const FEASTS = [
  ['元旦', '1 月 1 号'],
  ['五一(?!路|[公千])', '5 月 1 号'],
  ['国庆节?|十一(?=那天|当天|假期|的)', '10 月 1 号'],
] as const
/** 5 月 16 号 in 5月16, 5.16 and 五一 */
const withDates = (text: string) =>
  FEASTS.reduce((dated, [feast, date]) => dated.replace(new RegExp(feast), date), text)
    .replace(
      /(?<![\d.:：])(1[0-2]|0?[1-9])[./](3[01]|[12]\d|0?[1-9])(?![\d.]|\s*(?:公里|[小分]))/,
      '$1月$2号',
    )
    .replace(/(\d月\s*\d{1,2})(?!\d|\s*[号日公])/, '$1号')

export const enteredRace = once(({ question: asked, today }) => {
  const question = withDates(asked)
  const date = periodsIn(question, today, 'future').find(({ of, from }) => of === 'day' && from > today)?.from
  const km = distanceIn(question)
  if (!date || !km || changeAsked(asked) !== 'enter') return null
  const distance = { 21.0975: '半马', 42.195: '马拉松' }[km] ?? `${km} 公里`
  return {
    date,
    km,
    name: `${placeNamed(question)}${distance}`,
    wanted: hopeNamed(question)?.seconds ?? null,
  }
})
export const entersRace = (glance: Glance) => enteredRace(glance) !== null

export function enteredFigures(glance: Glance) {
  const race = enteredRace(glance)
  return race ? { name: race.name, day: dayText(race.date, glance.today) } : {}
}

function keepRace(glance: Glance, race: NonNullable<ReturnType<typeof enteredRace>>) {
  const { world, userId, today } = glance
  const goalId = `race-${randomUUID()}`
  savedOf(glance).set(userId, { goalId, name: race.name, previous: null })
  keepGoal(diaryOf(world, userId), profileOf(world, userId), {
    goalId,
    planRace: true,
    targetRaceName: race.name,
    targetRaceDate: race.date,
    ...raceOver(race.km),
    ...(race.wanted && { targetResult: formatClockDuration(race.wanted), targetMode: 'time' }),
  })
  return { status: 'saved', goalRef: goalId, text: `${dayText(race.date, today)} ${race.name}` }
}
