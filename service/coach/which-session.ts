import { daysBetween, mondayOf, shiftDateKey, type DateKey, weekdayIndex } from '../../src/lib/time.ts'
import { plannedSession } from '../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { once, type Glance } from '../figures/glance.ts'
import { nameQuoted } from '../figures/question.ts'
import { ahead, demand, inWords, isHard, isOfTeam, ownAhead, plansOn, type Due } from '../figures/plan.ts'
import { nextRace } from '../figures/races.ts'
import { dayText, numberIn, spaced } from '../figures/words.ts'
import { likelihoodOf } from './choosing.ts'
import { changeAsked, doesOf, type Does, wishOf } from './reading/change.ts'
import { lengthOf, periodsIn, withoutPeriods, type Period } from '../figures/periods.ts'
import { isDayOff } from './reading/day-off.ts'
import { daysSpared, withWeekdays } from './reading/week-wish.ts'
import { diaryOf } from '../training/diary.ts'
import { paceWanted } from './resized.ts'
import { hourNamed, thresholdOf } from './wanted-session.ts'

/** Which of the planned sessions a question is about, and what becomes of them */

// ---- The days that it names ----

/** 今天把明天的长跑跑了 means 把明天的长跑提前到今天. */
const DONE_EARLY = /(今天|今晚|明天)([^把，。]{0,6})把(.+?)(?:做|跑|练)(?:了|掉)/
/** 明天的长距离今天下午跑了算了 means it, too. */
const DONE_THEN =
  /((?:明[天早]|后天|周[一二三四五六日天]|\d+号)(?:的|那|长|间歇|坡|恢复|课)[^，。今明周]{0,6}?)[，\s]*我?((?:今天|今晚|今早|明天|明早|明晚|周[一二三四五六日天])(?:早上|上午|中午|下午|傍晚|晚上)?)(?:就|先|直接|一起|把[它他]){0,2}(?:跑|做|练)(?:了|掉|完)/
/** 周五的休息换到周四: what matters is the day that becomes free. */
const REST_MOVES = /\S*?休息日?(?:从周.)?(?:能不能|可以|给我|帮我)?[挪换改移调放]到/
const inOrder = (question: string) =>
  question
    .replace(DONE_EARLY, '$2把$3提前到$1')
    .replace(DONE_THEN, '把$1提前到$2')
    .replace(REST_MOVES, '休息')

/** 周五 in 提前到周五 is where a session goes, not where it stands. */
const WHERE_TO =
  /(?:(?<=[挪换改移调提前早晚迟延推放排合并补])[到成在]|(?<=(?<![别不])[放排])(?=周|明天|后天))([^，。；]+)/
/** 下周只有周二有空, 除了周末都没空 */
const KEEPS_NAMED =
  /(?<!不)只(有|能|剩|留|跑|想).{0,6}(周|明|后天)|就(周|明天|后天).{0,8}(能|有空|跑)|[能可]以?跑的只有|除了.*[周天].*(没|不|忙|加班|休|都要)|保留.*(周|明天|后天)|(其他|其余|别的).{0,4}(休|拿|删|取消|去掉|歇|推|挪|延|不(?!动|变|改|用|减))/
/** 元旦前后 */
const AROUND = /前后/

const MOST_KEPT_DAYS = 3
const EACH_WEEK =
  /(以后|往后|后面|今后)的?(每个?)?周|每个?周[一二三四五六日天]|从[^，。]{1,5}(起|开始)\S{0,3}周[一二三四五六日天]\S{0,3}(都|也|不|别)/
/** 以后别给我排力量了, 再也不跑坡了: as long as anything is planned */
const isForGood = (question: string) =>
  /以后(?!再说)|往后(?!推|挪|延|顺|移)|今后|从现在起|从今天起|再也不|从[^，。]{1,5}(起|开始)\S*(都|也|不|别)|别再(给我)?(排|安排)|一直(都)?(别|不)/.test(
    question,
  )
const FOR_EACH_WEEK: readonly (Does | null)[] = ['free', 'less', 'more', 'replace', 'time']
const isEachWeek = (question: string) =>
  EACH_WEEK.test(question) && FOR_EACH_WEEK.includes(changeAsked(question))
/** As far as anything is planned */
const WEEKS_AHEAD = Array.from({ length: 16 }, (_, week) => week)

/** 元旦前, 周三之前: from today on */
export const untilThen = (
  period: Period & { at: number; end: number },
  question: string,
  today: DateKey,
): Period =>
  // 元旦后再开始跑，前面的都删掉
  /^(之|以)?后再/.test(question.slice(period.end)) && /前面|之前/.test(question)
    ? { from: today, to: period.to, name: `${period.name}以前`, of: 'days' }
    : (partNamed(period, question) ?? daysBefore(period, question) ?? upTo(period, question, today))

/** 月底最后两天, 下周前两天 */
function partNamed(period: Period & { at: number; end: number }, question: string): Period | null {
  const [, side, count] =
    /^的?[，\s]*(前|头|开头|最后|末尾)([一两三四])天/.exec(question.slice(period.end)) ?? []
  if (!count || period.of === 'day') return null
  const days = numberIn(count) - 1
  return side === '最后' || side === '末尾'
    ? { ...period, from: shiftDateKey(period.to, -days), of: 'days' }
    : { ...period, to: shiftDateKey(period.from, days), of: 'days' }
}

/** 到下周三都得陪床, 请假到 15 号: where something goes has been taken out before */
const LASTS_TILL = /(?<![直达回赶找想听看见碰遇得])到$|一直到$/

/** 周日有比赛，前两天别排课 */
function daysBefore(period: Period & { at: number; end: number }, question: string): Period | null {
  const [, count] =
    /^[^，。]{0,8}[，\s]*前([一两三])天(?:都|就)?(?:别|不|歇|休|空)/.exec(question.slice(period.end)) ?? []
  return count
    ? {
        from: shiftDateKey(period.from, -numberIn(count)),
        to: shiftDateKey(period.from, -1),
        name: `前${count}天`,
        of: 'days',
      }
    : null
}

