/*
 * Turns a question into the dates it is about, and finds the date to which a session shall go.
 * Both ways first bring the wording into one order with inOrder; the first then cuts the
 * destination out with WHERE_TO, while the second reads just that. The periods found carry at and
 * end, offsets into the very string they were read from, so that string must not change until the
 * wishes are sorted from the reasons. Special readings are tried before general ones, and the
 * first that fits decides.
 */
import { daysBetween, mondayOf, shiftDateKey, type DateKey, weekdayIndex } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import type { Glance } from '../figures/glance.ts'
import { nextRace } from '../figures/races.ts'
import { numberIn } from '../figures/words.ts'
import { likelihoodOf } from './choosing.ts'
import { changeAsked, type Does, wishOf } from './reading/change.ts'
import { lengthOf, periodsIn, withoutPeriods, type Period } from '../figures/periods.ts'
import { withWeekdays } from './reading/week-wish.ts'

/** Which days a question is about */

// ---- The days that it names ----

export const DAYS_OF_WEEK = 7

/** 今天把明天的长跑跑了 means 把明天的长跑提前到今天. */
const DONE_EARLY = /(今天|今晚|明天)([^把，。]{0,6})把(.+?)(?:做|跑|练)(?:了|掉)/
/** 明天的长距离今天下午跑了算了 means it, too. */
const DONE_THEN =
  /((?:明[天早]|后天|周[一二三四五六日天]|\d+号)(?:的|那|长|间歇|坡|恢复|课)[^，。今明周]{0,6}?)[，\s]*我?((?:今天|今晚|今早|明天|明早|明晚|周[一二三四五六日天])(?:早上|上午|中午|下午|傍晚|晚上)?)(?:就|先|直接|一起|把[它他]){0,2}(?:跑|做|练)(?:了|掉|完)/
/** 周五的休息换到周四: what matters is the day that becomes free. */
const REST_MOVES = /\S*?休息日?(?:从周.)?(?:能不能|可以|给我|帮我)?[挪换改移调放]到/
/**
 * 周五的休息换到周四 becomes 休息周四: with 换到 gone, WHERE_TO no longer cuts 周四 out as a destination.
 */
export const inOrder = (question: string) =>
  question
    .replace(DONE_EARLY, '$2把$3提前到$1')
    .replace(DONE_THEN, '把$1提前到$2')
    .replace(REST_MOVES, '休息')
    .replace(/明后[两二]?天/, '明天后天')

/** 周五 in 提前到周五 is where a session goes, not where it stands. */
export const WHERE_TO =
  /(?:(?<=[挪换改移调提前早晚迟延推放排合并补])[到成在]|(?<=(?<![别不][^，。；]{0,4})[放排])(?=周|明天|后天|\d{1,2}号))([^，。；]+)/
/** 下周只有周二有空, 除了周末都没空 */
export const KEEPS_NAMED =
  /(跑步|训练)日?.{0,3}定[在成]|(?<!不)(只(有|能|剩|留|跑|想)|就[留剩]).{0,6}(周|明|后天)|就(周|明天|后天)[^改换变挪减]{0,8}(能|有空|跑)|[能可]以?跑的只有|除了.*[周天].*(没|不|忙|加班|休|都要|别|删|取消|拿掉|去掉|歇)|保留.*(周|明天|后天)|(其他|其余|别的).{0,4}(休|拿|删|取消|去掉|歇|推|挪|延|不(?!动|变|改|用|减))/
/** 元旦前后 */
const AROUND = /前后/

/**
 * Limits two things: how many different days a weekly wish may repeat, and how long a period may
 * be to count as kept.
 */
const MOST_KEPT_DAYS = 3
const EACH_WEEK =
  /(以后|往后|今后)(?!再说)[^\s，。]{0,6}周[一二三四五六日天]|后面的?(每个?)?周|每个?周[一二三四五六日天]|从[^，。]{1,5}(起|开始)\S{0,3}周[一二三四五六日天]\S{0,3}(都|也|不|别)/
/** 以后别给我排力量了, 再也不跑坡了: as long as anything is planned */
export const isForGood = (question: string) =>
  /(跑步|训练)日.{0,3}定[在成]|后面(所有|全部|每)|以后(?!再说)|往后(?!推|挪|延|顺|移|放|改|换|调)|今后|从现在起|从今天起|再也不|从[^，。]{1,5}(起|开始)\S*(都|也|不|别)|别再(给我)?(排|安排)|一直(都)?(别|不)/.test(
    question,
  )
/**
 * With null in the list, a weekly wording passes even where no change is recognised.
 */
