import { sumOf } from '../../src/lib/checks.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { quantityText } from '../../src/training/quantities.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { formatPaceText } from '../../src/training/workout/coach-words.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { bodySituations } from '../figures/body.ts'
import { once, type Glance } from '../figures/glance.ts'
import { ahead, aheadAsDrafted, inWords, isHard, type Due } from '../figures/plan.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { dayText, numberIn, paceText, shortNumber, spaced } from '../figures/words.ts'
import { easierDays } from '../plans/adaptive.ts'
import { openSessionsOn, type DayChange } from '../plans/day-changes.ts'
import { diaryOf } from '../training/diary.ts'
import { scriptFor } from './choosing.ts'
import { changeAsked, THEN } from './reading/change.ts'
import { WARMUP_MORE } from './reading/pace.ts'
import { minutesNamed, paceWanted, resized, shareNamed, slowerBy, within } from './resized.ts'
import { wishesIn, wishMissed } from './several-wishes.ts'
import { easyRun, oneMore, racePaceWanted, sessionOf, wantedInstead } from './wanted-session.ts'
import {
  asksGentle,
  daysToMove,
  detailsInWords,
  freeDayOf,
  isLong,
  kindFigures,
  plannedMove,
  sessionsMeant,
  swappedDays,
  weeklyMove,
} from './which-session.ts'

export { otherSport, thresholdOf } from './wanted-session.ts'

/** What becomes of the days that a question wants changed: as much as it asks for, and nothing else */

// ---- Days as they stand, and with something in a session's place ----

const openOn = ({ world, userId }: Glance, day: DateKey) => openSessionsOn(diaryOf(world, userId), day)
const detailsOn = (glance: Glance, day: DateKey): TrainSetDetails[] =>
  openOn(glance, day).flatMap(({ details }) => details ?? [])

const changed = (glance: Glance, date: DateKey, after: readonly TrainSetDetails[]): DayChange => ({
  date,
  before: detailsOn(glance, date),
  after,
})

/** The day's others stay as they are; null leaves that one as it is, too, and nothing takes it away. */
function instead(
  glance: Glance,
  dues: readonly Due[],
  detailsFor: (due: Due) => TrainSetDetails | null | [],
): DayChange[] {
  const wanted = new Map(dues.map((due) => [due.session.plan.id, detailsFor(due)]))
  const days = [...new Set(dues.filter(({ session }) => wanted.get(session.plan.id)).map(({ day }) => day))]
  return days.map((day) =>
    changed(
      glance,
      day,
      openOn(glance, day).flatMap(({ id, details }) => wanted.get(id) ?? details ?? []),
    ),
  )
}

// ---- By what is asked ----

/** All that the question means of the day goes along. */
function moved(glance: Glance): DayChange[] {
  const move = plannedMove(glance)
  if (!move?.to) return []
  const { day, to, session, trades, leftOut } = move
  const going = new Set(
    [session, ...sessionsMeant(glance).map((due) => due.session)].map(({ plan }) => plan.id),
  )
  const isLeft = ({ id }: { id: number }) => id === leftOut?.session.plan.id
  const staying = openOn(glance, day).filter(({ id }) => !going.has(id))
  const there = openOn(glance, to).filter((set) => !isLeft(set))
  const leaving = trades ? there.filter(({ details }) => details?.activityType === 'RUN') : []
  const detailsIn = (sets: typeof there) => sets.flatMap(({ details }) => details ?? [])
  return [
    changed(glance, day, detailsIn([...leaving, ...staying])),
    changed(
      glance,
      to,
      detailsIn([
        ...openOn(glance, day).filter((set) => going.has(set.id) && !isLeft(set)),
        ...there.filter((one) => !leaving.includes(one)),
      ]),
    ),
  ]
}