const upTo = (period: Period & { at: number; end: number }, question: string, today: DateKey): Period =>
  /^(之|以)?前(?![后一两])/.test(question.slice(period.end))
    ? { from: today, to: shiftDateKey(period.from, -1), name: `${period.name}前`, of: 'days' }
    : /^(早上?|[之以]后)?才(能|可以|有空|回|到家)/.test(question.slice(period.end)) && period.from > today
      ? { from: today, to: shiftDateKey(period.from, -1), name: `${period.name}前`, of: 'days' }
      : LASTS_TILL.test(question.slice(0, period.at)) ||
          /^晚上?才(能|可以|有空|回|到家)/.test(question.slice(period.end))
        ? { from: today, to: period.to, name: `到${period.name}`, of: 'days' }
        : period

/** 平时每天最多 40 分钟 leaves the weekends alone. */
const ONLY_WORKDAYS = /(平时|平日|平常|工作日|上班的?日子?)(?!一样|的?[量配水])/

export const daysMeant = once((glance): DateKey[] => {
  if (glance.wishes) {
    const added = glance.wishes.flatMap(({ does, to }) => (does === 'add' && to ? to : []))
    return [...new Set([...added, ...sessionsMeant(glance).map(({ day }) => day)])]
  }
  const days = daysNamedIn(glance)
  const { question, today } = glance
  const isOfWorkdays = ONLY_WORKDAYS.test(question) && !KEEPS_NAMED.test(question)
  // 平日最多半小时, 每次别超过一小时: of all the weeks that he looks at
  const isAnyWeek =
    !days.length &&
    (isOfWorkdays || /每[次天堂节周](?!都改|[一二三四五六日天末])/.test(question)) &&
    changeAsked(question) === 'less'
  const all = isAnyWeek ? datesFrom(shiftDateKey(today, 1), DAYS_LOOKED_AT) : days
  return isOfWorkdays && all.length > 1 ? all.filter((day) => weekdayIndex(day) < SATURDAY) : all
})

const SATURDAY = 5
const DAYS_LOOKED_AT = 28

/** 下周三起年假，一直到周日: from one to the other */
function stretchNamed(words: string, today: DateKey): DateKey[] | null {
  const [first, last, ...more] = periodsIn(words, today, 'future').filter(({ of }) => of === 'day')
  if (!first || !last || more.length || first.from < today) return null
  const between = words.slice(first.end, last.at)
  if (!/^(起|开始|就?走|出发)/.test(between) || !between.endsWith('到')) return null
  const days = daysBetween(first.from, last.from)
  return datesFrom(first.from, (days < 0 ? ((days % 7) + 7) % 7 : days) + 1)
}

/** So little speaks for a wish in what only says why. */
const ONLY_WHY = 0.2

/** 周三照跑, 腿留给周日 */
export const LEAVES_ALONE = /随意|随便|不限|没问题|照[旧常跑练]|不(要|用|能)?动|不变|别动|留着|留给/

/** 周一别练了，周日跑完肯定瘫; 月底交报告，30 号 31 号没空: the days that are meant, not those that say why */
function ofWishes<Named extends Period & { at: number; end: number }>(
  periods: Named[],
  words: string,
): Named[] {
  // 平日最多半小时，周末随意
  if (ONLY_WORKDAYS.test(words) && !KEEPS_NAMED.test(words))
    return periods.filter(({ at }) => !words.startsWith('周末', at))
  if (periods.length < 2 || /(其他|其余|别的)/.test(words)) return periods
  const isVague = ({ at, end }: Named) => /月底|最近|这段时间|^前/.test(words.slice(at, end))
  // 这两天嗓子冒烟，明天先跑一半
  const isWider = (one: Named) =>
    /^[这那]/.test(words.slice(one.at)) &&
    periods.some(
      (other) =>
        other !== one && other.from >= one.from && other.to <= one.to && lengthOf(other) < lengthOf(one),
    )
  const exact = periods.filter((period) => !isVague(period) && (KEEPS_NAMED.test(words) || !isWider(period)))
  const reasons = [...words.matchAll(/[^\s，,。；;！!]+/g)].filter(
    ([part]) => LEAVES_ALONE.test(part) || likelihoodOf(part, ({ does }) => does !== undefined) < ONLY_WHY,
  )
  const isReason = ({ at }: Named) =>
    reasons.some(({ index, 0: part }) => at >= index && at < index + part.length)
  // 明天跑完，后天能不能不跑
  const isBehind = ({ end }: Named) => /^的?(课|长跑|长距离|间歇|坡跑?)?(跑|练|做)完/.test(words.slice(end))
  const meant = exact.filter((period) => !isReason(period) && !isBehind(period))
  return meant.length ? meant : exact.length ? exact : periods
}

/** 比赛前一周, 比赛那周 */
function daysOfRace(glance: Glance): DateKey[] | null {
  const [told, before] =
    /(?:比赛|赛|马拉松)(?:(前一周|前最后一周)|那一?周|当周|周)/.exec(glance.question) ?? []
  const race = told && nextRace(glance)
  return race ? datesFrom(before ? shiftDateKey(race.date, -7) : mondayOf(race.date)) : null
}