const FOR_EACH_WEEK: readonly (Does | null)[] = ['free', 'less', 'more', 'replace', 'time']
export const isEachWeek = (question: string) =>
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
  // One less, as the day at the edge counts too: the last two days of a period ending on the 31st
  // run from the 30th.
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
  // For a Sunday and 前两天 this gives Friday and Saturday; the Sunday itself stays out.
  return count
    ? {
        from: shiftDateKey(period.from, -numberIn(count)),
        to: shiftDateKey(period.from, -1),
        name: `前${count}天`,
        of: 'days',
      }
    : null
}

/**
 * Last of the readings in untilThen: 下周前三天 would match the first test here and mean the time
 * before that week, had partNamed not taken it already. 之前 and 才能 stop on the day before, while 到
 * and 晚上才 include the day itself.
 */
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
export const ONLY_WORKDAYS = /(平时|平日|平常|工作日|上班的?日子?)(?!一样|的?[量配水])/

/**
 * Weekdays count from Monday as 0, which is why weekdayIndex can be added to a Monday elsewhere.
 */
export const SATURDAY = 5
export const DAYS_LOOKED_AT = 28

/** 下周三起年假，一直到周日: from one to the other */
function stretchNamed(words: string, today: DateKey): DateKey[] | null {
  const [first, last, ...more] = periodsIn(words, today, 'future').filter(({ of }) => of === 'day')
  if (!first || !last || more.length || first.from < today) return null
  const between = words.slice(first.end, last.at)
  if (!/^(起|开始|就?走|出发)/.test(between) || !between.endsWith('到')) return null
  const days = daysBetween(first.from, last.from)
  // Each weekday is read on its own, so the end may come out before the start. From Wednesday the
  // 12th to a Sunday read as the 9th is -3 days, which becomes 4, and with the first day included
  // 5: the 12th to the 16th.
  return datesFrom(first.from, (days < 0 ? ((days % 7) + 7) % 7 : days) + 1)
}

/** So little speaks for a wish in what only says why. */
const ONLY_WHY = 0.2

/** 周三照跑, 腿留给周日 */
export const LEAVES_ALONE = /随意|随便|不限|没问题|照[旧常跑练]|不(要|用|能)?动|不变|别动|留着|留给/

const STAYS_PUT = /照[旧常跑练]|不(要|用|能)?动[吧啊]?$|不变$|别[动删]|留着|保留$|(还是?|要)[跑练][吧啊]?$/

/** 周一别练了，周日跑完肯定瘫; 月底交报告，30 号 31 号没空: the days that are meant, not those that say why */
function ofWishes<Named extends Period & { at: number; end: number }>(
  periods: Named[],
  words: string,
): Named[] {
  // 平日最多半小时，周末随意
  if (ONLY_WORKDAYS.test(words) && !KEEPS_NAMED.test(words))
    return periods.filter(({ at }) => !words.startsWith('周末', at))
  // With 其他 or 别的 the days named and the wider period are both needed, so nothing is sorted out.
  if (periods.length < 2 || /(其他|其余|别的)/.test(words)) return periods
  const isVague = ({ at, end }: Named) => /月底|最近|这段时间|^前/.test(words.slice(at, end))
  // A clause is a reason if it leaves its days alone or hardly sounds like a change.
  const reasons = [...words.matchAll(/[^\s，,。；;！!]+/g)].filter(
    ([part]) => LEAVES_ALONE.test(part) || likelihoodOf(part, ({ does }) => does !== undefined) < ONLY_WHY,
  )
  const isReason = ({ at }: Named) =>
    reasons.some(({ index, 0: part }) => at >= index && at < index + part.length)
  // 这两天嗓子冒烟，明天先跑一半; 今天膝盖疼 limits no wish for 这周.
  const isWider = (one: Named) =>
    /^[这那]/.test(words.slice(one.at)) &&
    periods.some(
      (other) =>
        other !== one &&
        (isReason(one) || !isReason(other)) &&
        other.from >= one.from &&
        other.to <= one.to &&
        lengthOf(other) < lengthOf(one),
    )
  // A wider 这 or 那 period gives way to a shorter one inside it, unless only the shorter one stands
  // in a reason. Where days are kept, both matter: one says which days, the other of what time.
  const exact = periods.filter((period) => !isVague(period) && (KEEPS_NAMED.test(words) || !isWider(period)))
  // 明天跑完，后天能不能不跑
  const isBehind = ({ end }: Named) => /^的?(课|长跑|长距离|间歇|坡跑?)?(跑|练|做)完/.test(words.slice(end))
  const meant = exact.filter((period) => !isReason(period) && !isBehind(period))
  // Falls back step by step, so a question that names periods doesn't lose them all here.
  return meant.length ? meant : exact.length ? exact : periods
}

