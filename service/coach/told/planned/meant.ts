/*
 * Works out which planned sessions a question speaks of. ahead is the base: the sessions to come,
 * narrowed by the wording, and hasPlan merely asks whether it is empty. duesMeant and runMeant
 * narrow that by day, kind, name and the day told before. For questions over many sessions,
 * sessionsAsked first collects all that fit, and chosenOf then takes one of them by its place.
 * Nothing here builds sentences; the callers do that.
 */
import { mondayOf, shiftDateKey } from '../../../../src/lib/time.ts'
import { weekdayName } from '../../../../src/training/format.ts'
import { type Glance } from '../../../figures/glance.ts'
import { type Period, periodsIn } from '../../../figures/periods.ts'
import {
  aheadAsDrafted as allAhead,
  type Due,
  isInMorning,
  isOfTeam,
  wholeAhead,
} from '../../../figures/plan.ts'
import { numberIn } from '../../../figures/words.ts'
import { type Kind, kindIn } from './kinds.ts'
import {
  AFTER_NAMED,
  asksWhichDay,
  dayToldBefore,
  eachWeek,
  FURTHER,
  headSaid,
  isWithin,
  kindSaid,
  LAST,
  OF_SAID,
  read,
  sessionDayBefore,
  spanMeant,
} from './times.ts'

/** Which of what is planned a question means */

/** 我自己有课吗 leaves the team's out. */
export function ahead(glance: Glance): Due[] {
  // 二号本来有啥, after a draft for that day
  const all = /本来|原来|原先/.test(glance.question) ? wholeAhead(glance) : allAhead(glance)
  // 没有计划 and 没有课表 leave the team's out as well, so there hasPlan is false for somebody who has
  // only team sessions.
  return /自己(的|有|这|下)|我自己|没有?(计划|课表)/.test(glance.question)
    ? all.filter((due) => !isOfTeam(due))
    : all
}

/**
 * In days, despite the name.
 */
const MONTHS_NEAR = 60
/** 1 月哪几天是间歇, in December: no record answers what is planned. */
export function asksOfPlan(glance: Glance): boolean {
  const { question, today } = glance
  // 4×2500 每组配速
  const isOfReps = /\d[×xX*乘]\d{3,4}/.test(question.replaceAll(' ', ''))
  // Has to come before the next check, whose test for three digits in a row would turn 4×2500
  // away.
  if (hasPlan(glance) && isOfReps && !/[跑练][了过完]|上[个周次]|昨|平均|最快/.test(question)) return true
  // Words of what was run, and long numbers, point to records and not to the plan.
  if (
    !hasPlan(glance) ||
    /[跑练骑][了过]|完成|上[个周次]|去年|今年|\d{3}|平时|那[次趟]|比赛成绩|[咋么啥]那么[多少快慢]/.test(
      question,
    )
  )
    return false
  const named = periodsIn(question, today, 'future').filter(({ to }) => to >= today)
  // A whole month counts only if it starts after today, within 60 days, and has a session in it.
  // On 10 December January is 22 days away and passes if something stands there.
  const isNear = ({ from, of }: Period) =>
    of === 'month' &&
    from > today &&
    wholeAhead(glance).some((due) => due.day.startsWith(from.slice(0, 7))) &&
    from <= shiftDateKey(today, MONTHS_NEAR)
  // One sign is enough. A bare date isn't: it needs a word for the plan, a near month, or a named
  // kind with a coming day or a question for the day.
  return (
    /还[得要](跑|练)|还没跑的|前.{0,6}还.{0,3}跑|最近还有/.test(question) ||
    (named.length > 0 && /安排|排了|排的|计划|课表|给我[歇休]/.test(question)) ||
    named.some(isNear) ||
    // 这周长距离是哪天
    (read(glance).kind !== undefined &&
      named.length > 0 &&
      /是?(哪天|周几|星期几|几号)[？?]*$/.test(question)) ||
    // 这周六的长距离什么配速
    (read(glance).kind !== undefined && named.some(({ of, from }) => of === 'day' && from > today))
  )
}

/** 4×2500 and 28 公里 are names, too. */
function isCalled({ session }: Due, question: string): boolean {
  // Spaces are dropped from the name, so 4×2500 finds a session called 4 × 2500. Once repeats are
  // given, only they decide.
  const [, times, metres] = /(\d+)\s*[×xX*乘个组]\s*(\d{3,4})/.exec(question) ?? []
  if (times) return session.name.replaceAll(' ', '').includes(`${times}×${metres}`)
  // A lone number such as 2500 is taken as the length of a repeat, unless it is a year or
  // kilometres.
  const [, alone] = /(?<![\d.])(\d{3,4})(?![\d年]|公里)/.exec(question) ?? []
  if (alone) return session.name.includes(`× ${alone} `)
  const km = kmCalled(question)
  // Asked for 28, a session of 27.6 km fits and one of 27.5 doesn't.
  return km !== undefined && Math.abs(session.km - km) < 0.5
}

