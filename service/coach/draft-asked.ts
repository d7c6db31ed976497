/*
 * Turns a short question about a drafted plan into one or two finished sentences. askedOfDraft
 * strips the question, sums the kilometres of the changed days and hands everything to the teller
 * whose pattern in ASKED fits first. That teller may still return null, and then no later pattern
 * is tried. The sums in Drafted cover the changed days alone, while figures for a whole week are
 * worked out from the glance with the draft laid over it.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { bodySituations, injuryFigures } from '../figures/body.ts'
import { runsOfDays, type Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'
import { aheadAsDrafted, inWords, wholeAhead, type Due } from '../figures/plan.ts'
import { nextRace } from '../figures/races.ts'
import { dayText, shortNumber, spaced } from '../figures/words.ts'
import type { DayChange } from '../plans/day-changes.ts'
import { kilometresOf } from '../runs/activity.ts'
import { draftInWords, kmOf, nameOf } from './draft-told.ts'

/** What is asked about a draft itself: why so much less, what is left of the week, whether that is enough */

interface Drafted {
  glance: Glance
  /**
   * Without whitespace, so the patterns need not allow for it.
   */
  question: string
  /**
   * Not empty, which askedOfDraft checks: the helpers read the first day without a guard, and that
   * day decides which week is talked of.
   */
  days: readonly DayChange[]
  /** Kilometres of all that it changes */
  before: number
  after: number
}

/**
 * Null says that this teller has no fitting answer, for example why it is less when the draft adds
 * kilometres.
 */
type Teller = (drafted: Drafted) => string[] | null

// ---- The week, with what is drafted ----

interface Week {
  name: string
  before: number
  after: number
}

const kmIn = (dues: readonly Due[], monday: DateKey) =>
  sumOf(dues.filter(({ day }) => mondayOf(day) === monday).map(({ session }) => session.km))

const kmRun = (glance: Glance, days: number) =>
  sumOf(runsOfDays(glance, days).map(({ activity }) => kilometresOf(activity)))

/** What is left of the week of its first day, with what is drafted */
function leftOfWeek({ glance, days }: Drafted): Due[] {
  const monday = mondayOf(days[0]!.date)
  const drafted = { sessions: [], changes: { reason: '', days: [...days] } }
  // The copy of the glance carries exactly these days as its draft, in place of one it may hold
  // already. The caller's glance stays as it is.
  return aheadAsDrafted({ ...glance, drafted }).filter(({ day }) => mondayOf(day) === monday)
}

/** The week of the first day that it changes */
function weekOf(drafted: Drafted): Week {
  const { glance, days } = drafted
  const monday = mondayOf(days[0]!.date)
  const thisMonday = mondayOf(glance.today)
  // tooMuchTold compares this name with 这周 to decide whether runs already done count, so the
  // wording has to change in both places.
  const name = monday === thisMonday ? '这周' : monday === shiftDateKey(thisMonday, 7) ? '下周' : '那周'
  return {
    name,
    before: kmIn(wholeAhead(glance), monday),
    after: kmIn(leftOfWeek(drafted), monday),
  }
}

/** 这周还剩几堂 */
const countTold: Teller = (drafted) => {
  const left = leftOfWeek(drafted)
  const runs = left.filter(({ session }) => session.isRun).length
  return [`还剩 ${left.length} 堂，${runs} 堂是跑步。`, '点了上面的按钮才算数。']
}

/** 留哪三次 */
const keptTold: Teller = (drafted) => {
  const { today } = drafted.glance
  // Compared by object and not by content. A run with plan id 0 is kept only if its details are
  // one of the objects that stood before, so a moved run is listed and a newly made one is not.
  const stood = drafted.days.flatMap(({ before }) => before)
  const runs = leftOfWeek(drafted).filter(
    ({ session: { isRun, plan } }) => isRun && (plan.id !== 0 || stood.includes(plan.details!)),
  )
  const names = runs.map(({ day, session }) => `${dayText(day, today)}的${inWords(session)}`)
  return names.length ? [`留${names.join('、')}。`, '想换一堂，说一声。'] : null
}