function daysNamedIn(glance: Glance): DateKey[] {
  const { question: asked, today } = glance
  const ofRace = daysOfRace(glance)
  if (ofRace) return ofRace
  // 下周只有二四六能跑
  const question = withWeekdays(inOrder(asked))
  const words = question.replace(WHERE_TO, '')
  const stretch = stretchNamed(words, today)
  if (stretch) return stretch
  const more = AROUND.test(words) ? 1 : 0
  // 最近老岔气，间歇先别排 names no day.
  const telling = periodsIn(words, today, 'future').filter(
    ({ at }) => !/^(最近|近期|近来|这阵|这段)/.test(words.slice(at)),
  )
  // 刚才说周三，其实是周四
  const isMended = /其实是|不是[^，。]{1,6}是|我是说|说错/.test(words)
  const periods = ofWishes(isMended ? telling.slice(-1) : telling, words)
    .map((period) => untilThen(period, words, today))
    .filter(({ to }) => to >= today)
  // 下个月每周都休周五: the Fridays of that month
  const [wide, weekday, another] = periods
  const isOfEach = wide?.of === 'month' && weekday?.of === 'day' && !another && /每|都/.test(words)
  if (isOfEach)
    return datesFrom(wide.from, lengthOf(wide)).filter(
      (day) => day >= today && weekdayIndex(day) === weekdayIndex(weekday.from),
    )
  const named = periods.flatMap(({ from, to }) => {
    const first = shiftDateKey(from, -more)
    const begins = first < today ? today : first
    return datesFrom(begins, daysBetween(begins, to) + 1 + more)
  })
  // 周三去北京，周五回来
  const [leaves, returns] = named
  if (named.length === 2 && leaves! < returns! && /回来|到家|才回|返/.test(words))
    return datesFrom(leaves!, daysBetween(leaves!, returns!) + 1)
  const [, count = '0', unit] =
    /(?<!了|过|连着|连续|第|周|其[他它余]|别的|剩下|那|哪)(\d+|[一两三四五六七八九十])个?(天|周|星期)(?!后|前|一次|跑)/.exec(
      words,
    ) ?? []
  const lasts = numberIn(count) * (unit === '天' ? 1 : 7)
  // 课表停两周
  if (!named.length && lasts > 1 && changeAsked(question) === 'free') return datesFrom(today, lasts)
  // 1 月 2 日走，玩五天
  if (named.length === 1 && lasts > 1 && !/[推延挪拖顺]/.test(words)) return datesFrom(named[0]!, lasts)
  // 把一周的量控制在 50: of the next one
  if (!named.length && /[一每]周的?(总?量|跑量|公里)/.test(words))
    return datesFrom(shiftDateKey(mondayOf(today), DAYS_OF_WEEK))
  // 以后周一别排
  if (isEachWeek(question) && named.length > 0 && new Set(named).size <= MOST_KEPT_DAYS)
    return WEEKS_AHEAD.flatMap((weeks) => named.map((day) => shiftDateKey(day, 7 * weeks)))
  if (!KEEPS_NAMED.test(question)) return [...new Set(named)]
  // 下周只能跑周二和周四: what is meant are the others of that week.
  const kept = periods.filter((period) => lengthOf(period) <= MOST_KEPT_DAYS)
  const weekdays = new Set(
    kept.flatMap((period) => datesFrom(period.from, lengthOf(period)).map(weekdayIndex)),
  )
  const week = datesFrom(mondayOf(kept[0]?.from ?? today))
  const isOther = (day: DateKey) => day >= today && !weekdays.has(weekdayIndex(day))
  if (kept.length && isForGood(question))
    return datesFrom(shiftDateKey(today, 1), DAYS_OF_WEEK * WEEKS_AHEAD.length).filter(isOther)
  // At a weekend 只有周末能跑 is about the weeks to come.
  const others = [week, week.map((day) => shiftDateKey(day, 7))].map((days) => days.filter(isOther))
  return kept.length ? (others.find(({ length }) => length) ?? []) : []
}

// ---- The sessions ----

const KINDS: [asked: RegExp, name: RegExp][] = [
  [/长距离|长跑|拉练|[次个]长的/, /长距离|长跑/],
  [/坡/, /坡/],
  [/间歇|重复跑/, /^\d+ ×/],
  [/节奏|阈值|乳酸/, /节奏|阈值|乳酸/],
  [/关键/, /^\d+ ×|节奏|阈值|乳酸|坡|长距离/],
  [/强度|快的|硬的/, /^\d+ ×|节奏|阈值|乳酸|坡/],
  [/恢复跑/, /恢复/],
  [/有氧跑/, /有氧/],
  [/(?<!慢)慢跑|轻松跑/, /慢跑|恢复|轻松|有氧/],
  [/力量|练腿|核心|深蹲/, /力量|下肢|臀腿/],
]

/** 4 × 2500 and 28 公里 name the session itself, unless that is what it shall become. */
function isCalled({ session }: Due, question: string): boolean {
  const words = question.replace(/([改换变减加砍缩]|到|[少多][跑做练]).*/, '').replaceAll(/\s/g, '')
  const [, times, metres] = /(\d+)[×xX*乘](\d+)/.exec(words) ?? []
  if (times) return session.name.replaceAll(/\s/g, '').includes(`${times}×${metres}`)
  const [, km] = /(\d+(?:\.\d+)?)(?:公里|的(?!配速))/.exec(words) ?? []
  return Boolean(km) && Math.abs(session.km - Number(km)) < 0.5
}

/** 间歇都换成慢跑 means those uphill, too. */
const ALL_FAST = /^\d+ ×|坡/
/** Of several the first: 恢复跑改到长跑后面 */
export function kindIn(text: string): RegExp | undefined {
  if (/间歇.{0,2}[都全]|(所有|全部)的?间歇/.test(text)) return ALL_FAST
  const placeOf = ([asked]: (typeof KINDS)[number]) => text.search(asked)
  const [first] = KINDS.filter(([asked]) => asked.test(text)).sort(
    (one, other) => placeOf(one) - placeOf(other),
  )
  return first?.[1]
}
/** 力量保留 names what stays. */
const STAYS =
  /[^\s，,。]{1,6}(保留|留着|留下|照旧|不变|不动|照[跑练常]|继续|别[动删]|不[删用]|还是?要?[跑练]|(?<!不)要[跑练留])/
