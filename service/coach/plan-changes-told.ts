import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import { ahead, aheadAsDrafted, inWords, isHard, type Due } from '../figures/plan.ts'
import { longestLately } from '../figures/weeks.ts'
import { dayText, secondsPerKm, spaced } from '../figures/words.ts'
import type { DayChange } from '../plans/day-changes.ts'
import { addedInWords, draftInWords, goneInWords, kmOf, nameOf, sessionIn } from './draft-told.ts'
import { isLong, kindFigures, weeklyMove } from './other-day.ts'
import { changesFor, growthOf, isWise, planChanges, sessionWanted } from './plan-changes.ts'
import { detailsOn } from './planned-days.ts'
import { paceWanted } from './resized.ts'
import { wishesIn, wishMissed } from './several-wishes.ts'
import { IN_PARTS, runsMeant, wantsSlower } from './sized-days.ts'
import { sessionsMeant } from './which-session.ts'

/** Changes of the plan in words, and what speaks for and against them */

const growth = (glance: Glance) => growthOf(planChanges(glance)?.days ?? [])
/** Less than this comes of rounding. */
const FELT_KM = 0.1

/** What will wear out the legs on two days running, and didn't before */
export function clashOf(glance: Glance, days: readonly DayChange[]): readonly Due[] | undefined {
  const pairsIn = (dues: readonly Due[]) => {
    const wearing = dues.filter(({ session }) => isHard(session) || isLong(session))
    return wearing.flatMap((one) => {
      const next = wearing.find(({ day }) => day === shiftDateKey(one.day, 1))
      return next ? { key: one.day, pair: [one, next] } : []
    })
  }
  const known = new Set(pairsIn(ahead(glance)).map(({ key }) => key))
  const drafted = { sessions: [], changes: { reason: '', days } }
  return pairsIn(aheadAsDrafted({ ...glance, drafted })).find(({ key }) => !known.has(key))?.pair
}

/** 周三的 4 × 2500 米和周四的上坡 7 × 300 米 */
export function clashInWords(glance: Glance, days: readonly DayChange[]): string | undefined {
  const pair = clashOf(glance, days)
  return (
    pair &&
    spaced(pair.map(({ day, session }) => `${dayText(day, glance.today)}的${inWords(session)}`).join('和'))
  )
}

/** 周四换成间歇, where an easy run stands */
const hardens = (glance: Glance): boolean =>
  (planChanges(glance)?.days ?? []).some(({ date, before, after }) => {
    const isHardIn = (details: TrainSetDetails) => {
      const session = sessionIn({ day: date, details })
      return isHard(session) || isLong(session)
    }
    return after.some((one) => !before.includes(one) && isHardIn(one)) && !before.some(isHardIn)
  })

/** Of one run that only becomes shorter: more than half of it is left. */
function leavesMost(glance: Glance): boolean {
  const days = planChanges(glance)?.days ?? []
  const [before, after] = [days.flatMap((day) => day.before), days.flatMap((day) => day.after)].map(kmOf) as [
    number,
    number,
  ]
  return days.length === 1 && after > before * HALF
}
/** Rounded up, a half is still one. */
const HALF = 0.55

const LONG_KM = 16
/** Times the longest run of the last weeks */
const TOO_FAR = 1.5

const ASKS_LEAVE = /([行成好]不[行成好]?|[行可成]以?[吗么]|[吗么呢])[？?]*$/
/** 那周四补上行不, 周六跑可以吗 ask whether that is wise; 能挪到周六吗 has decided. */
export const asksToMakeUp = ({ question }: Pick<Glance, 'question'>): boolean =>
  !/[挪换改移调]|[跑练]不了.{0,3}$/.test(question) &&
  /[补跑练]/.test(question) &&
  (ASKS_LEAVE.test(question) || /(要不要|用不用|该不该|需不需要).{0,6}补/.test(question))

const PACE_ROOM = 10
/** Faster than what is planned there */
function wantsFaster(glance: Glance): boolean {
  if (/(?<!别|不|太)(跑|提)?快一?[点些]|提速|[提快]\D{0,2}[\d一二三四五六七八九十]+秒/.test(glance.question))
    return true
  const pace = paceWanted(glance.question)
  const [first] = runsMeant(glance)
  return pace !== null && pace < secondsPerKm(first?.session.plan.details?.paceRange ?? '') - PACE_ROOM
}

