import { sumOf } from '../../src/lib/checks.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { thresholdToday } from '../figures/ability.ts'
import { bodySituations } from '../figures/body.ts'
import { once, type Glance } from '../figures/glance.ts'
import { isHard, type Due } from '../figures/plan.ts'
import { dayText, shortNumber } from '../figures/words.ts'
import { easierDays } from '../plans/adaptive.ts'
import { adjusted } from '../plans/single.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { openSessionsOn, type DayChange } from '../plans/day-changes.ts'
import { sessionDetails } from '../runs/planned.ts'
import { sessionFor, type Session, type SessionKind } from '../runs/sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { changeAsked } from './reading/change.ts'
import { scriptFor } from './scripts.ts'
import { longer, shorter } from './shorter.ts'
import { detailsInWords, plannedMove, sessionsMeant, swappedDays, weeklyMove } from './which-session.ts'

/** What becomes of the days that a question wants changed: as much as it asks for, and nothing else */

const ANY_THRESHOLD = 330
export const thresholdOf = (glance: Glance) => thresholdToday(glance) ?? ANY_THRESHOLD

const sessionOf = (glance: Glance, kind: SessionKind): TrainSetDetails =>
  sessionDetails(
    sessionFor(kind, { weekKm: 50, week: 0, threshold: thresholdOf(glance) }),
    thresholdOf(glance),
    0,
  )

// ---- Days as they stand, and with something in a session's place ----

const openOn = ({ world, userId }: Glance, day: DateKey) => openSessionsOn(diaryOf(world, userId), day)
const detailsOn = (glance: Glance, day: DateKey): TrainSetDetails[] =>
  openOn(glance, day).flatMap(({ details }) => details ?? [])

const changed = (glance: Glance, date: DateKey, after: readonly TrainSetDetails[]): DayChange => ({
  date,
  before: detailsOn(glance, date),
  after,
})