const kindNamed = ({ question }: Glance) =>
  kindIn(
    question
      .replace(STAYS, '')
      .replace(
        /(慢跑|轻松跑?|有氧跑?)就(好|行|够|可以)|([改换变](成|为|跑|个|(?=慢跑|轻松|恢复跑|节奏|间歇|力量|长跑))|[只就]想?(跑|去|(?=慢慢?跑|轻松))个?).*|轻松一?[点些]/,
        '',
      ),
  )

/** It says of which session it speaks, by its day, its kind or its name. */
export const namesSession = (glance: Glance): boolean =>
  daysMeant(glance).length > 0 || kindNamed(glance) !== undefined || nameQuoted(glance.question) !== null

/** 以后一周只能练四天: how many days of each week are left, below 0 how many go; 0 where it says nothing of the kind */
const daysEachWeek = once(({ question, today }: Glance): number => {
  const text = question.replaceAll(/\s/g, '')
  // 下个月每周 says until when.
  const isOfDays = periodsIn(text, today, 'future').some(({ of }) => of === 'day' || of === 'week')
  if (!/一周|每个?周|以后|往后/.test(text) || isOfDays) return 0
  const does = changeAsked(question)
  const [, fewer] =
    /(?:一周|每个?周|以后)[^，。]{0,4}(?:减|少|多歇|多休息?|多空)掉?[跑练]?([一两二三])[天次]/.exec(text) ??
    []
  if (fewer && (does === 'only' || does === 'free')) return -numberIn(fewer)
  const [, free] = /(?:一周|每个?周|以后)[^，。多]{0,4}(?:空|歇|休息?)出?([一两二三])天/.exec(text) ?? []
  if (free && (does === 'only' || does === 'free')) return DAYS_OF_WEEK - numberIn(free)
  if ((does !== 'only' && does !== 'free') || /去掉|少[跑练]|[空歇]出/.test(text)) return 0
  const last = [...text.matchAll(/([两二三四五六2-6]|(?<=[一每]周)一)[天次](?!后|前)/g)].at(-1)
  return last ? numberIn(last[1]) : 0
})

const DAYS_OF_WEEK = 7
/** Of each week that is still to come the lightest days beyond those */
function lightestEachWeek(all: readonly Due[], glance: Glance, count: number): Due[] {
  // 力量一周一次就行 leaves the runs alone.
  const kind = kindNamed(glance)
  const runs = all.filter(({ session }) => (kind ? kind.test(session.name) : session.isRun))
  const named = daysMeant(glance)
  const days = named.length ? named : runs.map(({ day }) => day)
  const weeks = [...new Set(days.map(mondayOf))].filter((monday) => named.length || monday > glance.today)
  return weeks.flatMap((from) => {
    const ofWeek = runs.filter(({ day }) => mondayOf(day) === from)
    const weightOf = (day: DateKey) => Math.max(...ofWeek.filter((due) => due.day === day).map(demand))
    const days = [...new Set(ofWeek.map(({ day }) => day))].sort(
      (one, other) => weightOf(other) - weightOf(one),
    )
    const staying = count > 0 ? count : days.length + count
    const isNamed = (day: DateKey) => !named.length || named.includes(day)
    return ofWeek.filter(({ day }) => days.indexOf(day) >= staying && isNamed(day))
  })
}

/** 下周只跑四天, 就留两次, 下周少跑一天: the lightest days go; null where it names no number */
function lightestDays(all: readonly Due[], glance: Glance): Due[] | null {
  const { question, today } = glance
  // 只留周末两次 says which.
  if (/只[留剩有能]*周[末一二三四五六日]/.test(question)) return null
  const [, only, count] =
    /(只|就(?=留|剩|跑)|留|最多|顶多)?(?:能|想|要|少|保留|留|剩|抽得?出)*[跑练来]?([一两二三四五六\d])[天次堂节](?!后|前)/.exec(
      withoutPeriods(question, today).replaceAll(/\s/g, ''),
    ) ?? []
  const isWeek = !periodsIn(question, today, 'future').some(({ of }) => of === 'day')
  const isFewer =
    /(少[跑练来]?|[去拿删砍减]掉?)[一两二三\d][天次堂节]|(空|歇|腾|休息?)(出来?)?[一两二三四五\d]天/.test(
      question,
    ) && isWeek
  const does = changeAsked(question)
  // 给我留一天休息 leaves no day to run on.
  const isForRest = /[留空腾]出?[一两]天.{0,4}(休|歇|不跑|喘)/.test(question)
  // 去日本五天，大概能跑两次; 想跑四天，歇三天
  const isKept =
    !isForRest &&
    (only !== undefined ||
      (does === 'only' && !isFewer) ||
      /[想要能][跑练][两二三四五六2-6][天次]/.test(question))
  if (!count || (!isKept && !isFewer && !isForRest) || (does !== 'free' && does !== 'only')) return null
  // 这周太忙了，下周只能跑三天: of the week named last
  const of = periodsIn(question, today, 'future')
    .filter((period) => period.of === 'week')
    .at(-1)
  const named = daysMeant(glance).filter((day) => !of || (day >= of.from && day <= of.to))
  const week = named.length ? named : datesFrom(today)
  const kind = kindNamed(glance)
  const isOfIt = ({ session }: Due) => (kind ? kind.test(session.name) : session.isRun)
  const runsOn = (day: DateKey) => all.filter((due) => due.day === day && isOfIt(due))
  const weightOf = (day: DateKey) =>
    Math.max(...runsOn(day).map(({ session }) => session.km * (isHard(session) ? 2 : 1)))
  const days = week.filter((day) => runsOn(day).length).sort((one, other) => weightOf(one) - weightOf(other))
  const gone = days.slice(0, isKept ? Math.max(0, days.length - numberIn(count)) : numberIn(count))
  return all.filter((due) => isOfIt(due) && gone.includes(due.day))
}

