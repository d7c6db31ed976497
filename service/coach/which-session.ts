import { daysBetween, mondayOf, shiftDateKey, type DateKey, weekdayIndex } from '../../src/lib/time.ts'
import { plannedSession } from '../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { bodySituations } from '../figures/body.ts'
import { once, type Glance } from '../figures/glance.ts'
import { nameQuoted } from '../figures/question.ts'
import { ahead, demand, inWords, isHard, isOfTeam, ownAhead, type Due } from '../figures/plan.ts'
import { numberIn } from '../figures/words.ts'
import { changeAsked, doesOf, type Does } from './reading/change.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { withWeekdays } from './reading/week-wish.ts'
import { diaryOf } from '../training/diary.ts'
import {
  DAYS_LOOKED_AT,
  DAYS_OF_WEEK,
  KEEPS_NAMED,
  ONLY_WORKDAYS,
  SATURDAY,
  WHERE_TO,
  daysNamedIn,
  daysToMove,
  isEachWeek,
  isForGood,
  wantedDay,
} from './which-days.ts'

/** Which of the planned sessions a question is about */

/** The days that it names, or those of the sessions that are wished of */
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
  // 别跑那么多 砍掉三分之一吧: of the coming week
  const isOfAll =
    !days.length &&
    /跑量|总量|整体|那么多|全部/.test(question) &&
    /分之|[一二三四五]成|一半|减半|\d%/.test(question) &&
    changeAsked(question) === 'less'
  if (isOfAll) return datesFrom(today, DAYS_OF_WEEK)
  const all = isAnyWeek ? datesFrom(shiftDateKey(today, 1), DAYS_LOOKED_AT) : days
  return isOfWorkdays && all.length > 1 ? all.filter((day) => weekdayIndex(day) < SATURDAY) : all
})

const RUNS = /^(?!.*(力量|下肢|臀腿|核心))/
/** 这两天都不跑了 leaves the strength of those days, unless nothing at all can be done on them. */
const givesUpRuns = (question: string): boolean =>
  /(?<![能会可要])不想?跑(步)?了?([吧啊]|$|[\s，,。])/.test(question) &&
  !/课|练|歇|休息|全|什么都|出差|出门|出去|旅|在外|外地|回老家|住院|手术|隔离|滑雪/.test(question)