/** 下周的课都往后挪一天: each of them so many days on */
function shifted(glance: Glance): DayChange[] {
  const dues = sessionsMeant(glance)
  const days = daysToMove(glance)
  if (!days || new Set(dues.map(({ day }) => day)).size < 2) return []
  if (dues.some(({ day }) => shiftDateKey(day, days) < glance.today)) return []
  const going = new Map(dues.map(({ day, session }) => [session.plan.id, shiftDateKey(day, days)]))
  const dates = [...new Set(dues.flatMap(({ day }) => [day, shiftDateKey(day, days)]))]
  const all = dates.flatMap((date) => openOn(glance, date).map((set) => ({ set, date })))
  const on = (date: DateKey) => {
    const there = all.filter(({ set, date: own }) => (going.get(set.id) ?? own) === date)
    const come = new Set(
      there.flatMap(({ set }) => (going.has(set.id) ? (set.details?.activityType ?? []) : [])),
    )
    // Nobody runs twice on a day: what stood there gives way.
    return there
      .filter(({ set }) => going.has(set.id) || !come.has(set.details?.activityType ?? ''))
      .flatMap(({ set }) => set.details ?? [])
  }
  return dates.map((date) => changed(glance, date, on(date)))
}

/** 以后长距离都放周六: each of that kind within its own week, changing places with what stands there */
function movedWeekly(glance: Glance): DayChange[] {
  const weekly = weeklyMove(glance)
  if (!weekly) return []
  return weekly.dues.flatMap(({ day, to }) => [
    changed(glance, day, detailsOn(glance, to)),
    changed(glance, to, detailsOn(glance, day)),
  ])
}

const runsMeant = (glance: Glance) =>
  sessionsMeant(glance).filter(({ session }) => session.isRun && !session.isRace && session.plan.details)

const GROWS = /加|多[跑排来]|提|涨|太(轻松|简单|少)/

/** 周二和周四改成 5 公里, 每次少两公里: each of them by itself */
function saysOfEach({ question, today }: Glance): boolean {
  const periods = periodsIn(question, today, 'future')
  return (
    /每(次|天|个|堂|节)|都|各/.test(question) ||
    (periods.length > 0 && periods.every(({ of }) => of === 'day'))
  )
}

/** 下周减到 60 公里, 就跑 50 公里, 少跑 10 公里: kilometres for all of them; null where it says none */
function totalWanted(runs: readonly Due[], glance: Glance): number | null {
  if (runs.length < 2 || saysOfEach(glance)) return null
  const question = glance.question.replaceAll(/\s/g, '')
  const whole = sumOf(runs.map(({ session }) => session.km))
  const [, to] =
    /(?:[到成为]|(?<![少多])跑|[就只]|控制在|超过|[总一]共)(\d+)(?:公里|(?=[吗吧行就好可]|$))/.exec(
      question,
    ) ?? []
  const [, by] = /(?:[减少砍加多]|少跑|多跑)掉?(\d+)公里/.exec(question) ?? []
  const wanted = to ? Number(to) : by ? whole + (GROWS.test(question) ? Number(by) : -Number(by)) : 0
  return wanted > 0 && whole ? wanted : null
}

/** Each run gives its share, and the longest plain one what is left over. */
function toTotal(glance: Glance, runs: readonly Due[], total: number): DayChange[] {
  const percent = Math.round((total / sumOf(runs.map(({ session }) => session.km)) - 1) * 100)
  const share = percent > 0 ? `加${percent}%` : `减${-percent}%`
  // Nobody adds to the hard ones.
  const isFixed = ({ session }: Due) => percent > 0 && isHard(session)
  const made = new Map(
    runs.map((due) => {
      const details = due.session.plan.details!
      return [due, (isFixed(due) ? null : resized(details, share)) ?? details]
    }),
  )
  const longest = runs
    .filter(({ session }) => !isHard(session))
    .reduce<Due | null>((one, other) => (one && one.session.km >= other.session.km ? one : other), null)
  const rest = total - kmOf([...made.values()])
  const last = longest && made.get(longest)!
  const settled = last && resized(last, `改成${Math.round(kmOf([last]) + rest)}公里`)
  if (settled) made.set(longest!, settled)
  return instead(glance, runs, (due) => made.get(due)!)
}

