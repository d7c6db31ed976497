import { formatClockDuration } from '../../src/training/format.ts'
import { diaryOf, replace } from '../training/diary.ts'
import { randomUUID } from 'node:crypto'
import { profileOf, raceOver } from '../profile/athlete-profile.ts'
import { keepGoal } from '../profile/races.ts'
import { periodsIn } from '../figures/periods.ts'
import { timeNamed } from '../figures/question.ts'
import { dayText } from '../figures/words.ts'
import { changeAsked } from './reading/change.ts'
import { distanceIn } from './reading/figure.ts'
import { hoped, nextRace } from '../figures/races.ts'
import { once, type Glance } from '../figures/glance.ts'

/** A time that the runner wants of the next race. It is kept at once, and the receipt takes it back. */

export function hopesForRace(glance: Glance): boolean {
  const race = nextRace(glance)
  const km = hoped(glance)?.km
  return Boolean(race && km && Math.abs(race.km - km) < 0.1)
}

/** A time over a distance for which no race is in the calendar */
export const hopesElsewhere = (glance: Glance) => hoped(glance) !== null && !hopesForRace(glance)

export function saveGoal(glance: Glance) {
  const entered = enteredRace(glance)
  if (entered) return keepRace(glance, entered)
  const { raceGoals } = profileOf(glance.world, glance.userId)
  const { goalId, name } = nextRace(glance)!
  const previous = raceGoals.find((goal) => goal.goalId === goalId)!
  const targetResult = formatClockDuration(hoped(glance)!.wanted)
  replace(raceGoals, previous, { ...previous, targetResult, targetMode: 'time' })
  return { status: 'updated', goalRef: String(goalId), text: `${name} ${targetResult}`, previous }
}

// ---- A race that the runner has entered ----

/** 杭州 in 4 月 18 号报了杭州半马 */
const PLACE =
  /(?:报名?了|报上|中签了?|抽中)(?:了|个|一场|的)*([\p{Script=Han}]{2,6}?)(?=半马|全马|马拉松|\d|的?比赛)/u

export const enteredRace = once(({ question, today }) => {
  const date = periodsIn(question, today, 'future').find(({ of, from }) => of === 'day' && from > today)?.from
  const km = distanceIn(question)
  if (!date || !km || changeAsked(question) !== 'enter') return null
  const distance = { 21.0975: '半马', 42.195: '马拉松' }[km] ?? `${km} 公里`
  const [, place = ''] = PLACE.exec(question) ?? []
  return { date, km, name: `${place}${distance}`, wanted: timeNamed(question) }
})
export const entersRace = (glance: Glance) => enteredRace(glance) !== null

export function enteredFigures(glance: Glance) {
  const race = enteredRace(glance)
  return race ? { name: race.name, day: dayText(race.date, glance.today) } : {}
}

function keepRace({ world, userId, today }: Glance, race: NonNullable<ReturnType<typeof enteredRace>>) {
  const goalId = `race-${randomUUID()}`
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