const weekTold: Teller = (drafted) => {
  const { glance, question, days } = drafted
  const [asked] = periodsIn(question, glance.today, 'future')
  // 那周日呢 几公里
  const ofDay = asked?.of === 'day' ? days.find(({ date }) => date === asked.from) : undefined
  // A changed day that is asked for by name gets its own figures. A day of the same week that the
  // draft leaves alone falls through to the totals of the week.
  if (ofDay) {
    const [was, is] = [ofDay.before, ofDay.after].map((sets) => shortNumber(kmOf(sets)))
    const name = dayText(ofDay.date, glance.today)
    // The printed figures are compared, so a difference that would not show in them is told as
    // unchanged.
    return is === was ? [`${name}照旧，${is} 公里。`] : [`${name}${is} 公里，没改之前是 ${was} 公里。`]
  }
  // Another week than that of the draft is not answered from its figures.
  if (asked && mondayOf(asked.from) !== mondayOf(days[0]!.date)) return null
  const { name, before, after } = weekOf(drafted)
  return [
    `${name}还有 ${shortNumber(after)} 公里要跑，没改之前是 ${shortNumber(before)} 公里。`,
    '想再动，直接说哪天、几公里。',
  ]
}

// ---- Why, and whether that is right ----

const isLess = ({ before, after }: Drafted) => after < before

const whyTold: Teller = (drafted) => {
  const { glance } = drafted
  if (!isLess(drafted)) return null
  return bodySituations.injured(glance)
    ? [`${injuryFigures(glance).site}还没好，量小一点它才接得住。`, '连着两周跑完不疼，再一点点加回来。']
    : ['少跑一截，腿才缓得过来，能力也掉不了。', '嫌减多了，直接说几公里，我重新拟。']
}

const enoughTold: Teller = (drafted) => {
  if (!isLess(drafted)) return null
  const { name, after } = weekOf(drafted)
  // With nothing left to run, a sentence about 0 kilometres would read oddly, so the rest itself
  // is spoken of.
  const left = after ? `${name}还有 ${shortNumber(after)} 公里要跑` : '歇一周也掉不了多少'
  return bodySituations.injured(drafted.glance)
    ? [`不少，${left}，${injuryFigures(drafted.glance).site}没好，少一点正好。`]
    : [`不少，${left}，短一两次能力不掉。`]
}

/** So much more than usual is felt. */
const ROOM = 1.1
const MONTH = 28

/** 会不会太多, of what is added as of what is left out */
const tooMuchTold: Teller = (drafted) => {
  const { glance } = drafted
  // What only goes to another day is neither.
  if (Math.abs(drafted.after - drafted.before) < 1) return null
  const { name, after } = weekOf(drafted)
  if (isLess(drafted))
    return ['不多，少这几堂身体几乎没感觉。', `${name}还有 ${shortNumber(after)} 公里要跑。`]
  // An average over four weeks: 160 km in 28 days make 40 a week. With ROOM the limit is about 44,
  // so a week of 45 is called a bit much and one of 43 is not.
  const usual = kmRun(glance, MONTH) / (MONTH / 7)
  // In the current week the runs already done have to be added to what is still ahead, or late in
  // the week even a heavy one would look light.
  const whole = after + (name === '这周' ? kmRun(glance, weekdayIndex(glance.today) + 1) : 0)
  const weeks = `${name}一共 ${shortNumber(whole)} 公里，你平时一周 ${shortNumber(usual)} 公里`
  return whole > usual * ROOM ? [`有点多，${weeks}。`, '短一点更稳，直接说几公里。'] : [`不多，${weeks}。`]
}

const TAPER_DAYS = 21
const raceTold: Teller = (drafted) => {
  const race = nextRace(drafted.glance)
  if (!isLess(drafted)) return null
  if (!race) return ['不影响，少这几公里，跑的时候看不出来。']
  // The limit itself belongs to the last weeks: at 22 days the answer speaks of 3 weeks, rounded
  // down, at 21 it counts the days and calls less running normal.
  return race.days > TAPER_DAYS
    ? [`不影响，离${race.name}还有 ${Math.floor(race.days / 7)} 周，少这几公里看不出来。`]
    : [`不影响，离${race.name}只有 ${race.days} 天了，本来就该少跑。`]
}