/** With warming up there is no time left for anything fast. */
const LEAST_FOR_HARD = 45
const inTime = (glance: Glance, { session }: Due, minutes: number) =>
  isHard(session) && minutes <= LEAST_FOR_HARD
    ? easyRun(glance, minutes)
    : within(session.plan.details!, minutes)

/** Of one as much as is asked, of several a little of each */
function sized(glance: Glance): DayChange[] {
  const question = glance.question.replaceAll(/\s/g, '')
  const runs = runsMeant(glance)
  const does = changeAsked(glance.question)
  const wantsMore = does === 'more'
  const [only] = runs
  const time = minutesNamed(question)
  if (only && runs.length === 1 && isHard(only.session) && time > 0 && time <= LEAST_FOR_HARD)
    return instead(glance, runs, () => easyRun(glance, time))
  // Who is hurt and says no amount runs half of it.
  const isOpen =
    does === 'less' &&
    /短|少|减|轻|太|缩|砍|不想|怕|累|难|跑不/.test(question) &&
    !/\d|[一两二三四五六七八九十半几]|多少|什么|慢|配速|冲刺|加速/.test(
      question.replace(
        /周[一二三四五六日]|一?点|(不想跑|跑不了|跑不完)\d+(公里)?|\d+(公里)?(?=太|有点)/g,
        '',
      ),
    )
  if (runs.length === 1 && isOpen && bodySituations.injured(glance))
    return instead(glance, runs, ({ session }) => resized(session.plan.details!, '减半'))
  if (runs.length === 1)
    return instead(glance, runs, ({ session }) => resized(session.plan.details!, question, wantsMore))
  const minutes = minutesNamed(question)
  if (minutes) return instead(glance, runs, (due) => inTime(glance, due, minutes))
  const total = totalWanted(runs, glance)
  if (total) return toTotal(glance, runs, total)
  const isMore = GROWS.test(question) || (wantsMore && !/减|少|短/.test(question))
  const share = shareNamed(question)
  const isEach = saysOfEach(glance) && /\d(?!号)|[一两三]公里/.test(withoutPeriods(question, glance.today))
  const percent = share && Math.round(Math.abs(share - 1) * 100)
  // 减点量, and then 再减一点: once more
  const ofEach = isEach
    ? question
    : percent
      ? `${share > 1 ? '加' : '减'}${percent}%`
      : glance.question
          .split(THEN)
          .map(() => (isMore ? '长一点' : '短一点'))
          .join(THEN)
  // Nobody adds to the hard ones.
  const wanted = isMore ? runs.filter(({ session }) => !isHard(session)) : runs
  return instead(glance, wanted, ({ session }) => resized(session.plan.details!, ofEach))
}

const SECONDS = /慢\D{0,2}?(\d+|[一二三四五六七八九十]+)秒/
const wantsSlower = (question: string) => /配速[^；]{0,8}(慢|低)/.test(question) || SECONDS.test(question)

/** 放慢 5": what is planned fast, by so many seconds a kilometre */
function slowed(glance: Glance): DayChange[] {
  const { question } = glance
  const seconds = numberIn((SECONDS.exec(question) ?? /慢\D{0,2}(\d+)/.exec(question))?.[1] ?? '5')
  const hard = runsMeant(glance).filter(({ session }) => isHard(session))
  return instead(glance, hard.length ? hard : runsMeant(glance), ({ session }) =>
    slowerBy(session.plan.details!, seconds),
  )
}