/** The day's others stay as they are. */
function instead(
  glance: Glance,
  dues: readonly Due[],
  detailsFor: (due: Due) => TrainSetDetails | null,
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

// ---- Another session in its place ----

const MINUTES = 45

/** By the clock, as a bicycle or a pool has it */
function timed(glance: Glance, sport: string, name: string, minutes: number): TrainSetDetails {
  const session: Session = {
    kind: 'ride',
    sport: 'RIDE',
    name: `${name} ${minutes} 分钟`,
    purpose: '有氧交叉训练',
    description: '不疼的力度，能整句说话。',
    category: '有氧',
    parts: [{ role: 'WORK', effort: 0.74, seconds: minutes * 60 }],
  }
  return { ...sessionDetails(session, thresholdOf(glance), 0), activityType: sport }
}

const OTHERS: [asked: RegExp, sport: string, name: string][] = [
  [/骑|单车/, 'RIDE', '骑行'],
  [/游泳|游/, 'SWIM', '游泳'],
  [/椭圆/, 'WALK', '椭圆机'],
  [/瑜伽|普拉提|拉伸/, 'STRENGTH', '瑜伽'],
  [/(?<!跑)走(?!跑)|徒步/, 'WALK', '快走'],
]
const RUNS: [asked: RegExp, kind: SessionKind][] = [
  [/力量/, 'strength'],
  [/节奏|阈值/, 'tempo'],
  [/长距离|长跑/, 'long'],
  [/坡/, 'hills'],
  [/恢复/, 'recovery'],
  [/慢跑|轻松|有氧|跑步/, 'easy'],
  [/间歇/, 'intervals'],
]

/** 6 × 800 米, at the pace of intervals */
export function repeatsOf(glance: Glance, times: number, metres: number): TrainSetDetails {
  const session = sessionFor('intervals', { weekKm: 50, week: 0, threshold: thresholdOf(glance) })
  const [warmup, reps, cooldown] = session.parts as [
    Session['parts'][0],
    Extract<Session['parts'][0], { times: number }>,
    Session['parts'][0],
  ]
  const [work, jog] = reps.steps
  const steps = [{ ...work!, metres }, jog!]
  return sessionDetails(
    { ...session, name: `${times} × ${metres} 米`, parts: [warmup, { times, steps }, cooldown] },
    thresholdOf(glance),
    0,
  )
}

/** A ride or a swim, where the question asks for one */
export function otherSport(glance: Glance, wanted = glance.question): TrainSetDetails | null {
  const other = OTHERS.find(([asked]) => asked.test(wanted))
  return other ? timed(glance, other[1], other[2], minutesIn(wanted) || MINUTES) : null
}

type Step = Extract<Session['parts'][number], { role: string }>

/** By its kilometres or by the clock */
function easyRun(glance: Glance, kind: SessionKind, km: number, minutes: number): TrainSetDetails {
  const threshold = thresholdOf(glance)
  const run = sessionFor(kind, { weekKm: 50, week: 0, threshold })
  const [{ metres: _, ...step }] = run.parts as [Step]
  const part = km ? { ...step, metres: km * 1000 } : { ...step, seconds: minutes * 60 }
  const name = km ? `轻松跑 ${km} 公里` : `轻松跑 ${minutes} 分钟`
  return sessionDetails({ ...run, name, parts: [part] }, threshold, 0)
}

const minutesIn = (text: string) =>
  Number(/(\d+)\s*分钟/.exec(text)?.[1]) || (/(1|一)个?小时/.test(text) ? 60 : 0)

/** What stands behind 换成; null where that is no session */
function wantedInstead(glance: Glance, { session }: Due): TrainSetDetails | null {
  const [, wanted = ''] = /(?:换|改|变|替换)(?:[成为做跑]|个)\s*(.+)/.exec(glance.question) ?? []
  const [, times, metres] = /(\d+)\s*[×xX*乘]\s*(\d+)/.exec(wanted) ?? []
  if (times && metres) return repeatsOf(glance, Number(times), Number(metres))
  // 换成 800 米 leaves as many as there were.
  const [, length] = /(\d{3,4})\s*米?/.exec(wanted) ?? []
  const [, count] = /^(\d+) ×/.exec(session.name) ?? []
  if (length && count) return repeatsOf(glance, Number(count), Number(length))
  const other = otherSport(glance, wanted)
  if (other) return other
  const kind = RUNS.find(([asked]) => asked.test(wanted))?.[1]
  if (!kind) return null
  const km = Number(/(\d+(?:\.\d+)?)\s*公里/.exec(wanted)?.[1]) || 0
  const minutes = minutesIn(wanted)
  const isEasy = kind === 'easy' || kind === 'recovery'
  return isEasy && (km || minutes) ? easyRun(glance, kind, km, minutes) : sessionOf(glance, kind)
}

// ---- By what is asked ----

interface Changes {
  reason: string
  days: DayChange[]
}

/** All that the question means of the day goes along. */
function moved(glance: Glance): DayChange[] {
  const move = plannedMove(glance)
  if (!move?.to) return []
  const { day, to, session, trades } = move
  const going = new Set(
    [session, ...sessionsMeant(glance).map((due) => due.session)].map(({ plan }) => plan.id),
  )
  const staying = openOn(glance, day).filter(({ id }) => !going.has(id))
  const there = openOn(glance, to)
  const leaving = trades ? there.filter(({ details }) => details?.activityType === 'RUN') : []
  const detailsIn = (sets: typeof there) => sets.flatMap(({ details }) => details ?? [])
  return [
    changed(glance, day, detailsIn([...leaving, ...staying])),
    changed(
      glance,
      to,
      detailsIn([
        ...openOn(glance, day).filter(({ id }) => going.has(id)),
        ...there.filter((one) => !leaving.includes(one)),
      ]),
    ),
  ]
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

/** Of one as much as is asked, of several a little of each */
function resized(glance: Glance, size: typeof shorter): DayChange[] {
  const { question } = glance
  const runs = runsMeant(glance)
  const isLess = size === shorter
  const [share] = /\d+%/.exec(question) ?? []
  const ofEach = isLess ? (share ? `减${share}` : '短一点') : '长一点'
  if (runs.length === 1 && /\d\s*(公里|组|分钟)|[一两半]个?小时|一半|[到成]\s*\d/.test(question)) {
    // 4 组改 5 组 asks for more, whatever word it has.
    const sizeOf = (details: TrainSetDetails) => size(details, question) ?? longer(details, question)
    return instead(glance, runs, ({ session }) => sizeOf(session.plan.details!))
  }
  // Nobody adds to the hard ones.
  const wanted = runs.length > 1 && !isLess ? runs.filter(({ session }) => !isHard(session)) : runs
  return instead(glance, wanted, ({ session }) => size(session.plan.details!, ofEach))
}

const wantsSlower = (question: string) => /配速.{0,6}慢/.test(question)

/** 放慢 5": what is planned fast, by so many seconds a kilometre */
function slowed(glance: Glance): DayChange[] {
  const seconds = Number(/慢\D{0,2}(\d+)/.exec(glance.question)?.[1] ?? 5)
  const slower = (_: string, minutes: string, rest: string) =>
    formatClockDuration(Number(minutes) * 60 + Number(rest) + seconds)
  const hard = runsMeant(glance).filter(({ session }) => isHard(session))
  return instead(glance, hard.length ? hard : runsMeant(glance), ({ session: { plan } }) => {
    const paceRange = plan.details?.paceRange?.replaceAll(/(\d+)[':](\d\d)/g, slower)
    return paceRange ? adjusted(plan.details!, { paceRange }) : null
  })
}

function changesBy(glance: Glance): DayChange[] {
  const { world, userId, question } = glance
  const { id } = scriptFor(question)
  if (id === 'recovery-week') return easierDays(world, userId, true)
  if (id === 'lighten-week') {
    const own = wantsSlower(question) ? slowed(glance) : resized(glance, shorter)
    return own.length ? own : easierDays(world, userId)
  }
  const isTooMuch = bodySituations.injured(glance) && id === 'session-details'
  if (isTooMuch) {
    const move = plannedMove(glance)
    return move ? instead(glance, [move], () => sessionOf(glance, 'recovery')) : []
  }
  if (weeklyMove(glance)) return movedWeekly(glance)
  const swapped = swappedDays(glance)
  if (swapped) {
    const [one, other] = swapped
    return [changed(glance, one, detailsOn(glance, other)), changed(glance, other, detailsOn(glance, one))]
  }
  const does = changeAsked(question)
  if (does === 'less') return resized(glance, shorter)
  if (does === 'more') return resized(glance, longer)
  if (does === 'replace') return instead(glance, sessionsMeant(glance), (due) => wantedInstead(glance, due))
  return moved(glance)
}

/** Null where nothing would change */
export const planChanges = once((glance): Changes | null => {
  const days = changesBy(glance).sort((a, b) => a.date.localeCompare(b.date))
  return days.length ? { reason: '', days } : null
})

// ---- In words ----

const kmOf = (sets: readonly TrainSetDetails[]) =>
  sumOf(sets.map(({ trainTask }) => (trainTask ? treeDistanceKm(trainTask) : 0)))

export const planChangeSituations = {
  wantsSlower: ({ question }: Glance) => wantsSlower(question),
  /** It becomes more, though it was asked for as a change: 4 组改 5 组 */
  grows(glance: Glance) {
    const { days = [] } = planChanges(glance) ?? {}
    return kmOf(days.flatMap(({ after }) => after)) > kmOf(days.flatMap(({ before }) => before))
  },
}

/** What was there, what comes instead, and the kilometres of both */
export function changeFigures(glance: Glance) {
  const changes = planChanges(glance)
  const [due] = sessionsMeant(glance)
  if (!changes || !due) return {}
  const { days } = changes
  const names = (dates: readonly DayChange[]) =>
    dates.map(({ date }) => dayText(date, glance.today)).join('、')
  const own = due.session.plan.details?.name
  const now = days.find(({ date }) => date === due.day)?.after.find(({ name }) => name !== own)
  return {
    days: names(days),
    count: days.length,
    before: shortNumber(kmOf(days.flatMap(({ before }) => before))),
    after: shortNumber(kmOf(days.flatMap(({ after }) => after))),
    now: now && detailsInWords(glance, due, now),
  }
}