/** 哪天跑 30 */
export function kmCalled(question: string): number | undefined {
  // Without 公里 only 10 to 49 count as kilometres, and not before a unit of time: 跑 30 gives 30, 跑
  // 30 分钟 gives undefined.
  const [, ...told] =
    /(\d+(?:\.\d+)?)公里|(?:跑|个|[那第][^\s]?[次个堂])([1-4]\d)(?![\d号点分组秒天×x*])|(?<!\d)([1-4]\d)的/.exec(
      question.replaceAll(' ', ''),
    ) ?? []
  // At most one of the three groups is filled, by whichever alternative matched.
  const km = told.find(Boolean)
  return km ? Number(km) : undefined
}

/** 这周六的长距离, which stands on Sunday */
export function besideNamed(glance: Glance): Due | undefined {
  const { periods, kind } = read(glance)
  const [named, another] = periods
  // Only for one named day and no yes-or-no question: 周六有长距离吗 wants a no, not Sunday's run.
  if (!kind || named?.of !== 'day' || another || /[吗吧不没嘛有]/.test(glance.question)) return undefined
  const ofWeek = ahead(glance).filter((due) => kind[1](due) && mondayOf(due.day) === mondayOf(named.from))
  // Undefined if the kind does stand on the named day, as then nothing needs to be moved.
  return ofWeek.some(({ day }) => day === named.from) ? undefined : ofWeek[0]
}

/** The sessions of which it speaks: of the days, the kind or the name that it says, else the next one */
export function duesMeant(glance: Glance): Due[] {
  const { question } = glance
  const { periods, kind } = read(glance)
  const all = ahead(glance)
  const onDays = periods.length ? all.filter((due) => periods.some((period) => isWithin(due, period))) : all
  const called = onDays.filter((due) => isCalled(due, question) || question.includes(due.session.name))
  const ofKind = kind ? onDays.filter(kind[1]) : []
  // A name in the question beats its kind. A kind that isn't found leaves this empty and doesn't
  // fall back to other sessions of those days.
  const found = called.length ? called : kind ? ofKind : onDays
  const elsewhere = found.length ? undefined : besideNamed(glance)
  if (elsewhere) return [elsewhere]
  // 跑多快 after 下一次间歇在周三: of that one
  const isFurther = FURTHER.test(question)
  // The day told before counts only where the question names no day itself, or asks for something
  // further.
  const then = periods.length && !isFurther ? undefined : sessionDayBefore(glance)
  // A further one may lie outside the named days, so the whole plan is searched again.
  const among = isFurther ? all.filter((due) => !kind || kind[1](due)) : found
  const ofThen =
    then && (isFurther || !/下一?[次个堂节回]/.test(question))
      ? among.filter((due) => isWithin(due, then))
      : []
  if (ofThen.length) return ofThen
  // Named days give all of their sessions, no day gives just the first. Either may be empty.
  return periods.length ? found : found.slice(0, 1)
}

/** A run, where there is one */
export const runMeant = (glance: Glance): Due | undefined => {
  const all = duesMeant(glance)
  // 配速呢 after 下个月最长一次在 1 月 24 日
  const then = read(glance).periods.some(({ of }) => of === 'day') ? undefined : sessionDayBefore(glance)
  const ofThen = then ? all.filter((due) => isWithin(due, then)) : []
  // 明天跑完，周一还跑吗
  const dues = /(完|[跑练]了).{0,12}(还|再)/.test(glance.question)
    ? [...all].reverse()
    : ofThen.length
      ? ofThen
      : all
  // A strength session that comes first doesn't hide a run after it. For 明天跑完，周一还跑吗 the list is
  // reversed, so that Monday's is found before tomorrow's.
  return dues.find(({ session }) => session.isRun) ?? dues[0]
}

/** 我 2 月那场马拉松配速多少 asks of a race that was run, where none is planned then. */
export function isOfPastRace(glance: Glance): boolean {
  // Without a named period any race ahead is enough to make this false.
  const { periods } = read(glance)
  return (
    /那[场次].{0,4}(比赛|马拉松|半马|全马)|(比赛|马拉松|半马|全马)那[场次]/.test(glance.question) &&
    !ahead(glance).some(
      (due) => due.session.isRace && (!periods.length || periods.some((period) => isWithin(due, period))),
    )
  )
}

/** Somebody without a plan gets the advice that holds for everybody. */
export const hasPlan = (glance: Glance) => ahead(glance).length > 0

const EXCEPTED = /除了?([^，。\s]{2,6})/
/** 除了周日, 除了长跑 */
const withoutExcepted = (dues: readonly Due[], { question, today }: Glance): Due[] => {
  // Compared by weekday and not by date, so 除了周日 drops all Sundays and not just the next.
  const [, excepted = ''] = EXCEPTED.exec(question) ?? []
  const kind = kindIn(excepted)
  const gone = periodsIn(excepted, today, 'future').map(({ from }) => weekdayName(from))
  return dues.filter((due) => !gone.includes(weekdayName(due.day)) && !kind?.[1](due))
}

/**
 * A bare distance sets a lower limit from here on: 30 公里 gives 30, but 10 公里 gives 0, which is no
 * limit.
 */