/** 比赛前一周, 比赛那周 */
function daysOfRace(glance: Glance): DateKey[] | null {
  const [told, before] =
    /(?:比赛|赛|马拉松)(?:(前一周|前最后一周)|那一?周|当周|周)/.exec(glance.question) ?? []
  const race = told && nextRace(glance)
  // 前一周 counts back seven days from the race, whatever its weekday; 那周 starts on the Monday of the
  // race's week. Without a coming race the question is read on as usual.
  return race ? datesFrom(before ? shiftDateKey(race.date, -7) : mondayOf(race.date)) : null
}

/** 周五拔智齿，后面两天别安排: counted on from the day that says why */
function daysAfter(words: string, today: DateKey): DateKey[] | null {
  const [told, count] = /(?:后面|之后|接下来|完后?)的?([一两二三四五六七])天/.exec(words) ?? []
  const day = told && periodsIn(words.slice(0, words.indexOf(told)), today, 'future').at(-1)
  // Starts on the day after the one named: Friday and 后面两天 give Saturday and Sunday. A day that
  // isn't later than today is left to the other readings.
  return day && day.of === 'day' && day.from > today
    ? datesFrom(shiftDateKey(day.from, 1), numberIn(count))
    : null
}

const GOES_AWAY = /出差|旅游|旅行|滑雪|去玩|出去|回老家|培训|团建|出门|外地|徒步|露营/

/** 下周课都删了 周三的留着: those of the wider wish without that day */
function daysBesideKept(glance: Glance): DateKey[] | null {
  const { question, today } = glance
  const parts = question.split(/[\s，,。；;！!]+/).filter(Boolean)
  const kept = parts.filter((part) => STAYS_PUT.test(part) && periodsIn(part, today, 'future').length)
  const wish = parts.filter((part) => !kept.includes(part)).join(' ')
  const wide = periodsIn(wish, today, 'future').some((period) => lengthOf(period) > 1)
  // Only a wish over more than one day can have a day taken out of it.
  if (!kept.length || !wide) return null
  const staying = kept.flatMap((part) =>
    periodsIn(part, today, 'future').flatMap((period) => datesFrom(period.from, lengthOf(period))),
  )
  // This calls back into daysNamedIn, but just once: the wish no longer holds a clause that stays
  // put, so daysBesideKept gives null for it.
  const days = daysNamedIn({ ...glance, question: wish })
  // 周三 may be read as the 3rd while the wish covers the 8th to the 14th. As no kept date lies
  // among those days, the weekday decides and the 10th stays.
  const isKept = (day: DateKey) =>
    staying.includes(day) ||
    // 周三, of the week that goes
    (!staying.some((one) => days.includes(one)) && staying.map(weekdayIndex).includes(weekdayIndex(day)))
  return days.filter((day) => !isKept(day))
}

/**
 * An empty list means that no day could be told, or that the question leaves open which.
 */