const fitnessTold: Teller = (drafted) =>
  isLess(drafted) ? ['不会，少跑一两周几乎不掉，回来头两次慢一点就好。'] : null

// ---- What it has become ----

const amountTold: Teller = ({ glance, days, before, after }) => {
  // A session counts as made where it is not among those that stood on the same day, so one that
  // only moves counts on its new day.
  const made = days.flatMap((day) =>
    day.after.filter((one) => !day.before.includes(one)).map((details) => ({ day: day.date, details })),
  )
  const [only, another] = made
  if (only && !another) {
    const [name, km] = [nameOf(only), shortNumber(kmOf([only.details]))]
    // The total is left out where it is 0, as for sessions by the clock, and where the name
    // already gives kilometres.
    const whole = km === '0' || name.includes('公里') ? '' : `，一共 ${km} 公里`
    return [`${dayText(only.day, glance.today)}是${name}${whole}。`, '想再改，直接说个数。']
  }
  // Walks and runs by the clock have no kilometres.
  return made.length && after > 0
    ? [`从 ${shortNumber(before)} 公里到 ${shortNumber(after)} 公里。`, '想再改，直接说个数。']
    : null
}

/**
 * The first pattern is held against the question, the second against session names, and the first
 * fitting pair wins. Repeats are known by a name such as 4 × 2500 米, not by the word 间歇. The last
 * entry fits only an empty name, so a question about the others does not catch a named session.
 */
export const KINDS_STAYING: [asked: RegExp, name: RegExp][] = [
  [/长/, /长距离|长跑/],
  [/间歇/, /^\d+ ×/],
  [/坡/, /坡/],
  [/力量/, /力量|下肢|臀腿/],
  [/恢复/, /恢复/],
  [/冲刺|加速/, /100 米/],
  [/有氧/, /有氧/],
  [/别的|其[他它余]|剩下/, /^$/],
]

/** 长距离也减吗, 间歇还留着吗: what becomes of that kind */
const kindTold: Teller = ({ glance, question, days }) => {
  const kind = KINDS_STAYING.find(([asked]) => asked.test(question))?.[1]
  if (!kind) return null
  // The first day on which a session of that kind stood and does not stay as the same object.
  // Shortened, replaced and moved ones all qualify.
  const day = days.find(({ before, after }) =>
    before.some((one) => kind.test(one.name ?? '') && !after.includes(one)),
  )
  if (!day)
    return bodySituations.injured(glance)
      ? ['草案里没动它，照旧。', `不过${injuryFigures(glance).site}还没好，真跑的时候一半就回。`]
      : ['草案里没动它，照旧。']
  const isLeft = day.after.some((one) => kind.test(one.name ?? ''))
  // The verdict follows the wording. If 长距离 26 公里 becomes 长距离 18 公里, 还留着吗 gets 还在, and 也减吗 gets
  // 也改. If a session of another kind takes its place, the first gets 不留.
  const verdict = /留|还[在跑练要有]|照旧/.test(question) ? (isLeft ? '还在' : '不留') : '也改'
  const [first] = draftInWords([day], glance.today).split('，')
  return [`${verdict}，${first}。`, '想照旧，把那天的勾去掉。']
}

// ---- All of it ----

/** 减了哪些 */
const allTold: Teller = ({ glance, days }) => [
  `${draftInWords(days, glance.today)}。`,
  '哪一堂不想动，说一声。',
]

/** 为啥不用补 */
const noMakingUp: Teller = () => ['两堂挤到一起，腿缓不过来，比少一堂更容易伤。', '接着跑下一堂就好。']

/** 下周要多跑补上吗, but not 周四补上行不 */
const makeUpTold: Teller = ({ glance, question }) =>
  periodsIn(question, glance.today, 'future').some(({ of }) => of === 'day')
    ? null
    : ['不用补，接着跑下一堂。', '两堂挤到一起，比少一堂更容易伤。']

/**
 * Source text for three patterns in ASKED. A word that fits here still needs an entry in
 * KINDS_STAYING, or kindTold returns null.
 */
const KIND = '(长距离|长跑|长的|间歇|快的|强度|坡跑?|力量|恢复跑|节奏跑?|冲刺|加速跑?)'