export const KINDS: [asked: RegExp, name: RegExp][] = [
  [/长距离|长跑|拉练|[次个]长的|^长的/, /长距离|长跑/],
  [/坡/, /坡/],
  [/间歇|重复跑/, /^\d+ ×/],
  [/节奏|阈值|乳酸/, /节奏|阈值|乳酸/],
  [/关键/, /^\d+ ×|节奏|阈值|乳酸|坡|长距离/],
  [/强度|快[的课]|硬的/, /^\d+ ×|节奏|阈值|乳酸|坡/],
  [/恢复跑/, /恢复/],
  [/有氧跑/, /有氧/],
  [/(?<!慢)慢跑|轻松跑/, /慢跑|恢复|轻松|有氧/],
  [/力量|练腿|核心|深蹲/, /力量|下肢|臀腿/],
  // 今天的跑步取消了, 这周都别排跑步了 leave the strength of those days.
  [/(?<![能想会没]|时间)跑步(?![机课日鞋])/, RUNS],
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
  /[^\s，,。]{1,6}(保留|留着|留下|照旧|不变|不动|照[跑练常]|继续|别[动删]|不[删用]|还是?要?[跑练](?![吗不么])|(?<!不)要[跑练留])/
export const kindNamed = ({ question }: Glance) =>
  kindIn(
    question
      .replace(STAYS, '')
      // 昨天长跑跑太久了，周一的恢复跑不想跑了
      .replace(
        /(昨[天晚]|前天|上周)[^\s，,。]*(?=[\s，,。])|今天[^\s，,。]*[累酸完][^\s，,。]*(?=[\s，,。])/,
        '',
      )
      .replace(
        /(慢跑|轻松跑?|有氧跑?)就(好|行|够|可以)|(?<!不)想(练|做|去)?(?=力量|核心).*|([改换变](成|为|跑|个|(?=慢跑|轻松|恢复跑|节奏|间歇|力量|长跑))|[只就]想?(跑|去|(?=慢慢?跑|轻松))个?).*|轻松一?[点些]/,
        '',
      ),
  )

/** It says of which session it speaks, by its day, its kind or its name. */
export const namesSession = (glance: Glance): boolean =>
  daysMeant(glance).length > 0 || kindNamed(glance) !== undefined || nameQuoted(glance.question) !== null

/** 以后一周只能练四天: how many days of each week are left, below 0 how many go; 0 where it says nothing of the kind */
export const daysEachWeek = once(({ question, today }: Glance): number => {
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

/** 每周只跑三天: not only the hard ones stay, and with something that hurts those go first. */
function keptFirst(
  days: readonly DateKey[],
  runsOn: (day: DateKey) => readonly Due[],
  count: number,
  isHurt: boolean,
): DateKey[] {
  const isQuick = (day: DateKey) => runsOn(day).some(({ session }) => isHard(session))
  const isLong = (day: DateKey) => runsOn(day).some(({ session }) => /长距离|长跑/.test(session.name))
  if (isHurt) return [...days.filter((day) => !isQuick(day)), ...days.filter(isQuick)]
  const easy = days.find((day) => !isQuick(day) && !isLong(day))
  if (count < 3 || !easy || days.indexOf(easy) < count) return [...days]
  const others = days.filter((day) => day !== easy)
  // The long run weighs less than what is fast, and matters more.
  const long = others.filter(isLong)
  const rest = others.filter((day) => !long.includes(day))
  const ordered = [...long, ...rest]
  return [...ordered.slice(0, count - 1), easy, ...ordered.slice(count - 1)]
}

/** Of each week that is still to come the lightest days beyond those */
function lightestEachWeek(all: readonly Due[], glance: Glance, count: number): Due[] {
  // 力量一周一次就行 leaves the runs alone.
  const kind = kindNamed(glance)
  const runs = all.filter(
    ({ session }) => !session.isRace && (kind ? kind.test(session.name) : session.isRun),
  )
  const named = daysMeant(glance)
  const days = named.length ? named : runs.map(({ day }) => day)
  const weeks = [...new Set(days.map(mondayOf))].filter((monday) => named.length || monday > glance.today)
  return weeks.flatMap((from) => {
    const ofWeek = runs.filter(({ day }) => mondayOf(day) === from)
    const weightOf = (day: DateKey) => Math.max(...ofWeek.filter((due) => due.day === day).map(demand))
    const sorted = [...new Set(ofWeek.map(({ day }) => day))].sort(
      (one, other) => weightOf(other) - weightOf(one),
    )
    const staying = count > 0 ? count : sorted.length + count
    const runsOn = (day: DateKey) => ofWeek.filter((due) => due.day === day)
    const days = keptFirst(sorted, runsOn, staying, bodySituations.injured(glance))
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
    /(只|就(?=留|剩|跑)|留|最多|顶多)?(?:能|想|要|少|保留|留|剩|抽得?出)*[跑练来排]?([一两二三四五六\d])[天次堂节](?!后|前)/.exec(
      withoutPeriods(question, today).replaceAll(/\s/g, ''),
    ) ?? []
  const isWeek = !periodsIn(question, today, 'future').some(({ of }) => of === 'day')
  const isFewer =
    /(少[跑练来排]?|[去拿删砍减]掉?)[一两二三\d][天次堂节]|(空|歇|腾|休息?)(出来?)?[一两二三四五\d]天/.test(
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
  const sorted = week
    .filter((day) => runsOn(day).length)
    .sort((one, other) => weightOf(other) - weightOf(one))
  const staying = isKept ? numberIn(count) : Math.max(0, sorted.length - numberIn(count))
  const gone = keptFirst(sorted, runsOn, staying, bodySituations.injured(glance)).slice(staying)
  return all.filter((due) => isOfIt(due) && gone.includes(due.day))
}

/** 下周少跑一天 leaves to the coach which. */
export const leavesChoice = (glance: Glance): boolean =>
  daysEachWeek(glance) !== 0 || lightestDays(ownAhead(glance), glance) !== null

/** 长距离放周六, on a Saturday, means none of tomorrow: of its kind the one that has the shortest way there */
function nearestTo(dues: readonly Due[], glance: Glance): Due[] {
  if (changeAsked(glance.question) !== 'move') return dues.slice(0, 1)
  const apart = ({ day }: Due) => Math.abs(daysBetween(day, wantedDay(glance, day) ?? day))
  // 间歇换到周五 is of Wednesday's, whatever stands on a later Friday.
  const away = dues.filter((due, place) => !place || apart(due) > 0)
  return away.sort((one, other) => apart(one) - apart(other)).slice(0, 1)
}

/** 周六要考试 长跑挪到周一: the day only says why, and the long run stands on another. */
function isOnlyReason(glance: Glance, onDays: readonly Due[]): boolean {
  const { question, today } = glance
  const kind = kindNamed(glance)
  if (!kind || onDays.some(({ session }) => kind.test(session.name)) || changeAsked(question) !== 'move')
    return false
  const [wish = '', ...more] = question.split(/[\s，,。；;]+/).filter((part) => kindIn(part))
  const standing = wish.replace(WHERE_TO, '')
  return !more.length && !/[那这]天/.test(wish) && !periodsIn(standing, today, 'future').length
}

const kindsBeside = (question: string): RegExp[] =>
  [...question.replace(STAYS, '').matchAll(/(?:[和跟与、]|还有)([^\s，,。和跟与、]+)/g)].flatMap(
    ([, named = '']) => kindIn(named) ?? [],
  )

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
  const kind = kindNamed(glance) ?? (givesUpRuns(question) ? RUNS : undefined)
  // 周三的间歇和周五的坡跑都删了
  const also = kind && changeAsked(question) === 'free' ? kindsBeside(question) : []
  const isOfKind = ({ session }: Due) => [kind, ...also].some((one) => one?.test(session.name))
  const days = daysMeant(glance)
  const onDays = dues.filter(({ day }) => days.includes(day))
  // What it names is over.
  const isPast =
    !days.length &&
    periodsIn(question.replace(WHERE_TO, ''), glance.today, 'future').some(({ to }) => to < glance.today)
  // 元旦放假，长跑提到 1 号: the day that it names is where it shall go.
  const isWhereTo =
    (changeAsked(question) === 'move' &&
      !onDays.some(isOfKind) &&
      wantedDay(glance, days[0] ?? '') === days[0]) ||
    isOnlyReason(glance, onDays)
  const among = (days.length && !isWhereTo) || isPast ? onDays : dues
  const named = (onDays.length ? onDays : dues).filter(({ session }) => session.name === name)
  // 这个月的 30 公里那次 may stand in the next; 明天跑 10 公里 is no other day's.
  const calledIn = (some: readonly Due[]) => some.filter((due) => isCalled(due, question))
  const isOfDay = new Set(days.map(mondayOf)).size === 1 || isEachWeek(question)
  const called = calledIn(among).length || isOfDay ? calledIn(among) : calledIn(dues)
  const ofKind = among.filter(isOfKind)
  const keeps = /(?:只(?:留|保留|跑|练|要|做)|就[留剩]|除了)([^，。]{2,12})/.exec(question)?.[1] ?? ''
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
    (days.length && !isWhereTo) || isEach ? ofKind : nearestTo(ofKind, glance),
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

const CHANGES_FAR: readonly (Does | null)[] = ['move', 'free', 'only', 'less', 'more', 'replace', 'time']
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

/** 这周感冒了 课都往后推一周: the days on which something ails say only why. */
function daysOfShift(glance: Glance): DateKey[] {
  const wish = glance.question.split(/[\s，,。；;！!]+/).filter((part) => changeAsked(part) === 'move')
  const isApart = wish.length === 1 && !daysNamedIn({ ...glance, question: wish[0]! }).length
  return isApart && /课|计划|训练|全部?|所有/.test(wish[0]!) ? [] : daysMeant(glance)
}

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
  if (isWhole && !daysOfShift(glance).length && !kindNamed(glance) && changeAsked(glance.question) === 'move')
    // To the end of the plan, so that no later week gives way
    return allAhead(glance).filter(({ session }) => !session.isRace)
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
export const meant = (glance: Glance): Due | undefined => sessionsMeant(glance)[0]

export const askedSession = (glance: Glance) => {
  const due = meant(glance) ?? (daysMeant(glance).length ? undefined : ahead(glance)[0])
  return due && inWords(due.session)
}