/** 下周少跑一天 leaves to the coach which. */
export const leavesChoice = (glance: Glance): boolean =>
  daysEachWeek(glance) !== 0 || lightestDays(ownAhead(glance), glance) !== null

/** 长距离放周六, on a Saturday, means none of tomorrow: of its kind the one that has the shortest way there */
function nearestTo(dues: readonly Due[], glance: Glance): Due[] {
  if (changeAsked(glance.question) !== 'move') return dues.slice(0, 1)
  const apart = ({ day }: Due) => Math.abs(daysBetween(day, wantedDay(glance, day) ?? day))
  return [...dues].sort((one, other) => apart(one) - apart(other)).slice(0, 1)
}

export const EVERY_OTHER = /两周(才|就)?(一次|跑一次|排一次)|隔一?周/
/** By their name, their kind on the days that it names, these days, or their kind: the first that leads anywhere */
function chosenFrom(all: readonly Due[], glance: Glance): Due[] {
  const question = withWeekdays(glance.question)
  const kept = daysEachWeek(glance)
  if (kept) return lightestEachWeek(all, glance, kept)
  const fewer = lightestDays(all, glance)
  if (fewer) return fewer
  // Whoever keeps something that he doesn't understand loses nothing.
  const staysKnown = KEEPS_NAMED.test(question) || KINDS.some(([asked]) => asked.test(question))
  if (changeAsked(question) === 'only' && !staysKnown) return []
  const staying = kindIn(STAYS.exec(question)?.[0] ?? '')
  const dues = all.filter(({ session }) => !staying?.test(session.name))
  const name = nameQuoted(question)
  const kind = kindNamed(glance)
  const isOfKind = ({ session }: Due) => kind?.test(session.name) === true
  const days = daysMeant(glance)
  const onDays = dues.filter(({ day }) => days.includes(day))
  // What it names is over.
  const isPast =
    !days.length &&
    periodsIn(question.replace(WHERE_TO, ''), glance.today, 'future').some(({ to }) => to < glance.today)
  const among = days.length || isPast ? onDays : dues
  const named = (onDays.length ? onDays : dues).filter(({ session }) => session.name === name)
  // 这个月的 30 公里那次 may stand in the next; 明天跑 10 公里 is no other day's.
  const calledIn = (some: readonly Due[]) => some.filter((due) => isCalled(due, question))
  const isOfDay = new Set(days.map(mondayOf)).size === 1 || isEachWeek(question)
  const called = calledIn(among).length || isOfDay ? calledIn(among) : calledIn(dues)
  const ofKind = among.filter(isOfKind)
  const keeps = /(?:只(?:留|保留|跑|练|要|做)|除了)([^，。]{2,12})/.exec(question)?.[1] ?? ''
  const keptKinds = KINDS.filter(([asked]) => asked.test(keeps)).map(([, named]) => named)
  // 只留间歇和长跑: the others go.
  if (keptKinds.length && ['free', 'only'].includes(changeAsked(question) ?? ''))
    return (days.length ? onDays : dues).filter(
      ({ session }) => !keptKinds.some((one) => one.test(session.name)),
    )
  // Nothing goes where it isn't understood what stays.
  if (!days.length && changeAsked(question) === 'only') return []
  // 长跑两周一次就行: every other one goes.
  if (kind && EVERY_OTHER.test(question)) return dues.filter(isOfKind).filter((_, place) => place % 2 === 1)
  // 最累的那节删掉
  const [, most] = /最(累|难|狠|重|长|大|轻|短|松)的?(?!时候)/.exec(question) ?? []
  if (most) {
    const sorted = (days.length ? onDays : dues.filter(({ day }) => day < shiftDateKey(glance.today, 8)))
      .filter(({ session }) => session.isRun)
      .sort((one, other) => demand(other) - demand(one))
    return /轻|短|松/.test(most) ? sorted.slice(-1) : sorted.slice(0, 1)
  }
  const isEach = /都|全部?|所有|每/.test(question) || isForGood(question)
  const ways = [
    named,
    // 备战 10 公里，把长距离换掉 means no hills of 10 km.
    called.filter((due) => !kind || isOfKind(due)).slice(0, 1),
    days.length || isEach ? ofKind : nearestTo(ofKind, glance),
    kind ? [] : onDays,
  ]
  return ways.find(({ length }) => length) ?? []
}

/** 这节课, 推迟一天: the one that is talked of, which is the next */
const MEANS_NEXT =
  /这[节堂个]?课|这[节堂](?!.*哪)|^[^周]{0,3}(换|挪|移|推迟|提前|延后|延期|往[前后]推?).{0,2}(一|两)?天|^(能|可以|帮我)?.{0,4}(短|长)一?点|按我的情况|^[少多][跑做练].{0,3}(组|公里)|^[跑做]?\d+组/

/** To the end of the plan, further off than he looks day by day */
const later = once((glance): Due[] => {
  const { world, userId, today } = glance
  const last = ownAhead(glance).at(-1)?.day ?? today
  return diaryOf(world, userId)
    .trainSets.filter(({ date }) => date > last && date > shiftDateKey(today, 21))
    .sort((one, other) => one.date.localeCompare(other.date))
    .map((plan) => ({ day: plan.date, session: plannedSession(planEntryFromSchedule(plan, today)) }))
})

const CHANGES_FAR: readonly (Does | null)[] = ['free', 'only', 'less', 'more', 'replace', 'time']
/** 除夕到初三全歇着, 以后每周只跑四天 */
function farAhead(glance: Glance): Due[] {
  const { question } = glance
  if (!CHANGES_FAR.includes(changeAsked(question))) return []
  const days = daysMeant(glance)
  const isOfAll =
    !days.length && (isForGood(question) || EVERY_OTHER.test(question) || daysEachWeek(glance) !== 0)
  return later(glance).filter(({ day }) => isOfAll || days.includes(day))
}