/** The first that is asked for answers. */
const ASKED: readonly (readonly [asked: RegExp, tell: Teller])[] = [
  [
    /(为什么|为啥|怎么|凭什么|干嘛).{0,6}(减|少|短|砍|一半|不能(跑|练)|变成|改成|是\d|只有|才\d)|(减|少|短|砍).{0,4}(干嘛|为啥|为什么)/,
    whyTold,
  ],
  [
    /(一周|这周|下周|那周|每周|周跑?量).{0,10}(多少|几公里)|^(那|这样)?还?(剩|有)(下)?多少(公里)?[了呢啊]?$/,
    weekTold,
  ],
  [/(还剩|还有|一共|总共|剩下?)几[堂次节]/, countTold],
  [/留下?的?(是)?哪/, keptTold],
  [
    /备赛够|够备赛|影响.{0,6}(比赛|马拉松|全马|半马|成绩|备赛)|(比赛|马拉松|全马|半马|成绩).{0,4}影响/,
    raceTold,
  ],
  [
    /会不会.{0,3}(掉|退步|变慢|白练)|((?<![删去拿减])掉|退步|变慢|白练|下降).{0,4}[吗么]|(掉|影响)(体能|状态|能力|耐力)/,
    fitnessTold,
  ],
  [
    /^(只|就)?跑?\d+(公里)?够了?[吗不]|(太|这么|有点|偏)(少|短)(了|吧|吗|行|够|有用|没事)|(太|偏)少[？?]?$|^(那|这样|这么|这周|下周|一周|的|跑量|量)*够(轻|少|短)?了?(吗|不够?|么)$/,
    enoughTold,
  ],
  [/(为什么|为啥|怎么)(就)?(不用|不能|不)补/, noMakingUp],
  [new RegExp(`^那?${KIND}(变|改|减|缩|短)(成|到)?了?(多少|几|什么)`), kindTold],
  [/补(上|回来?|一下)?[吗么]|(要不要|用不用|需不需要|要|用).{0,6}补(上|回来?)?[吗么]?$/, makeUpTold],
  [
    /(减|改|动|删|拿掉|去掉|挪|少|歇|空)了?(哪些|哪[几两]?[天堂节个次])|(减|改|动)了(什么|啥)|[换改变]成了?(什么|啥)了|^(那|是|都)*哪[几两三]天[呢啊]?[？?]?$/,
    allTold,
  ],
  [new RegExp(`^(那|还要|还有|还得)*${KIND}[吗么呢？?]`), kindTold],
  [/^(那|这样|会不会|是不是|有点|[歇停减删少].天|\d+公里|\d+)*太(多|长|猛|累)了?[吧吗么？?]*$/, tooMuchTold],
  [
    /(减|改|缩|短|降|变)(成|到|为)了?(多少|几|多长|多远)|^那?(现在|改完|减完|总共|一共)(是|还有|跑)?(多少|多长|多远|几)/,
    amountTold,
  ],
  [
    new RegExp(
      `^(那|周.的?|这周的?|下周的?)*${KIND}(也|是不是也|会不会也)?(减|短|少|动|改|变|还留|留|还在|照旧|还跑|还练)(一点|着|了|不减|下)*[吗么不呢？?]`,
    ),
    kindTold,
  ],
]

/**
 * In characters, counted after the whitespace is gone. A longer message probably says more than
 * one thing, and a loose pattern could catch a part of it.
 */
const LONGEST = 20

/** Null where nobody asks about the draft */
export function askedOfDraft(glance: Glance, days: readonly DayChange[]): string[] | null {
  const question = glance.question.replaceAll(/\s/g, '')
  if (!days.length || question.length > LONGEST) return null
  const [before, after] = [days.flatMap((day) => day.before), days.flatMap((day) => day.after)].map(kmOf) as [
    number,
    number,
  ]
  // Only the first fit is asked, so a narrow pattern has to stand before a broader one that would
  // also match.
  const tell = ASKED.find(([asked]) => asked.test(question))?.[1]
  return tell?.({ glance, question, days, before, after })?.map(spaced) ?? null
}