function eased(glance: Glance): DayChange[] {
  const { world, userId, question } = glance
  const own = wantsSlower(question) ? slowed(glance) : sized(glance)
  if (own.length) return own
  // 周三的课降点难度 leaves the other days alone.
  const runs = runsMeant(glance)
  return runs.length
    ? instead(glance, runs, ({ session }) => resized(session.plan.details!, '短一点'))
    : easierDays(world, userId)
}

/** The session that the question wants besides; nothing fast for who is hurt */
export const sessionWanted = once((glance) =>
  oneMore(glance, freeDayOf(glance), bodySituations.injured(glance) && !asksGentle(glance)),
)

function added(glance: Glance): DayChange[] {
  const { date, details } = sessionWanted(glance)
  return [changed(glance, date, [...detailsOn(glance, date), details])]
}

function changesOfOne(glance: Glance): DayChange[] {
  const { world, userId, question } = glance
  const { id } = scriptFor(question)
  if (id === 'recovery-week' || /恢复周|减量周/.test(question)) return easierDays(world, userId, true)
  const isTooMuch = bodySituations.injured(glance) && id === 'session-details'
  if (isTooMuch) {
    const move = plannedMove(glance)
    return move ? instead(glance, [move], () => sessionOf(glance, 'recovery')) : []
  }
  const does = changeAsked(question)
  if (does === 'ease') return eased(glance)
  if (does === 'free' || does === 'only') return instead(glance, sessionsMeant(glance), () => [])
  if (does === 'add') return added(glance)
  if (does === 'less' || does === 'more' || does === 'replace') {
    const dues = sessionsMeant(glance)
    const all = dues.filter(({ session }) => session.isRun)
    // 下周只想慢跑 leaves what is easy as it is.
    const fast = /慢慢?跑|轻松/.test(question) ? all.filter(({ session }) => isHard(session)) : []
    const runs = fast.length ? fast : all
    const isOfAll = does !== 'replace' && totalWanted(all, glance) !== null
    // Beside a run, strength stays.
    const replaced = isOfAll
      ? []
      : instead(glance, runs.length ? runs : dues, (due) => wantedInstead(glance, due))
    const isOpen = does === 'replace' && !/\d|[一两三]组|一半/.test(question)
    return replaced.length || isOpen ? replaced : sized(glance)
  }
  if (weeklyMove(glance)) return movedWeekly(glance)
  const swapped = swappedDays(glance)
  if (swapped) {
    const [one, other] = swapped
    return [changed(glance, one, detailsOn(glance, other)), changed(glance, other, detailsOn(glance, one))]
  }
  if (does === 'swap') return []
  const all = shifted(glance)
  return all.length ? all : moved(glance)
}

// ---- Several wishes at once ----

interface Day {
  before: readonly TrainSetDetails[]
  after: TrainSetDetails[]
}

/** On the days as the wishes before it have left them: what was moved is found where it is now. */
function apply(wish: readonly DayChange[], days: Map<DateKey, Day>) {
  const all = [...days.values()]
  const planned = new Set(all.flatMap(({ before }) => before))
  const arriving: [DateKey, TrainSetDetails][] = []
  for (const { date, before, after } of wish) {
    const made = after.filter((one) => !planned.has(one))
    for (const one of before.filter((other) => !after.includes(other))) {
      const place = all.find((day) => day.after.includes(one))
      // What was made of it stands where it stood.
      place?.after.splice(place.after.indexOf(one), 1, ...made.splice(0, 1))
    }
    const arrived = after.filter((one) => planned.has(one) && !before.includes(one))
    arriving.push(...[...made, ...arrived].map((one): [DateKey, TrainSetDetails] => [date, one]))
  }
  for (const [date, one] of arriving) {
    const day = days.get(date)!
    // Where another has come already, it goes to the day that was emptied for that.
    const isTaken = day.after.some((other) => !day.before.includes(other))
    const emptied = isTaken && all.find(({ before, after }) => before.length > 0 && !after.length)
    ;(emptied || day).after.push(one)
  }
}

