import type { Glance } from '../../../figures/glance.ts'
import { hoursFigures } from '../../../figures/hours.ts'
import { type Due, isInMorning, isOfTeam } from '../../../figures/plan.ts'
import { secondsPerKm } from '../../../figures/words.ts'
import { kmText } from '../records.ts'
import { dueInWords, paceInWords, paceOf } from './in-words.ts'

/** What else a question may ask of a session than what it is: how far, how fast, how long, at what hour */

/** Warm-up and rests go by the clock of an easy run. */
const EASY_MINUTES = 6
const aroundMinutes = ({ session }: Due) => (session.facts.reps ? 10 : 0)

export const inHours = (minutes: number) => {
  const [hours, rest] = [Math.floor(minutes / 60), Math.round((minutes % 60) / 5) * 5]
  if (!hours) return `${rest}分钟`
  return rest === 60 ? `${hours + 1}小时` : `${hours}小时${rest ? `${rest}分钟` : ''}`
}

export function minutesOf(due: Due): number {
  const { whole } = due.session.facts
  if (!due.session.isRun && whole?.unit === '分钟') return Number(whole.value)
  const { km, facts } = due.session
  const range = paceOf(due)
  const perKm = facts.reps || !range ? EASY_MINUTES * 60 * 0.85 : secondsPerKm(range)
  return km ? Math.round((km * perKm) / 60) + aroundMinutes(due) : 0
}

const THINGS: [asked: RegExp, tell: (due: Due, glance: Glance) => string | false | null | undefined][] = [
  [
    /公里|多远|多长(?!时)|跑多少|总量|全程/,
    (due) => due.session.km > 0 && !dueInWords(due).includes('公里') && `一共${kmText(due.session.km)}`,
  ],
  [/配速|多快|几分几/, (due) => paceInWords(due) && `配速${paceInWords(due)}`],
  [/多久|多长时间|几个?(小时|钟头)|几分钟/, (due) => minutesOf(due) > 0 && `大约${inHours(minutesOf(due))}`],
  [
    /几点/,
    (due, glance) => {
      if (isOfTeam(due)) return false
      const usual = hoursFigures(glance).usual
      return isInMorning(due) ? '五点多起来吃点东西，七点前后出门' : usual && `照平时${usual}出门就行`
    },
  ],
]

/** 明早练啥 几点起: all that it asks stands in the first sentence. */
export const thingsAsked = (glance: Glance, due: Due): string =>
  THINGS.map(([asked, tell]) => asked.test(glance.question) && tell(due, glance))
    .filter(Boolean)
    .map((thing) => `，${thing}`)
    .join('')
