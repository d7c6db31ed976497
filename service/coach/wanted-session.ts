import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { forecastOver, thresholdToday } from '../figures/ability.ts'
import { bodySituations } from '../figures/body.ts'
import { runsOfDays, type Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'
import { clockIn } from '../figures/question.ts'
import { isHard, type Due } from '../figures/plan.ts'
import { nextRace } from '../figures/races.ts'
import { numberIn } from '../figures/words.ts'
import type { DraftedSession } from '../plans/draft.ts'
import { singleSession } from '../plans/single.ts'
import { sessionDetails } from '../runs/planned.ts'
import { sessionFor, type Session, type SessionKind } from '../runs/sessions.ts'
import { doesOf, type Hour } from './reading/change.ts'
import { WARMUP_MORE } from './reading/pace.ts'
import { minutesNamed, paceWanted, resized, stridesNamed } from './resized.ts'

/** A session that a question names: another one in place of what is planned, or one more */

const ANY_THRESHOLD = 330
const ANY_WEEK_KM = 50
export const thresholdOf = (glance: Glance) => thresholdToday(glance) ?? ANY_THRESHOLD

/** Nothing that bends a sore knee under a load */
const LYING_DOWN = {
  name: '核心与臀',
  purpose: '核心与臀',
  exercises: [
    { name: '臀桥', sets: 3, reps: 12, restSeconds: 60 },
    { name: '平板支撑', sets: 3, holdSeconds: 40, restSeconds: 45 },
    { name: '侧平板支撑', sets: 3, holdSeconds: 30, restSeconds: 45 },
  ],
}

export function sessionOf(glance: Glance, kind: SessionKind): TrainSetDetails {
  const threshold = thresholdOf(glance)
  const session = sessionFor(kind, { weekKm: ANY_WEEK_KM, week: 0, threshold })
  const isSparing = kind === 'strength' && bodySituations.injured(glance)
  return sessionDetails(isSparing ? { ...session, ...LYING_DOWN } : session, threshold, 0)
}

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

/** Without a name it is called as it was asked for. */
const OTHERS: [asked: RegExp, sport: string, name: string][] = [
  [/骑|单车/, 'RIDE', '骑行'],
  [/游泳|游/, 'SWIM', '游泳'],
  [/椭圆/, 'WALK', '椭圆机'],
  [/瑜伽|普拉提|拉伸/, 'STRENGTH', ''],
  [/(?<!跑)走(?!跑|回|不)|徒步|散步/, 'WALK', '快走'],
  [/爬山|登山/, 'WALK', '爬山'],
  [/(羽毛|足|篮|网|乒乓)球|打球|跳绳|划船/, 'OTHER', ''],
]
const RUNS: [asked: RegExp, kind: SessionKind][] = [
  [/力量|核心/, 'strength'],
  [/节奏|阈值/, 'tempo'],
  [/长距离|长跑/, 'long'],
  [/坡(?!.*平[路地])/, 'hills'],
  [/恢复/, 'recovery'],
  [/慢跑|轻松|有氧|随便跑|跑跑|跑步|走跑|跑走|平路|平地|公路/, 'easy'],
  [/间歇|速度/, 'intervals'],
]

/** 6 × 800 米, at the pace of intervals */
function repeatsOf(glance: Glance, times: number, metres: number): TrainSetDetails {
  const session = sessionFor('intervals', { weekKm: ANY_WEEK_KM, week: 0, threshold: thresholdOf(glance) })
  const [warmup, reps, cooldown] = session.parts as [
    Session['parts'][0],
    Extract<Session['parts'][0], { times: number }>,
    Session['parts'][0],
  ]
  const [work, jog] = reps.steps
  const own = { times, steps: [{ ...work!, metres }, jog!] }
  const detailsWith = (parts: Session['parts']) =>
    sessionDetails({ ...session, name: `${times} × ${metres} 米`, parts }, thresholdOf(glance), 0)
  // As fast as the repeats, however far the warming up is
  const { paceRange } = detailsWith([own])
  return { ...detailsWith([warmup, own, cooldown]), paceRange }
}

/** A ride or a swim, where the question asks for one */
export function otherSport(glance: Glance, wanted = glance.question): TrainSetDetails | null {
  const other = OTHERS.find(([asked]) => asked.test(wanted))
  if (!other) return null
  const [asked, sport, name] = other
  return timed(glance, sport, name || asked.exec(wanted)![0], minutesNamed(wanted) || MINUTES)
}

const HALF_MARATHON = 21
const MARATHON = 42.195
/** 除了周三都行, 周三之外: no day for it */
const REFUSED_DAYS =
  /除了?(周[一二三四五六日天][、和,，]?)+(早上|晚上)?|(周[一二三四五六日天][、和,，]?)+(早上|晚上)?(之外|以外|除外|不行|没空|不能|有事)/g
/** 拉个 25 */
const BARE_KM = /(跑|拉|来)个?\s*([1-4]\d)(?![\d分:：米组个点号公×xX*]|\s*[分米组个公×xX*])/
const kmNamed = (text: string): number | undefined => {
  const [, told] = /(\d+(?:\.\d+)?|[一两])\s*公里/.exec(text) ?? []
  return told ? numberIn(told) : undefined
}

/** In place of what is fast, where there is no time for it */
export const easyRun = (glance: Glance, minutes: number): TrainSetDetails =>
  runNamed(glance, `${minutes}分钟轻松跑`).details

/** 马配: what the next marathon is run for, else what the runner could run one at */
function racePaceWanted(glance: Glance): number | null {
  const half = /半马的?配速/.test(glance.question) && forecastOver(glance, HALF_MARATHON)
  if (half) return Math.round(half / HALF_MARATHON)
  if (!/马配|(全马|马拉松|比赛|目标)的?配速/.test(glance.question)) return null
  const race = nextRace(glance)
  const isMarathon = race !== null && race.km > HALF_MARATHON + 1
  const wanted = isMarathon ? race.wanted || race.forecast : forecastOver(glance, MARATHON)
  return wanted ? Math.round(wanted / (isMarathon ? race.km : MARATHON)) : null
}

/** 测个 10 公里: as fast as the runner can */
function testPace(glance: Glance, question: string): number | null {
  const km = /测/.test(question) ? kmNamed(question) : undefined
  const forecast = km && forecastOver(glance, km)
  return forecast ? Math.round(forecast / km) : null
}

/** As long and as fast as it says */
function runNamed(glance: Glance, asked: string): DraftedSession {
  const { today } = glance
  const [, more] = WARMUP_MORE.exec(asked) ?? []
  const racePace = racePaceWanted(glance)
  const km = kmNamed(asked.replace(WARMUP_MORE, ''))
  const isPlain = racePace && !/节奏|间歇|组|[×xX*]|长/.test(asked)
  const question = isPlain
    ? km
      ? `${km}公里轻松跑`
      : '节奏跑'
    : asked.replace('核心', '力量').replace(WARMUP_MORE, '')
  return singleSession({
    question,
    today,
    km: kmNamed(question),
    pace: paceWanted(question) ?? racePace ?? testPace(glance, question),
    strides: stridesNamed(question),
    minutes: minutesNamed(question) || undefined,
    warmupKm: more ? numberIn(more) : 0,
    weekKm: 60,
    threshold: thresholdOf(glance),
  })
}

const SHORT_METRES = 200
/** 6 组 800 */
function repeatsNamed(glance: Glance, text: string): TrainSetDetails | null {
  const [, times, metres] = /(\d+)\s*(?:组|个|次|[×xX*乘])\s*(\d{3,4})(?!\d|公里)/.exec(text) ?? []
  return times && Number(metres) > SHORT_METRES ? repeatsOf(glance, Number(times), Number(metres)) : null
}

/** Of a run whoever is hurt gets no more than half. */
const mostOf = (glance: Glance, { session }: Due): number =>
  Math.max(1, Math.floor(bodySituations.injured(glance) ? session.km / 2 : session.km))

/** In place of what is as easy already nothing, and nothing longer than what stands there */
function easierThan(glance: Glance, due: Due, kind: 'easy' | 'recovery'): TrainSetDetails | null {
  const { session } = due
  const made = sessionOf(glance, kind)
  if (!session.isRun) return made
  const isPlain = !isHard(session) && !/长距离|长跑| \+ /.test(session.name)
  if (isPlain && (kind === 'easy' || session.name.includes('恢复'))) return null
  const km = mostOf(glance, due)
  return session.km >= 1 && sessionFacts(made).km > km ? resized(made, `改成${km}公里`) : made
}

/** 换个轻松的 */
const GENTLER = /换.{0,3}(轻松|简单|容易)|来.{0,2}(轻松|简单|容易)|(别|不要)[^不]{0,5}(难|累|重|狠|猛|硬)/

/** What stands behind 换成; null where that is no session */
export function wantedInstead(glance: Glance, due: Due): TrainSetDetails | null {
  const { session } = due
  // 用骑车代替
  const question = glance.question
    // 都少跑两公里，长跑别动
    .replaceAll(/[，,\s][^，,\s]{1,6}(别动|不动|照旧|不变)/g, '')
    .replace(/[用拿](\p{Script=Han}{2,5}?)(代替|顶替?|抵|替)/u, '换成$1')
  // On a treadmill it stays what it is, but for hills and strides.
  const isOutside = /坡| \+ /.test(session.name)
  if (/跑步机(?!.{0,3}坏)/.test(question))
    return isOutside ? runNamed(glance, `${mostOf(glance, due)}公里轻松跑`).details : null
  if (/换个(时间|日子|天)/.test(question)) return null
  const [, wanted = ''] =
    /(?:换|改|变|替换|只跑|就跑|就去|只|都)(?:[成为做跑到]|个)?\s*(.+)/.exec(question) ??
    // 骑一小时顶掉, 每周三固定骑车
    /(?<!不)想(?:练|做|去)?((?:力量|核心|骑|游泳|瑜伽|走走).*)/.exec(question) ??
    (doesOf(glance) === 'replace' ? /((?:骑|游|快走|瑜伽|椭圆|慢跑|单车).*)/.exec(question) : null) ??
    []
  // 周五那堂能在家做吗
  if (!wanted && doesOf(glance) !== 'more' && /在家|屋里/.test(question)) return sessionOf(glance, 'strength')
  const repeats = repeatsNamed(glance, wanted)
  if (repeats) return repeats
  // 换成 800 米 leaves as many as there were.
  const [, length] = /(?<![\d.])(\d{3,4})\s*(?:米|的|[吧行可]|$)/.exec(wanted) ?? []
  const [, count] = /(\d+)\s*[组个]/.exec(wanted) ?? /^(\d+) ×/.exec(session.name) ?? []
  if (length && count && Number(length) > SHORT_METRES)
    return repeatsOf(glance, Number(count), Number(length))
  // 周三改跑 10 公里 is a run as it is, in place of repeats.
  if (/^\d+ ×|坡/.test(session.name) && /^跑?个?\d+(\.\d+)?公里/.test(wanted) && !/组|个/.test(wanted))
    return runNamed(glance, `${wanted}轻松跑`).details
  // 5 公里加拉伸 is a run.
  const other = /\d公里/.test(wanted) ? null : otherSport(glance, wanted)
  if (other) return other
  if (/加速跑|冲刺|大步/.test(wanted)) return runNamed(glance, '6公里轻松跑 6组100米').details
  const kind = RUNS.find(([asked]) => asked.test(wanted))?.[1]
  if (!kind) return GENTLER.test(question) ? easierThan(glance, due, 'easy') : null
  if (kind !== 'easy' && kind !== 'recovery') return sessionOf(glance, kind)
  const isMeasured = kmNamed(wanted) || minutesNamed(wanted)
  return isMeasured ? runNamed(glance, `${wanted}轻松`).details : easierThan(glance, due, kind)
}

const KIND_NAMED = /马配|配速跑|间歇|节奏|阈值|强度|坡|长距离|长跑|力量|核心|重复|测试|恢复|慢跑|轻松|有氧/

const SAYS_RUN = /公里|分钟|小时|慢跑|轻松|间歇|力量|骑|游泳|长距离|节奏|恢复/

/** 挪到晚上, but not 早上起不来 */
const HOURS = /(晚上|今晚|明晚|傍晚|下午|中午|下班|夜里)|(早上|上午|明早|一早|早起|\D早(?=[六七八]点))/g
const NO_HOUR =
  /^[^\s，,]{0,3}(起不来|跑不了|出不去|来不及|没空|没时间|(?<!行)不行|不想|有[个事会课饭]|要|太|开会|加班|冷|热)/

/** 别给我排早上的课 */
const REFUSED_HALF =
  /(?:别|不要|(?<!想)不想|(?<!能)不能|受不了)[^，。]{0,5}?(?:(早上|上午|早起)|(晚上|下午|傍晚))/

/** Of several the last on which somebody can */
export function slotNamed(question: string): 'AM' | 'PM' | null {
  const refused = REFUSED_HALF.exec(question)
  const last = [...question.matchAll(HOURS)]
    .filter(
      ({ index, 0: told }) => !NO_HOUR.test(question.slice(index + told.length).replace(/^的?课?都?/, '')),
    )
    .filter(({ index }) => !refused || index > refused.index + refused[0].length)
    .at(-1)
  if (last) return last[1] ? 'PM' : 'AM'
  if (refused) return refused[1] ? 'PM' : 'AM'
  // 晚上的课都跑不了
  const [, half] =
    /(早上|上午|晚上|下午)[^，。]{0,5}(起不来|跑不了|没空|没时间|出不去|不行|来不及)/.exec(question) ?? []
  return half ? (/晚|下/.test(half) ? 'AM' : 'PM') : null
}

/** From five on somebody runs before work, and before that nobody does. */
const FIRST_HOUR = 5
const LAST_HOUR = 9
/** 七点半, of a session in the evening, is 19:30. */
export function hourNamed(question: string, now?: string | null): Hour | null {
  const clock = clockIn(question)
  const part = slotNamed(question)
  if (!clock) return part && { slot: part, scheduledTime: null }
  const hour = Number(clock.slice(0, 2))
  const isLate = hour < FIRST_HOUR || (now === 'PM' && hour <= LAST_HOUR)
  const scheduledTime = !part && isLate ? `${hour + 12}${clock.slice(2)}` : clock
  const slot = scheduledTime < '12' ? 'AM' : 'PM'
  // 七点半才下班，早上做 names the hour of something else.
  return part && part !== slot ? { slot: part, scheduledTime: null } : { slot, scheduledTime }
}

/** One more, on the day that the question names or the one given */
export function oneMore(...given: Parameters<typeof oneMoreRun>): DraftedSession {
  const { date, details } = oneMoreRun(...given)
  return { date, details: { ...details, slot: slotNamed(given[0].question) ?? details.slot } }
}

function oneMoreRun(asking: Glance, free: string | undefined, isTooMuch: boolean): DraftedSession {
  const { today } = asking
  // A race that is run for training is an easy run.
  const question = asking.question
    .replace(/半马(?!的?配速)/, `${HALF_MARATHON}公里轻松跑`)
    .replace(BARE_KM, '$1$2公里轻松跑')
    .replace(/([个次])长的/, '$1长距离')
    .replace(REFUSED_DAYS, '')
  const glance = { ...asking, question }
  // 周三带完团，周四跑半小时: of several days the one on which the running is
  const saying = question
    .split(/[\s，,。；]+/)
    .find((part) => SAYS_RUN.test(part) && periodsIn(part, today, 'future').length > 0)
  const words = saying ?? question
  const named = periodsIn(words, today, 'future').find(({ to }) => to >= today)
  const tomorrow = shiftDateKey(today, 1)
  const inTime = named && named.from > tomorrow ? named.from : tomorrow
  // On a Saturday nobody calls that day 周六.
  const isNextWeek = named?.from === today && words.slice(named.at).startsWith('周')
  const ownDay = named?.of === 'day' ? shiftDateKey(named.from, isNextWeek ? 7 : 0) : undefined
  const date = ownDay ?? free ?? inTime
  const km = kmNamed(question.replace(WARMUP_MORE, ''))
  if (isTooMuch) return { ...runNamed(glance, `${km ? `${km}公里` : ''}慢跑`), date }
  const details = repeatsNamed(glance, question) ?? otherSport(glance)
  if (details) return { date, details }
  if (/力量|核心/.test(question) && !km && bodySituations.injured(glance))
    return { date, details: sessionOf(glance, 'strength') }
  const isNamed = KIND_NAMED.test(question) || km || minutesNamed(question)
  // Whoever names nothing wants to move, and nobody begins with anything fast.
  const usual = runsOfDays(glance, 28).length ? '轻松跑30分钟' : '走跑20分钟'
  const { details: run } = runNamed(glance, isNamed ? question : usual)
  const isNamedSo = km !== undefined && run.name?.includes(`${km} 公里`)
  const isLonger =
    km && !isNamedSo && !singleRepeatBlock(run.trainTask) && Math.abs(sessionFacts(run).km - km) > 1
  return { date, details: (isLonger && resized(run, `改成${km}公里`)) || run }
}
