/*
 * Works out running sums straight from the wording of a question: pace to time, time to distance,
 * speed to pace, laps to kilometres. The question is first put into digits, then the small readers
 * each pull one quantity out of it by pattern, in seconds or kilometres. Whatever can be reckoned
 * from the quantities found is returned as ready wording, and the rest is left out. Only the time
 * for a single rep also draws on the runner's own figures.
 */
import { meFigures } from '../figures/ability.ts'
import { raceNamed, timeNamed } from '../figures/question.ts'
import { hopeNamed } from '../figures/race-times.ts'
import type { Glance } from '../figures/glance.ts'
import { paceText, shortNumber } from '../figures/words.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { counted } from './reading/plain.ts'

/** What follows from a pace, a distance, a time, a speed or laps that a question names */

const RACES = new Map([
  [42.195, '全马'],
  [21.0975, '半马'],
])
const LAP_METRES = 400
const HOUR = 3600

/** What is asked for: 一公里要几分, 是什么配速 */
const ASKS_PACE =
  /(?:每|一|1)公里(?=\D{0,4}(?:多少|几))|(?:什么|啥|多少|几分)配速?|配速?\D{0,3}(?:多少|几|怎么算)/g

/**
 * Spaces go first, so that 5 公里 reads like 5公里. Number words change only right before a unit: 两圈
 * becomes 2圈, while the 一 of 一起 stays.
 */
const inDigits = (question: string) =>
  question
    .replaceAll(/(?<=\d)\s+(?=\p{Script=Han})/gu, '')
    .replaceAll(/[一二两三四五六七八九十百]+(?=[分圈秒配米]|公里|个半)/g, (told) =>
      told === '两' ? '2' : told === '一' ? '1' : counted(told),
    )

/** 5:30 配速, 配速 545, 4 分半跑, 430 配 */
const MINUTES = String.raw`([3-9]|1\d)(?:[:：'分]?([0-5]\d)秒?|分(半)?|(?=配))`
/**
 * The order counts: a number after 配 is tried before one that stands ahead of 配, 速度 or 跑. A bare
 * minute is a pace only directly before 配, as in 5配.
 */
const PACES = [
  new RegExp(String.raw`配速?(?:[是为]|用|按)?\s*${MINUTES}(?!钟|小时|公里|\d)`),
  new RegExp(String.raw`(?<![\d:：])${MINUTES}\s*的?(?=配|速度|跑(?!步机))`),
]

/**
 * Both matches are laid end to end, so the first four entries belong to the first pattern that
 * fits. 545 gives 5 × 60 + 45 = 345, 4分半 gives 270.
 */
function paceIn(text: string): { seconds: number; told: string } | null {
  const found = PACES.flatMap((pattern) => pattern.exec(text) ?? [])
  const [told, minutes, rest, half] = found
  return told && minutes ? { seconds: Number(minutes) * 60 + (half ? 30 : Number(rest ?? 0)), told } : null
}

function kilometresIn(text: string): number | null {
  const [, km] = /(\d+(?:\.\d+)?)\s*公里/.exec(text) ?? []
  const [, metres] = /(\d{3,5})米(?!的?(操场|跑道|田径场))/.exec(text) ?? []
  return km ? Number(km) : metres ? Number(metres) / 1000 : raceNamed(text)
}

function secondsIn(text: string): number | null {
  const [, minutes, rest] = /(?<!小时)(\d+)\s*分(半|\d\d)?(?!配)/.exec(text) ?? []
  const named = timeNamed(text)
  return named ?? (minutes ? Number(minutes) * 60 + (rest === '半' ? 30 : Number(rest ?? 0)) : null)
}

/**
 * The lap length is cut out before a distance is sought, else 300米 would itself be read as the
 * distance. 5 公里 on 400 metres gives 12.5 laps.
 */
function lapsIn(text: string): string | null {
  if (!text.includes('圈')) return null
  const metres = Number(/([23]\d0)米/.exec(text)?.[1] ?? LAP_METRES)
  const [, laps] = /(\d+)圈/.exec(text) ?? []
  const lap = `一圈 ${metres} 米，`
  if (laps) return `${lap}${laps} 圈是 ${shortNumber((Number(laps) * metres) / 1000)} 公里`
  const km = kilometresIn(text.replace(/([23]\d0|400)米/, ''))
  return km ? `${lap}${RACES.get(km) ?? `${km} 公里`}是 ${shortNumber((km * 1000) / metres)} 圈` : null
}

function speedIn(text: string, pace: number | undefined): string | null {
  if (pace) return `${paceText(pace)}就是时速 ${shortNumber(HOUR / pace)}`
  const [, speed] = /(?:时速|速度|调到|跑步机)\D{0,3}(\d+(?:\.\d+)?)(?!公里外|分|\d)/.exec(text) ?? []
  return speed ? `时速 ${speed} 就是 ${paceText(HOUR / Number(speed))}` : null
}

/** Seconds per kilometre against the pace of 1000 metres, by how long a rep is */
const REPS = [
  { upTo: 400, change: -10 },
  { upTo: 1000, change: 0 },
  { upTo: 1600, change: 10 },
]
const LONGEST_REP = 3000

/** 400 米 1:23, as this runner should run it */
function repIn(text: string, glance: Glance): string | null {
  // With an interval pace of 4:10, 400 metres take (250 - 10) × 0.4 = 96 seconds. Above 1600
  // metres the threshold pace counts, unchanged.
  const [, told] = /(?<![\d.:：])([2-9]00|1[026]00|[23]000)(?!\d|公里|元|块)/.exec(text) ?? []
  const metres = Number(told)
  const { intervalPace, thresholdPace } = meFigures(glance)
  const [, minutes, seconds] = /(\d+):(\d\d)/.exec(metres > 1600 ? thresholdPace : intervalPace) ?? []
  if (!minutes || !told || metres > LONGEST_REP) return null
  const change = REPS.find(({ upTo }) => metres <= upTo)?.change ?? 0
  return `${told} 米跑 ${formatClockDuration(Math.round(((Number(minutes) * 60 + Number(seconds) + change) * metres) / 1000))}`
}

const known = <Value>(figures: Record<string, Value>) =>
  Object.fromEntries(Object.entries(figures).filter(([, value]) => value))

/**
 * The asking words go first, so that the 1公里 in 1公里要几分 is no distance; then the pace goes, so that
 * its minutes are no duration. 10 公里 in 50 分钟 without a pace gives 3000 / 10 = 300 seconds each.
 */
export function sumFigures(glance: Glance) {
  const told = inDigits(glance.question)
  const text = told.replaceAll(ASKS_PACE, ' ')
  const named = paceIn(text)
  const pace = named?.seconds
  const rest = named ? text.replace(named.told, '') : text
  const hope = hopeNamed(rest)
  const km = kilometresIn(rest) ?? (hope && (hope.km ?? 42.195))
  const seconds = secondsIn(rest) ?? hope?.seconds
  const race = km && (RACES.get(km) ?? `${km} 公里`)
  return known({
    laps: lapsIn(text),
    speed: speedIn(text, pace),
    rep: repIn(told, glance),
    pace: pace && paceText(pace),
    ...(pace && km && { race, time: formatClockDuration(pace * km) }),
    ...(pace && seconds && { minutes: Math.round(seconds / 60), km: shortNumber(seconds / pace) }),
    ...(!pace &&
      km &&
      seconds && { run: race, took: formatClockDuration(seconds), each: paceText(seconds / km) }),
  })
}