export const planChangeSituations = {
  asksToMakeUp,
  hardens,
  leavesMost,
  /** One session more that is a long run, whatever it is called */
  addsLong: (glance: Glance) => kmOf([sessionWanted(glance).details]) >= LONG_KM,
  /** 明天加个 100 公里: far more than has been run lately */
  addsFar: (glance: Glance) =>
    kmOf([sessionWanted(glance).details]) > Math.max(LONG_KM, TOO_FAR * longestLately(glance)),
  /** 28 改成两个 14 */
  inParts: ({ question }: Glance) => IN_PARTS.test(question.replaceAll(/\s/g, '')),
  /** 周四换成慢跑, where nothing harder stands */
  easyAlready: (glance: Glance) =>
    !planChanges(glance) &&
    sessionsMeant(glance).some(({ session }) => session.isRun) &&
    /慢慢?跑|轻松|恢复|有氧|简单|容易/.test(glance.question),
  wantsPace: ({ question }: Glance) => wantsSlower(question) || paceWanted(question) !== null,
  /** 明天长距离按四分半跑 */
  wantsFaster,
  /** 还是四组, where there are four */
  staysSame: (glance: Glance) =>
    !planChanges(glance) &&
    sessionsMeant(glance).length === 1 &&
    /(改成|还是|就)\D{0,2}(\d|[一两二三四五六七八])/.test(glance.question),
  /** It becomes more, whatever it was asked for as: 4 组改 5 组 */
  grows: (glance: Glance) => growth(glance) > FELT_KM,
  shrinks: (glance: Glance) => planChanges(glance) !== null && growth(glance) <= FELT_KM,
}

/** Of several wishes the one that nothing comes of, and why */
function missedOf(glance: Glance): string | null {
  const missed = wishMissed(glance)
  if (missed) return kindFigures(missed).missed ?? null
  const unwise = wishesIn(glance).find((wish) => !isWise(wish, changesFor(wish)))
  const [due] = unwise ? sessionsMeant(unwise) : []
  return due ? `${dayText(due.day, glance.today)}先不加量，伤还没好` : null
}

/** What the day of one session more holds already */
function runThere(glance: Glance): string | undefined {
  const { date, details } = sessionWanted(glance)
  const run = detailsOn(glance, date).find(({ activityType }) => activityType === 'RUN')
  return run && details.activityType === 'RUN' ? nameOf({ day: date, details: run }) : undefined
}

/** 恢复跑 in the evening, where strength stands already */
function besideInWords(days: readonly DayChange[]): string | undefined {
  const [made] = days.flatMap(({ date, before, after }) =>
    after.flatMap((details) => (before.includes(details) ? [] : { date, details, after })),
  )
  const other = made?.after.find((one) => one !== made.details && one.slot === made.details.slot)
  return other && nameOf({ day: made!.date, details: other })
}

/** The plan knows two halves of a day, the runner an evening. */
const hourAsSaid = (told: string, question: string): string =>
  /[今明]?晚上?|下班|夜里/.test(question) && !/下午|中午/.test(question)
    ? told.replaceAll('放到下午', '放到晚上')
    : told

/** Each draft in words, read from what its card hands over: `told` of changed days, `gone` of a removal, `added` */
export function changeFigures(glance: Glance) {
  const { today } = glance
  const changes = planChanges(glance)
  const { date, details } = sessionWanted(glance)
  const gone = sessionsMeant(glance).map(({ day, session }) => ({ day, details: session.plan.details! }))
  const late = weeklyMove(glance)?.late
  return {
    told: changes && hourAsSaid(draftInWords(changes.days, today), glance.question),
    gone: goneInWords(gone, today),
    added: addedInWords([{ day: date, details }], today),
    taken: runThere(glance),
    clash: changes && clashInWords(glance, changes.days),
    missed: changes && missedOf(glance),
    beside: changes && besideInWords(changes.days),
    late: late && `${dayText(late.day, today)}的${inWords(late.session)}`,
  }
}