const LONG_KM = 20
/** 30 公里以上 */
const kmAtLeast = (text: string): number => {
  // 30 公里以上 fills the first group, 超过 30 公里 the second; neither gives 0.
  const [, above, over] =
    /(\d+)(?:公里|k)?(?:以上|多公里|往上)|(?:超过|大于|过)(\d+)(?:公里|k|的|$)/i.exec(
      text.replaceAll(' ', ''),
    ) ?? []
  return Number(above ?? over ?? 0)
}
/** 第一次 30 公里 may be 31. */
function leastKm({ question }: Glance): number {
  const called = kmCalled(question) ?? 0
  return kmAtLeast(question) || (called >= LONG_KM ? called : 0)
}

/**
 * What sessionsAsked found and by which limits, so that chosenOf and the wording need not read the
 * question again for them.
 */
export interface Asked {
  dues: Due[]
  /**
   * Undefined where no limit in time holds.
   */
  span: Period | undefined
  /** 长距离, 30 公里以上的课, 跑步 */
  name: string
  /** Kilometres; 0 where any length will do */
  least: number
  kind: Kind | undefined
}

/** All of the sessions that it asks for; the race itself is none. */
export function sessionsAsked(glance: Glance): Asked {
  const { question } = glance
  const { periods, kind: called } = read(glance)
  // With 除了长跑 the kind is looked for in the rest of the question, or the excluded kind would pass
  // for the wanted one.
  const named = EXCEPTED.test(question) ? kindIn(question.replace(EXCEPTED, '')) : called
  // 最后一次是哪天 after 赛前有 7 次间歇
  const isOfSaid = OF_SAID.some((words) => words.test(question))
  const kind = named ?? (isOfSaid ? kindSaid(glance) : undefined)
  // A limit of its own wins; one from the earlier answer is taken up only by a question that
  // refers back.
  const least = leastKm(glance) || (isOfSaid ? kmAtLeast(headSaid(glance)) : 0)
  const isOfAll = /课|练|堂|节(?!奏)/.test(question)
  const isOfMore = isOfSaid || least > 0 || /[一总]共/.test(question) || AFTER_NAMED.test(question)
  // 周四是力量日吗，那哪天是
  const isOfOtherDay = periods[0]?.of === 'day' && /[？?吗日]\s*那?是?哪天/.test(question)
  // From narrow to wide: a span that was meant, then the first named period. That period is
  // skipped where the question reaches past it, as a count or a search for another day does.
  const span = spanMeant(glance) ?? (isOfMore || isOfOtherDay ? undefined : periods[0]) ?? eachWeek(glance)
  // Without a kind only runs are kept, unless a word such as 课 or 练 opens it to all sessions.
  const dues = withoutExcepted(ahead(glance), glance).filter(
    (due) =>
      !due.session.isRace &&
      (!span || isWithin(due, span)) &&
      (kind ? kind[1](due) : due.session.isRun || isOfAll) &&
      (!/早起|早上|早晨/.test(question) || isInMorning(due)) &&
      due.session.km >= least,
  )
  const sort = kind?.[2] ?? (isOfAll || least ? '课' : '跑步')
  const name = least ? `${least}公里以上的${sort}` : sort
  return { dues, span, name, least, kind }
}

/**
 * due is undefined where the place asked for doesn't exist; which still says what was looked for.
 */
export interface Chosen {
  due: Due | undefined
  which: string
}

/** Of several the one that it asks for: 再下一个 comes after the one that was talked of, 第三个 is the third. */
export function chosenOf(glance: Glance, { dues, kind, least, span }: Asked): Chosen {
  // With no kind, length or span the choice is made from everything ahead, races included, which
  // dues leaves out.
  const { question } = glance
  // 明年第一次跑步
  const among = kind || least || span ? dues : ahead(glance)
  const that = asksWhichDay(glance) && dayToldBefore(glance)
  if (that) return { due: among.find((due) => isWithin(due, that)), which: '那一次' }
  const named = read(glance).periods.find(({ of }) => of === 'day')?.from
  const isAfterNamed = named !== undefined && AFTER_NAMED.test(question)
  if (isAfterNamed || FURTHER.test(question)) {
    // Date keys sort as text and the empty string sorts first, so this is the later of the two
    // days, or empty if neither is known.
    const then = [named ?? '', dayToldBefore(glance)?.from ?? ''].sort().at(-1)
    // Without a day to start from, the next session is the first in the list and the further one
    // is the second.
    return { due: then ? among.find(({ day }) => day > then) : among[1], which: '再下一次' }
  }
  const [, place] =
    /第([一二三四五\d])[次个堂节回]/.exec(question.replace(/头一?(?=[次个堂回])/, '第一')) ?? []
  // 第三个 reads index 2. A list that is too short gives undefined.
  if (place) return { due: among[numberIn(place) - 1], which: `第${place}次` }
  if (LAST.test(question)) return { due: dues.at(-1), which: '最后一次' }
  const isOfSaid = kind !== undefined && !read(glance).kind
  // said is cleared, so that duesMeant goes by this question alone. A kind taken from the earlier
  // answer isn't in the question, so there the first of dues is used.
  return { due: isOfSaid ? dues[0] : duesMeant({ ...glance, said: null })[0], which: '下一次' }
}