function together(wishes: readonly (readonly DayChange[])[]): DayChange[] {
  const days = new Map<DateKey, Day>()
  for (const { date, before } of wishes.flat()) days.set(date, { before, after: [...before] })
  for (const wish of wishes) apply(wish, days)
  return [...days].map(([date, day]) => ({ date, ...day }))
}

export const kmOf = (sets: readonly TrainSetDetails[]) =>
  sumOf(sets.map(({ trainTask }) => (trainTask ? treeDistanceKm(trainTask) : 0)))
const growthOf = (days: readonly DayChange[]) =>
  kmOf(days.flatMap(({ after }) => after)) - kmOf(days.flatMap(({ before }) => before))

/** Nobody who is hurt gets more to do, not by the way either. */
const isWise = (wish: Glance, days: readonly DayChange[]) =>
  !bodySituations.injured(wish) || changeAsked(wish.question) !== 'more' || growthOf(days) <= 0

const togetherWise = (wishes: readonly Glance[]) =>
  together(
    wishes.flatMap((wish) => {
      const days = changesOfOne(wish)
      return isWise(wish, days) ? [days] : []
    }),
  )

const isSame = ({ before, after }: DayChange) =>
  before.length === after.length && before.every((one) => after.includes(one))

/** Null where nothing would change */
export const planChanges = once((glance): { reason: string; days: DayChange[] } | null => {
  const wishes = wishesIn(glance)
  const days = (wishes.length ? togetherWise(wishes) : changesOfOne(glance))
    .filter((day) => !isSame(day))
    .sort((a, b) => a.date.localeCompare(b.date))
  return days.length ? { reason: '', days } : null
})

// ---- In words ----

const growth = (glance: Glance) => growthOf(planChanges(glance)?.days ?? [])
/** Less than this nobody feels. */
const FELT_KM = 1

/** 周三的 4 × 2500 米和周四的上坡 7 × 300 米: what will wear out the legs on two days running, and didn't before */
export function clashInWords(glance: Glance, days: readonly DayChange[]): string | undefined {
  const pairsIn = (dues: readonly Due[]) => {
    const wearing = dues.filter(({ session }) => isHard(session) || isLong(session))
    return wearing.flatMap((one) => {
      const next = wearing.find(({ day }) => day === shiftDateKey(one.day, 1))
      return next ? { key: one.day, names: [one, next] } : []
    })
  }
  const known = new Set(pairsIn(ahead(glance)).map(({ key }) => key))
  const drafted = { sessions: [], changes: { reason: '', days } }
  const pair = pairsIn(aheadAsDrafted({ ...glance, drafted })).find(({ key }) => !known.has(key))
  return (
    pair &&
    spaced(
      pair.names.map(({ day, session }) => `${dayText(day, glance.today)}的${inWords(session)}`).join('和'),
    )
  )
}

const MOST_NAMED = 6
/** 周一、周三; of many only from when to when */
function namesOf(days: readonly DayChange[], today: DateKey): string {
  const names = days.map(({ date }) => dayText(date, today))
  return names.length > MOST_NAMED ? spaced(`${names[0]}到${names.at(-1)}`) : names.join('、')
}

export const planChangeSituations = {
  movesAll: (glance: Glance) => changeAsked(glance.question) === 'move' && shifted(glance).length > 0,
  wantsSlower: ({ question }: Glance) => wantsSlower(question),
  /** 还是四组, where there are four */
  staysSame: (glance: Glance) =>
    !planChanges(glance) &&
    sessionsMeant(glance).length === 1 &&
    /(改成|还是|就)\D{0,2}(\d|[一两二三四五六七八])/.test(glance.question),
  /** It becomes more, whatever it was asked for as: 4 组改 5 组 */
  grows: (glance: Glance) => growth(glance) > FELT_KM,
  shrinks: (glance: Glance) => planChanges(glance) !== null && growth(glance) <= FELT_KM,
}

