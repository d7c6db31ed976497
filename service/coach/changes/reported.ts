import type { LoggedExercise, StrengthSet } from '../../../src/lib/api/strength.ts'
import type { DateKey } from '../../../src/lib/time.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { clockNamed, daysNamed, timeNamed, withoutDays } from '../../figures/question.ts'

/** What runners report in their own words: training without a watch, injuries, what the watch got wrong, races */

/** 早上没吃饭能跑 30 公里吗 reports no run. */
const ASKS = /[吗呢?？]|怎么|(?<!没)什么|多久|如何|(?<!不)能|想(?!补|记)|打算|准备|要不要/
const partsOf = (text: string) => text.split(/[，,、；;。\n]/).filter((part) => !ASKS.test(part))

// ---- Runs, rides, swims ----

export interface ReportedTraining {
  date: DateKey
  sport: 'RUN' | 'RIDE' | 'SWIM' | 'WALK'
  label: string
  km: number | null
  seconds: number | null
  startTime: string | null
}

const SPORTS: [parts: RegExp, sport: ReportedTraining['sport'], label: string][] = [
  [/骑/, 'RIDE', '骑行'],
  [/游/, 'SWIM', '游泳'],
  [/走|徒步/, 'WALK', '快走'],
  [/跑步机/, 'RUN', '跑步机'],
  [/./, 'RUN', '跑步'],
]

/** A part with neither a day nor a sport belongs to the one before: 昨天跑了 8 公里，42 分钟 */
export const reportedActivities = memoize(({ parsed, today }): ReportedTraining[] => {
  const parts: string[] = []
  for (const part of partsOf(parsed.text)) {
    const isAnother = daysNamed(part, today, 'past').length > 0 || /跑|骑|游|走/.test(part)
    parts.push(isAnother ? part : `${parts.pop() ?? ''} ${part}`)
  }
  let date = today
  return parts.flatMap((words) => {
    date = daysNamed(words, today, 'past').find((day) => day <= today) ?? date
    const km = Number(/(\d+(?:\.\d+)?)\s*公里/.exec(words)?.[1]) || null
    const seconds = timeNamed(words)
    const [, sport, label] = SPORTS.find(([named]) => named.test(words)) ?? []
    return sport && (km ?? seconds)
      ? { date, sport, label: label!, km, seconds, startTime: clockNamed(words) }
      : []
  })
})

/** 8 公里、40 分钟 */
export const reportedAmounts = (glance: Glance): string | null =>
  reportedActivities(glance)
    .map(({ km, seconds }) => (km ? `${km} 公里` : `${Math.round(seconds! / 60)} 分钟`))
    .join('、') || null

// ---- Strength, set by set ----

const NOTHING: StrengthSet = {
  weightKg: null,
  reps: null,
  rpe: null,
  durationSec: null,
  restSec: null,
  distanceM: null,
  rounds: null,
}
const MAX_SETS = 12

const numberBefore = (text: string, unit: string) =>
  Number(new RegExp(String.raw`(\d+(?:\.\d+)?)\s*(?:${unit})`, 'i').exec(text)?.[1]) || null

/** 深蹲 4 组 8 次 60 公斤, 深蹲 60kg 4x8 */
function exerciseIn(text: string): LoggedExercise[] {
  const unweighted = text.replace(/\d+(\.\d+)?\s*(公斤|千克|kg)/i, '')
  const [, words = '', sets] = /([\p{Script=Han}a-z]+)\s*(\d+)\s*(?:组|[x×*])/iu.exec(unweighted) ?? []
  const name = words.replace(/^.*?(做了|练了|练的是|还有|再加|力量[：:]?)/, '')
  const set = {
    ...NOTHING,
    weightKg: numberBefore(text, '公斤|千克|kg'),
    reps: numberBefore(text, '次|下|个') ?? (Number(/\d\s*[x×*]\s*(\d+)/i.exec(text)?.[1]) || null),
    durationSec: numberBefore(text, '秒'),
  }
  if (!name || !sets || !(set.reps ?? set.durationSec)) return []
  const count = Math.min(Number(sets), MAX_SETS)
  const unknown = { exerciseId: null, nameZh: null, target: null, bodyPart: null, equipment: null }
  return [{ ...unknown, name, sets: Array.from({ length: count }, () => ({ ...set })) }]
}

export function reportedStrength({ parsed }: Glance) {
  const parts = partsOf(withoutDays(parsed.text)).flatMap((part) => part.split(/还有|再加|然后/))
  const others = parts.filter((part) => !exerciseIn(part).length)
  return { exercises: parts.flatMap(exerciseIn), minutes: numberBefore(others.join(), '分钟') }
}

// ---- Injuries ----

/** 帮我记个伤：左小腿拉伤，前天开始的 becomes 左小腿拉伤: the draft shows the day separately. Questions are left out, too. */
export const noteOfInjury = ({ parsed }: Glance): string =>
  partsOf(parsed.text.replace(/^(帮我|请)?((替|给).{1,12})?(记|补)[^：:，,]{0,6}[：:]/, ''))
    .map((part) =>
      withoutDays(part)
        .replace(/从?(?=开始|起)/, '')
        .trim(),
    )
    .filter((part) => part && !/^(就|才)?(开始|起)|^(帮我|请)?记(一下|下来)/.test(part))
    .join('，')
    .slice(0, 200)

export const saysCannotRun = ({ parsed }: Glance): boolean =>
  /停跑|停练|跑不了|不能跑|走不了|走路.{0,3}疼|瘸/.test(parsed.text)

// ---- What the watch got wrong ----

/** 前 10 分钟的心率不准, in seconds */
export const secondsWithWrongHeartRate = ({ parsed }: Glance): number | null =>
  Number(/前\s*(\d+)\s*分钟/.exec(parsed.text)?.[1]) * 60 || null

/** 一圈 407 米, if the runner used an outer lane */
export const reportedLapMeters = ({ parsed }: Glance): number | null =>
  Number(/圈\D{0,6}(\d{3})\s*米/.exec(parsed.text)?.[1]) || null

// ---- Races ----

/** 杭州 in 4 月 18 号报了杭州半马, and in 报了 4 月 18 号的杭州半马 */
export const placeOfRace = ({ parsed }: Glance): string =>
  /(?:报名?了|报上|中签了?|抽中)(?:了|个|一场|的|\d+[年月号日])*([\p{Script=Han}]{2,6}?)(?=半马|全马|马拉松|\d|的?比赛)/u.exec(
    parsed.text,
  )?.[1] ?? ''

/** 比赛改期了 doesn't say that the race is cancelled. */
export const saysCancelled = ({ parsed }: Glance): boolean =>
  /取消|不[跑去参比]|退|弃|删|拿掉/.test(parsed.text)