/** All that is the runner's own, to the end of the plan */
export const allAhead = once((glance): Due[] => [...ownAhead(glance), ...later(glance)])

/** Of the runner's own plan: only those does he change. Where it is open which, none. */
export const sessionsMeant = once((glance): Due[] => {
  const known = glance.wishes?.flatMap(({ of }) => of)
  if (known) return allAhead(glance).filter(({ session }) => known.includes(session.plan.id))
  const own = [...ownAhead(glance), ...farAhead(glance)]
  const chosen = chosenFrom(own, glance)
  // 早上的课都改到晚上
  const isOfAllRuns = doesOf(glance) === 'time' && /都|全|以后|每|别|不要/.test(glance.question)
  if (isOfAllRuns && !chosen.length && !daysMeant(glance).length)
    return own.filter(({ session }) => session.isRun && !session.isRace)
  // 计划整个往后推一周
  const isWhole = /计划|课表|整个|全部?|所有|都/.test(glance.question) && daysToMove(glance) !== 0
  if (isWhole && !daysMeant(glance).length && !kindNamed(glance) && changeAsked(glance.question) === 'move')
    return own.filter(({ session }) => !session.isRace)
  const isNext = !chosen.length && !daysMeant(glance).length && MEANS_NEXT.test(glance.question)
  const hasSets = /组/.test(glance.question)
  const next = own.find(({ session }) => !hasSets || /^\d+ ×/.test(session.name))
  return isNext && next ? [next] : chosen
})

/** The team's session that it means, where it means none of the runner's own */
export const teamSessionMeant = once((glance): Due | undefined => {
  const isOfOwn = sessionsMeant(glance).length > 0 && !/团课|团训|队里|跑团/.test(glance.question)
  if (isOfOwn) return undefined
  const dues = ahead(glance).filter(isOfTeam)
  const days = daysMeant(glance)
  return days.length ? dues.find(({ day }) => days.includes(day)) : dues[0]
})

/** Of several the first */
const meant = (glance: Glance): Due | undefined => sessionsMeant(glance)[0]

export const askedSession = (glance: Glance) => {
  const due = meant(glance) ?? (daysMeant(glance).length ? undefined : ahead(glance)[0])
  return due && inWords(due.session)
}

// ---- Another day for it ----

const REACH = [1, -1, 2, -2, 3, -3]
export const isLong = ({ name }: { name: string }) => /长距离|长跑/.test(name)

/** 往后推一天, 提前两天; 0 where it doesn't say */
export function daysToMove({ question: asked, today }: Pick<Glance, 'question' | 'today'>): number {
  // 后面两周 is when, and not how far.
  const question = withoutPeriods(asked, today)
  const [, count, unit] = /([一两二三1-7])个?(天|周)/.exec(question) ?? []
  // 其他都往后推
  if (!count && /(都|全|整个).*(往后[推挪延]|顺延|推迟|延后)/.test(question)) return 1
  if (!count || !unit || /换.{0,2}一天/.test(question)) return 0
  const days = numberIn(count) * (unit === '周' ? 7 : 1)
  if (/提前|往前/.test(question)) return -days
  return /推|延|迟|拖|后|晚/.test(question) || (days > 1 && question.includes('挪')) ? days : 0
}

/** 周四 in 把周三的间歇挪到周四, nearest to the day that it stands on now; the next one in 往后推一天 */
function wantedDay(glance: Glance, from: DateKey): DateKey | undefined {
  const { question, today } = glance
  const wish = wishOf(glance)
  if (wish?.to ?? wish?.not) return wish?.to
  const [, place = ''] = WHERE_TO.exec(inOrder(question)) ?? []
  const [named] = periodsIn(place, today, 'future')
  if (named) {
    if (!place.startsWith('周') || named.of !== 'day') return named.from
    // Of the same week, where that isn't over
    const ofWeek = shiftDateKey(mondayOf(from), weekdayIndex(named.from))
    const before = shiftDateKey(ofWeek, -7)
    if (/提前|往前/.test(question) && ofWeek > from && before > today) return before
    // On a Saturday nobody calls that day 周六.
    return ofWeek > today ? ofWeek : shiftDateKey(ofWeek, 7)
  }
  const days = daysToMove({ question, today })
  return days ? shiftDateKey(from, days) : undefined
}

/**
 * A hard session wants easy days around it, any other one a day without a run; nothing comes earlier to the eve of a
 * long run. A long run without a free day takes that of an easy one.
 */
function newDayFor(glance: Glance, { day, session }: Due): DateKey | undefined {
  const othersOn = (other: DateKey) => plansOn(glance, other).filter((plan) => plan !== session)
  const isQuiet = (other: DateKey) =>
    [-1, 0, 1].every((distance) => !othersOn(shiftDateKey(other, distance)).some(isHard))
  const isFree = isHard(session) ? isQuiet : (other: DateKey) => !othersOn(other).some(({ isRun }) => isRun)
  const isEve = (other: DateKey) => other < day && othersOn(shiftDateKey(other, 1)).some(isLong)
  // On a day that it names for another reason the runner can't.
  const busy = [day, ...daysMeant(glance), ...(wishOf(glance)?.not ?? [])]
  const possible = REACH.map((days) => shiftDateKey(day, days)).filter(
    (other) =>
      !busy.includes(other) &&
      other > glance.today &&
      (!/往前|提前|提早/.test(glance.question) || other < day) &&
      (!/往后|推迟|延后/.test(glance.question) || other > day),
  )
  return (
    possible.find((other) => isFree(other) && !isEve(other)) ??
    (isLong(session) ? possible.find(isQuiet) : undefined) ??
    // 往前挪 means it, whatever stands beside it.
    (/往前挪|提前|提早/.test(glance.question) ? possible[0] : undefined)
  )
}