/** 周三歇，周四是 4 × 2500 米 */
const daysInWords = (glance: Glance, days: readonly DayChange[]) =>
  spaced(
    days
      .map(({ date, after }) => {
        const names = after.map((details) => detailsInWords(glance, details)).join('加')
        return `${dayText(date, glance.today)}${names ? `是${names}` : '歇'}`
      })
      .join('，'),
  )

/** Of several wishes the one that nothing comes of, and why */
function missedOf(glance: Glance): string | null {
  const missed = wishMissed(glance)
  if (missed) return kindFigures(missed).missed ?? null
  const unwise = wishesIn(glance).find((wish) => !isWise(wish, changesOfOne(wish)))
  const [due] = unwise ? sessionsMeant(unwise) : []
  return due ? `${dayText(due.day, glance.today)}先不加量，伤还没好` : null
}

/** What came in its place; where the name stays, how far it is now */
function newInWords(glance: Glance, days: readonly DayChange[]): string | undefined {
  const [made] = days.flatMap(({ before, after }) => after.filter((one) => !before.includes(one)))
  if (!made) return undefined
  const name = detailsInWords(glance, made)
  const stood = days.flatMap(({ before }) => before).find((one) => detailsInWords(glance, one) === name)
  const wanted = paceWanted(glance.question) ?? racePaceWanted(glance)
  const isOther = SECONDS.test(glance.question) || (stood && stood.paceRange !== made.paceRange)
  const pace = wanted ? paceText(wanted) : isOther ? formatPaceText(made.paceRange) : ''
  const km = stood && !name.includes('公里') ? `，共 ${shortNumber(kmOf([made]))} 公里` : ''
  const warmup = WARMUP_MORE.test(glance.question) && sessionFacts(made).warmup
  return `${name}${km}${pace ? `，配速 ${pace}` : ''}${warmup ? `，热身 ${quantityText(warmup)}` : ''}`
}

/** 明天晚上, where it says so */
const hourNamed = (glance: Glance) =>
  changeAsked(glance.question) === 'add'
    ? (/早上|上午|中午|下午|傍晚|晚上/.exec(glance.question)?.[0] ?? '')
    : ''

/** What is planned already where one more comes */
function runThere(glance: Glance, days: readonly DayChange[]): string | undefined {
  const run = days.flatMap(({ before }) => before).find(({ activityType }) => activityType === 'RUN')
  const isRun = days.some(({ before, after }) =>
    after.some((one) => !before.includes(one) && one.activityType === 'RUN'),
  )
  return run && isRun && changeAsked(glance.question) === 'add' ? detailsInWords(glance, run) : undefined
}

/** What was there, what comes instead, and the kilometres of both */
export function changeFigures(glance: Glance) {
  const changes = planChanges(glance)
  const isWritten = !changes && changeAsked(glance.question) !== null && /\d/.test(glance.question)
  if (isWritten) return { wanted: detailsInWords(glance, sessionWanted(glance).details) }
  if (!changes) return {}
  const { days } = changes
  const isSeveral = wishesIn(glance).length > 0
  const weekly = weeklyMove(glance)
  return {
    days: namesOf(days, glance.today) + hourNamed(glance),
    clash: clashInWords(glance, days),
    missed: missedOf(glance),
    minutes:
      days.length > 1 && changeAsked(glance.question) === 'less' ? minutesNamed(glance.question) : null,
    late: weekly?.late && `${dayText(weekly.late.day, glance.today)}的${inWords(weekly.late.session)}`,
    count: days.length,
    taken: runThere(glance, days),
    before: shortNumber(kmOf(days.flatMap(({ before }) => before))),
    after: shortNumber(kmOf(days.flatMap(({ after }) => after))),
    now: isSeveral ? daysInWords(glance, days) : (weekly?.name ?? newInWords(glance, days)),
  }
}