export function daysNamedIn(glance: Glance): DateKey[] {
  const { question: asked, today } = glance
  const besideKept = daysBesideKept(glance)
  if (besideKept) return besideKept
  const ofRace = daysOfRace(glance)
  if (ofRace) return ofRace
  // 下周只有二四六能跑
  const question = withWeekdays(inOrder(asked))
  // The goal in 挪到周四 must not count among the days whose sessions change.
  const words = question.replace(WHERE_TO, '')
  const stretch = stretchNamed(words, today) ?? daysAfter(words, today)
  if (stretch) return stretch
  const more = AROUND.test(words) ? 1 : 0
  // 最近老岔气，间歇先别排 names no day.
  const spoken = periodsIn(words, today, 'future').filter(
    ({ at }) => !/^(最近|近期|近来|这阵|这段)/.test(words.slice(at)),
  )
  // 下周一想休息 周一的课删掉: one day, said twice
  const telling = spoken.filter(
    (one) =>
      !/^周[一二三四五六日天]/.test(words.slice(one.at)) ||
      !spoken.some(
        (other) =>
          other.of === 'day' &&
          words.startsWith('下', other.at) &&
          other.from > one.from &&
          weekdayIndex(other.from) === weekdayIndex(one.from),
      ),
  )
  // 刚才说周三，其实是周四
  const isMended = /其实是|不是[^，。]{1,6}是|我是说|说错/.test(words)
  // A correction leaves just the last period. ofWishes has to run before untilThen, whose results
  // no longer promise at and end.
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
  // 前后 widens by one day on both sides: a 1st of the month gives the 31st, the 1st and the 2nd.
  // What lies before today is cut off, without moving the end.
  const named = periods.flatMap(({ from, to }) => {
    const first = shiftDateKey(from, -more)
    const begins = first < today ? today : first
    return datesFrom(begins, daysBetween(begins, to) + 1 + more)
  })
  // 周三去北京，周五回来
  const [leaves, returns] = named
  // Wednesday and Friday become Wednesday to Friday.
  if (named.length === 2 && leaves! < returns! && /回来|到家|才回|返/.test(words))
    return datesFrom(leaves!, daysBetween(leaves!, returns!) + 1)
  const [, count = '0', unit] =
    /(?<!了|过|连着|连续|第|周|其[他它余]|别的|剩下|这|那|哪)(\d+|[一两三四五六七八九十])个?(天|周|星期)(?!后|前|一次|跑(?!不))/.exec(
      words,
    ) ?? []
  // Without a match the count is '0', so none of the tests on lasts below holds. 两周 gives 14.
  const lasts = numberIn(count) * (unit === '天' ? 1 : 7)
  // 下周想去滑雪三天 leaves open which.
  const isSomeOfWeek = periods.length === 1 && periods[0]!.of === 'week' && lasts > 1 && lasts < DAYS_OF_WEEK
  // An empty list here keeps the whole week from being cleared for a trip of three days.
  if (isSomeOfWeek && unit === '天' && GOES_AWAY.test(words) && changeAsked(question) === 'free') return []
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
  // Weekdays and not dates, so that the same set can be held against a week, a month or all the
  // weeks ahead. 周二和周四 give 1 and 3, and what is returned are the other days.
  const weekdays = new Set(
    kept.flatMap((period) => datesFrom(period.from, lengthOf(period)).map(weekdayIndex)),
  )
  const week = datesFrom(mondayOf(kept[0]?.from ?? today))
  const isOther = (day: DateKey) => day >= today && !weekdays.has(weekdayIndex(day))
  // 下个月只有周末有时间
  const month = periods.find(({ of }) => of === 'month')
  if (kept.length && month) return datesFrom(month.from, lengthOf(month)).filter(isOther)
  // From tomorrow on, 7 × 16 = 112 days, less the weekdays kept.
  if (kept.length && isForGood(question))
    return datesFrom(shiftDateKey(today, 1), DAYS_OF_WEEK * WEEKS_AHEAD.length).filter(isOther)
  // At a weekend 只有周末能跑 is about the weeks to come.
  const others = [week, week.map((day) => shiftDateKey(day, 7))].map((days) => days.filter(isOther))
  // Takes this week if any other day is left in it, else the next. Without a kept period there is
  // nothing to tell the others from.
  return kept.length ? (others.find(({ length }) => length) ?? []) : []
}

// ---- The day where a session shall go ----

/** 往后推一天, 提前两天; 0 where it doesn't say */
export function daysToMove({ question: asked, today }: Pick<Glance, 'question' | 'today'>): number {
  // 后面两周 is when, and not how far.
  const question = withoutPeriods(asked, today)
  const [, count, unit] = /([一两二三1-7])个?(天|周)/.exec(question) ?? []
  // 其他都往后推
  if (!count && /(都|全|整个).*(往后[推挪延]|顺延|推迟|延后)/.test(question)) return 1
  // 换一天 asks for some other day and not for a distance of one.
  if (!count || !unit || /换.{0,2}一天/.test(question)) return 0
  const days = numberIn(count) * (unit === '周' ? 7 : 1)
  // Tested before the words for later, so 提前两天 is -2.
  if (/提前|往前/.test(question)) return -days
  // A bare 挪 needs more than one day to count as a distance: 挪两天 is 2, 挪一天 is 0.
  return /推|延|迟|拖|后|晚/.test(question) || (days > 1 && question.includes('挪')) ? days : 0
}

/** 周四 in 把周三的间歇挪到周四, nearest to the day that it stands on now; the next one in 往后推一天 */
export function wantedDay(glance: Glance, from: DateKey): DateKey | undefined {
  const { question, today } = glance
  const wish = wishOf(glance)
  // A wish that says only where it must not go ends here with undefined, and no day is guessed
  // from the wording.
  if (wish?.to ?? wish?.not) return wish?.to
  const [, place = ''] = WHERE_TO.exec(inOrder(question)) ?? []
  const [named] = periodsIn(place, today, 'future')
  if (named) {
    // A date or a whole period stands as read, by its first day; only a single weekday is fitted
    // to the session's week below.
    if (!place.startsWith('周') || named.of !== 'day') return named.from
    // Of the same week, where that isn't over
    const ofWeek = shiftDateKey(mondayOf(from), weekdayIndex(named.from))
    const before = shiftDateKey(ofWeek, -7)
    // For a session on Wednesday the 12th, 提前到周五 can't mean the 14th, so it is the 7th, provided
    // that is still to come.
    if (/提前|往前/.test(question) && ofWeek > from && before > today) return before
    // On a Saturday nobody calls that day 周六.
    return ofWeek > today ? ofWeek : shiftDateKey(ofWeek, 7)
  }
  const days = daysToMove({ question, today })
  // 0 means that no distance was told, not that the session stays on its day.
  return days ? shiftDateKey(from, days) : undefined
}