/** Nothing takes the place of the week's long run. */
const worth = (due: Due) => demand(due) + (isLong(due.session) ? 1500 : 0)

const matters = ({ session }: Due) => isHard(session) || isLong(session) || session.isRace

/** The session that the question means, and where it would go; two that matter change places. */
export const plannedMove = once((glance) => {
  const due = meant(glance)
  const wish = wishOf(glance)
  // Of sessions on several days nobody knows which shall go there.
  if (!due || (doesOf(glance) === 'move' && sessionsMeant(glance).some(({ day }) => day !== due.day)))
    return null
  const wanted = wantedDay(glance, due.day)
  const isPossible = wanted !== undefined && wanted >= glance.today
  const stays = wanted === due.day
  const to = stays ? undefined : isPossible ? wanted : newDayFor(glance, due)
  const inItsPlace = ahead(glance).filter(({ day }) => day === to)
  const there = due.session.isRun && inItsPlace.find((other) => other.session.isRun && !isOfTeam(other))
  const isTaken = wish?.isTaken ?? isDayOff(glance.question, glance.today)
  // An easy run gives way to what matters more; all else changes places, unless the day where it could go is taken.
  const givesWay = there && matters(due) && !matters(there)
  const trades = Boolean(there && !givesWay && !there.session.isRace && !isTaken && !wish?.isAlone)
  const isKept = (other: Due) =>
    other.session.isRace || (!wish?.isAlone && matters(other) && worth(other) > worth(due))
  return {
    ...due,
    /** Nobody runs twice on a day: an easy run gives way, and of two the one that matters less. */
    leftOut: there && !trades ? (isKept(there) ? due : there) : undefined,
    there: there || undefined,
    isHard: isHard(due.session),
    to,
    /** 长距离放周日, where it stands already */
    stays,
    isTaken,
    trades,
    /** 挪到今天晚上七点 */
    hour: wish?.hour ?? hourNamed(WHERE_TO.exec(inOrder(glance.question))?.[1] ?? ''),
    isAsWanted: to !== undefined && to === wanted,
  }
})

/** For one session more in the week that the question means: the first day with easy ones around it */
export function freeDayOf(glance: Glance): DateKey | undefined {
  const { question, today } = glance
  const isNamed = periodsIn(question, today, 'future').length > 0
  const days = isNamed ? daysMeant(glance) : datesFrom(shiftDateKey(today, 1))
  const free = days.filter((day) => day > today && !plansOn(glance, day).some(({ isRun }) => isRun))
  const isQuiet = (day: DateKey) =>
    [-1, 1].every((distance) => !plansOn(glance, shiftDateKey(day, distance)).some(isHard))
  return free.find(isQuiet) ?? (isNamed ? undefined : free[0])
}

const KIND_WORDS = /长距离|长跑|间歇|坡跑|力量|恢复跑|慢跑|节奏跑|强度课?/
const WEEKLY = /固定|以后|每个?周|都[放挪改换排]|一直/

/** 以后长距离都放周六: all that are planned */
export const weeklyMove = once((glance) => {
  const { question, today } = glance
  const [, weekday] =
    [...question.matchAll(/(?<!别)(?:放|挪|改|换|排|安排|固定|以后都)[到在成]?周([一二三四五六日天])/g)].at(
      -1,
    ) ?? []
  const kind = kindNamed(glance)
  // 这几周的周二都改到周一
  const [, stands] = kind ? [] : (/周([一二三四五六日天])[^，。周]{0,4}[都全]/.exec(question) ?? [])
  if (!weekday || !(kind ?? stands) || !WEEKLY.test(question) || wishOf(glance)?.to) return null
  const placeOf = (name: string) => '一二三四五六日'.indexOf(name === '天' ? '日' : name)
  const place = placeOf(weekday)
  const isMeant = ({ day, session }: Due) =>
    !session.isRace && (kind ? kind.test(session.name) : weekdayIndex(day) === placeOf(stands!))
  const all = (glance.wishes ? sessionsMeant(glance) : allAhead(glance))
    .filter(isMeant)
    .map(({ day, session }) => ({ day, session, to: shiftDateKey(mondayOf(day), place) }))
  const dues = all.filter(({ day, to }) => to > today && to !== day)
  /** Its new day is over already. */
  const late = all.find(({ day, to }) => to <= today && to !== day)
  return dues.length ? { dues, late } : null
})

// ---- Two days for one another ----

export const swappedDays = once((glance): [DateKey, DateKey] | null => {
  const { question, today } = glance
  if (doesOf(glance) !== 'swap') return null
  const known = wishOf(glance)?.to
  if (known) return [sessionsMeant(glance)[0]!.day, known]
  const named = periodsIn(question, today, 'future').filter(({ of }) => of === 'day')
  // 间歇和坡跑换一下
  const kinds = KINDS.filter(([asked]) => asked.test(question))
  const ofKinds = kinds.flatMap(
    ([, name]) => ownAhead(glance).find(({ session }) => name.test(session.name)) ?? [],
  )
  // On a Saturday 周五和周六 are those of next week.
  const last =
    named
      .map(({ from }) => from)
      .sort()
      .at(-1) ?? today
  const isLater = mondayOf(last) > mondayOf(today)
  const dayOf = ({ from, at }: (typeof named)[number]) =>
    from === today && isLater && question.slice(at).startsWith('周') ? shiftDateKey(from, 7) : from
  const days = named.length ? named.map(dayOf) : ofKinds.map(({ day }) => day)
  const [one, other] = [...new Set(days)].slice(-2)
  const isPossible = one && other && one !== other && one >= today && other >= today
  return isPossible && ownAhead(glance).some(({ day }) => day === one || day === other) ? [one, other] : null
})

// ---- Figures, situations ----

/** Of a day that the question names, where the next session stands on another */
export function dayFigures(glance: Glance) {
  const { today } = glance
  const [day, another] = daysMeant(glance)
  const next = ahead(glance).find((due) => due.day > today)
  if (!day || another || day < today || day === next?.day) return {}
  const name = dayText(day, today)
  const sessions = plansOn(glance, day).map(inWords).join('、')
  return sessions ? { name, session: sessions } : { free: name }
}

export function moveFigures(glance: Glance) {
  const due = plannedMove(glance)
  if (!due) return {}
  const { day, session, to, leftOut, there } = due
  return {
    stands: leftOut?.session === session && there ? inWords(there.session) : null,
    session: inWords(session),
    from: dayText(day, glance.today),
    to: to && dayText(to, glance.today),
    half: Math.round(session.km / 2),
  }
}

/** 周四是恢复跑 7 公里，周三的 4 × 2500 米才是间歇: where the day has none of that kind */
function missedInWords(glance: Glance, kind: string, nearest: Due | undefined): string | null {
  const { today } = glance
  const days = daysMeant(glance)
  const [day] = days
  if (!day || sessionsMeant(glance).length) return null
  const there = days.length === 1 ? plansOn(glance, day).map(inWords).join('、') : ''
  const next = nearest && `${dayText(nearest.day, today)}的${inWords(nearest.session)}`
  const first = there
    ? `${dayText(day, today)}是${there}`
    : `${days.length === 1 ? dayText(day, today) : '那几天'}没有${kind}`
  const rest = next ? (there ? `${next}才是${kind}` : `最近的是${next}`) : there && `没有${kind}`
  return spaced([first, rest].filter(Boolean).join('，'))
}

/** One session more, and a kind of session as the portrait has it: 近 16 周共 32 次 */
export function kindFigures(glance: Glance) {
  const day = freeDayOf(glance)
  const named = KIND_WORDS.exec(glance.question)?.[0]
  const kind = kindNamed(glance)
  const nearest = named && kind && ownAhead(glance).find(({ session }) => kind.test(session.name))
  const [, weeks, count] = /近\s*(\d+)\s*周共\s*(\d+)\s*次/.exec(glance.question) ?? []
  return {
    name: nameQuoted(glance.question),
    missed: named && kind ? missedInWords(glance, named, nearest || undefined) : null,
    kept: Math.max(0, daysEachWeek(glance)) || null,
    fewer: Math.max(0, -daysEachWeek(glance)) || null,
    spared: daysSpared(glance.question),
    day: day && dayText(day, glance.today),
    ...(count && { count, weeks }),
  }
}

export function swapFigures(glance: Glance) {
  const [one, other] = swappedDays(glance) ?? []
  return one && other ? { one: dayText(one, glance.today), other: dayText(other, glance.today) } : {}
}

const EASY = 1.12
/** 10 公里 5 分配 is, for whoever runs an hour at 4:10. */
export function asksGentle(glance: Glance): boolean {
  const { question } = glance
  if (/恢复|慢跑|轻松|有氧|力量|骑|游泳|走|瑜伽|拉伸|普拉提|椭圆|核心/.test(question)) return true
  const isFast = /间歇|节奏|阈值|强度|坡|冲刺|测|[×xX*组]/.test(question)
  if (/跑步|跑一[天次]/.test(question) && !isFast) return true
  const pace = paceWanted(question)
  return /\d公里|\d分钟|半马/.test(question) && !isFast && (!pace || pace > thresholdOf(glance) * EASY)
}

function meansOne(glance: Glance): boolean {
  const dues = sessionsMeant(glance)
  // 周一改成 3 公里 means the run, whatever else there is.
  const isSized = ['less', 'more', 'replace'].includes(doesOf(glance) ?? '')
  return (isSized ? dues.filter(({ session }) => session.isRun) : dues).length === 1
}

export const whichSessionSituations = {
  /** 明天给我 20 公里 */
  // 明天少跑 5 公里, where nothing stands, asks for none.
  namesLength: ({ question }: Glance) =>
    /\d公里|\d分钟|半小时/.test(question) && !/[少减砍短多]\S{0,3}(\d|半小时)/.test(question),
  asksStrength: ({ question }: Glance) => /力量|核心|上肢|上半?身/.test(question),
  onTreadmill: ({ question }: Glance) => /跑步机|室内/.test(question),
  asksNextWeek: ({ question }: Glance) => /下个?周(?![一二三四五六日天])/.test(question),
  /** 以后别给我排力量了 */
  forGood: (glance: Glance) => isForGood(glance.question) && sessionsMeant(glance).length > 1,
  asksGentle,
  /** It names the day of a session, not only its kind. */
  meansDay: (glance: Glance) =>
    daysMeant(glance).some((day) => sessionsMeant(glance).some((due) => due.day === day)),
  /** 周三下雨，换跑步机: of what is fast */
  meansHard: (glance: Glance) => sessionsMeant(glance).some(({ session }) => isHard(session)),
  movesHard: (glance: Glance) => plannedMove(glance)?.isHard === true,
  wantsEarlier: ({ question }: Glance) => /提前|提早|往前/.test(question),
  /** Sports that ask more of a sore leg than running does */
  asksJolting: ({ question }: Glance) => /爬山|登山|爬楼|[毛足篮网]球|打球|跳绳/.test(question),
  staysThere: (glance: Glance) => plannedMove(glance)?.stays === true,
  movesRun: (glance: Glance) => plannedMove(glance)?.session.isRun === true,
  /** The question means one session, not several. */
  meansOne,
  /** What can't be moved goes only where one day was to be. */
  onOneDay: (glance: Glance) =>
    doesOf(glance) !== 'swap' && new Set(sessionsMeant(glance).map(({ day }) => day)).size === 1,
  /** 这周的间歇, in a week that has none */
  noneSuch: (glance: Glance) =>
    !sessionsMeant(glance).length && daysMeant(glance).length > 0 && kindNamed(glance) !== undefined,
}
