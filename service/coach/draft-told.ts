/*
 * Compares what stands on each changed day before and after, and puts the difference into one
 * Chinese sentence. draftInWords has stepsOf sort the sessions into moved, remade, gone and added,
 * words each group on its own and joins the parts with commas. Sessions are matched by the
 * identity of their details object, so a move has to carry the same object to the new day: an
 * equal copy would be told as remade. From three sessions on, the wording looks for what they have
 * in common instead of listing them.
 */
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { plannedSession } from '../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { quantityText } from '../../src/training/quantities.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { formatPaceText } from '../../src/training/workout/coach-words.ts'
import { sessionTimeAndPlace } from '../../src/training/workout/time-place.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { inWords, isHard } from '../figures/plan.ts'
import { dayText, secondsPerKm, shortNumber, spaced } from '../figures/words.ts'
import type { DayChange } from '../plans/day-changes.ts'

/** What a draft does, read from the draft itself: so no sentence says more, less or anything else than its card. */

interface Placed {
  day: DateKey
  details: TrainSetDetails
}

/**
 * Builds a schedule entry around bare details, so that drafted sessions are named and judged by
 * the same functions as planned ones.
 */
export const sessionIn = ({ day, details }: Placed) =>
  plannedSession(planEntryFromSchedule({ id: 0, date: day, details }, day))
/** 长距离 26 公里 */
export const nameOf = (one: Placed): string => inWords(sessionIn(one))
/** 长距离 of any length, × 2500 米 of any number */
const kindOf = ({ details }: Placed) =>
  (details.name ?? '').replaceAll(/\d+(?= ×)|[\d.]+ (公里|分钟)/g, '').trim()

/** 间歇, 上坡, where nothing but the number of repeats tells them apart */
const kindInWords = (one: Placed) =>
  kindOf(one)
    .replace(/^×.*/, '间歇')
    .replace(/\s*×.*/, '')

/**
 * A set without a trainTask counts as 0, so a sum of 0 does not mean that there are no sessions.
 */
export const kmOf = (sets: readonly TrainSetDetails[]) =>
  sumOf(sets.map(({ trainTask }) => (trainTask ? treeDistanceKm(trainTask) : 0)))

// ---- What becomes of each session ----

interface Became {
  from: Placed
  to: Placed
}

/**
 * What stays on its day as the same object is in none of these lists, and so is not mentioned.
 */
interface Steps {
  /** The same session on another day */
  moved: Became[]
  /** Another one in its place, or the same as another length, pace or hour */
  remade: Became[]
  /**
   * Left without a partner: one that another session replaces is taken out of here and stands in
   * remade.
   */
  gone: Placed[]
  added: Placed[]
}

const sideOf = (days: readonly DayChange[], side: 'before' | 'after'): Placed[] =>
  days.flatMap((day) => day[side].map((details) => ({ day: day.date, details })))

function stepsOf(days: readonly DayChange[]): Steps {
  const [before, after] = [sideOf(days, 'before'), sideOf(days, 'after')]
  const sameIn = (others: readonly Placed[], { details }: Placed) =>
    others.find((other) => other.details === details)
  const moved = before.flatMap((from) => {
    const to = sameIn(after, from)
    return to && to.day !== from.day ? [{ from, to }] : []
  })
  const gone = before.filter((one) => !sameIn(after, one))
  const remade: Became[] = []
  const added: Placed[] = []
  // Each new session looks for the one it replaces: same kind on the same day, same kind on
  // another day, same activity on the day, then whatever else went from that day. If 4 × 2500 米
  // and 恢复跑 7 公里 go and 恢复跑 5 公里 comes, it pairs with the 恢复跑, and the repeats stay gone.
  for (const to of after.filter((one) => !sameIn(before, one))) {
    const ofDay = gone.filter(({ day }) => day === to.day)
    const isOfKind = (one: Placed) => kindOf(one) === kindOf(to)
    const from =
      ofDay.find(isOfKind) ??
      gone.find(isOfKind) ??
      ofDay.find(({ details }) => details.activityType === to.details.activityType) ??
      ofDay[0]
    // Taking the partner out keeps it from being paired twice, and what is left in the list at the
    // end is really gone.
    if (from) remade.push({ from: gone.splice(gone.indexOf(from), 1)[0]!, to })
    else added.push(to)
  }
  return { moved, remade, gone, added }
}

// ---- In words ----

/** So many are named one by one. */
const FEW = 3

/** 周三、周五; of many only from when to when */
function daysInWords(all: readonly DateKey[], today: DateKey): string {
  const days = [...new Set(all)].sort()
  const names = days.map((day) => dayText(day, today))
  // Up to four days are listed. Five or more become a span from the first to the last, even if
  // days between them are untouched.
  return names.length > 4 ? `${names[0]}到${names.at(-1)}` : names.join('、')
}

/**
 * False for an empty list, too, which slowerBy relies on to return 0 when it has no changes to
 * compare.
 */
const isAlike = (texts: readonly string[]) => new Set(texts).size === 1

/** 周三的 4 × 2500 米; of many what they have in common: 往后 6 次下肢力量 */
function sessionsInWords(all: readonly Placed[], today: DateKey): string {
  if (all.length <= FEW && new Set(all.map(({ day }) => day)).size === all.length)
    return all.map((one) => `${dayText(one.day, today)}的${nameOf(one)}`).join('、')
  const days = [...new Set(all.map(({ day }) => day))]
  if (days.length === 1) return `${dayText(days[0]!, today)}的${all.map(nameOf).join('和')}`
  const weekdays = days.map(weekdayName)
  // The kind is tried before the weekday, as 6 次下肢力量 says more than six sessions on a Tuesday.
  // Only when neither is shared does a bare count with the days remain.
  if (isAlike(all.map(kindOf))) return `往后 ${all.length} 次${kindInWords(all[0]!)}`
  if (days.length > FEW && isAlike(weekdays)) return `往后 ${days.length} 个${weekdays[0]}的课`
  return `${daysInWords(days, today)}的 ${all.length} 堂课`
}

/**
 * A range with the same pace at both ends, such as 5:30-5:30, is one target pace. paceOf shortens
 * it to 5:30 before formatting.
 */
const FIXED_PACE = /^(\d+[':]\d\d)-\1$/
const isPaceFixed = ({ details }: Placed) => FIXED_PACE.test(details.paceRange ?? '')
const paceOf = ({ details }: Placed) => `配速 ${formatPaceText(details.paceRange?.replace(FIXED_PACE, '$1'))}`

/** What is another one about it, beside its name */
function factsInWords({ from, to }: Became): string[] {
  const isSameKind = kindOf(from) === kindOf(to)
  const [was, now] = [from.details, to.details]
  const [warmupBefore, warmup] = [was, now].map((details) => {
    const { warmup: before } = sessionFacts(details)
    return before && quantityText(before)
  })
  const [hourBefore, hour] = [was, now].map((details) => sessionTimeAndPlace(details).time)
  const [kmBefore, km] = [was, now].map((details) => shortNumber(kmOf([details])))
  // A single target pace is told in any case, a range only if the kind stayed and the range
  // changed, since another kind brings its own pace anyway.
  const isPaced = isPaceFixed(to) || (isSameKind && was.paceRange !== now.paceRange)
  return [
    km !== kmBefore && km !== '0' && !nameOf(to).includes('公里') ? `共 ${km} 公里` : '',
    isPaced ? paceOf(to) : '',
    isSameKind && warmup && warmup !== warmupBefore && km === kmBefore ? `热身 ${warmup}` : '',
    isSameKind && hour && hour !== hourBefore ? `放到${hour}` : '',
  ].filter(Boolean)
}

function remadeInWords(one: Became, today: DateKey): string {
  const { from, to } = one
  const [was, now] = [from, to].map(nameOf)
  const goes = from.day === to.day ? [] : [`挪到${dayText(to.day, today)}`]
  const verb = kindOf(from) === kindOf(to) ? '改成' : '换成'
  const made = [...(was === now ? [] : [now]), ...factsInWords(one)].join('，')
  // If only the hour changes, the text already starts with its own verb 放到, and 改成 before it would
  // be one too many.
  const how = made.startsWith('放到') ? '' : verb
  return `${dayText(from.day, today)}的${was}${[...goes, made && how + made].filter(Boolean).join('，')}`
}

/** Seconds a kilometre by which every one is slower, where that is all that is changed */
function slowerBy(all: readonly Became[]): number {
  const isOnlyPace = all.every(
    ({ from, to }) => nameOf(from) === nameOf(to) && from.details.paceRange !== to.details.paceRange,
  )
  const changes = isOnlyPace
    ? all.map(({ from, to }) =>
        Math.round(secondsPerKm(to.details.paceRange!) - secondsPerKm(from.details.paceRange!)),
      )
    : []
  // Positive is slower, negative faster. If each goes from 330 to 345 seconds this gives 15.
  // Unequal changes give 0, which the caller takes as nothing in common.
  return isAlike(changes.map(String)) ? changes[0]! : 0
}

const sameHour = (all: readonly Became[]) =>
  all.every(({ from, to }) => sessionTimeAndPlace(from.details).time === sessionTimeAndPlace(to.details).time)

function allRemadeInWords(all: readonly Became[], today: DateKey): string {
  // One or two are told in full. None gives an empty string, which draftInWords filters out.
  if (all.length < FEW) return all.map((one) => remadeInWords(one, today)).join('，')
  const days = daysInWords(
    all.map(({ to }) => to.day),
    today,
  )
  const seconds = slowerBy(all)
  if (seconds) return `${days}每公里都${seconds > 0 ? '慢' : '快'} ${Math.abs(seconds)} 秒`
  const names = all.map(({ to }) => nameOf(to))
  // 力量课都挪到周二晚上
  const [first] = all
  const isMoved = all.every(({ from, to }) => from.day !== to.day && nameOf(from) === nameOf(to))
  // Has to come before the check for equal names: strength sessions that only change their day
  // have equal names as well, and would be told as replaced.
  if (isMoved && isAlike(all.map(({ to }) => weekdayName(to.day))))
    return `往后 ${all.length} 次${names[0]}都挪到${weekdayName(first!.to.day)}${sessionTimeAndPlace(first!.to.details).time ?? ''}`
  if (isAlike(names)) return `${days}都换成${names[0]}`
  const sums = [all.map(({ from }) => from.details), all.map(({ to }) => to.details)].map((sets) =>
    shortNumber(kmOf(sets)),
  )
  const hours = all.map(({ to }) => sessionTimeAndPlace(to.details).time ?? '')
  if (all.every(({ from, to }) => nameOf(from) === nameOf(to)) && isAlike(hours) && !sameHour(all))
    return `${days}的 ${all.length} 堂都放到${hours[0]}`
  // Sessions without a single target pace give an empty text, and those would be alike, too. Hence
  // the check below that the first one is not empty.
  const paces = all.map(({ to }) => (isPaceFixed(to) ? paceOf(to) : ''))
  if (sums[0] === sums[1] && paces[0] && isAlike(paces)) return `${days}都改成${paces[0]}`
  // Counts only the steps from hard to not hard; if there are any, they are told rather than the
  // change in length.
  const eased = all.filter(({ from, to }) => isHard(sessionIn(from)) && !isHard(sessionIn(to))).length
  const isLess = Number(sums[1]) < Number(sums[0])
  const what = eased ? `${eased} 堂快的换成慢的` : `的 ${all.length} 堂都${isLess ? '短' : '长'}一点`
  // What goes by the clock has no kilometres.
  const isTimed = all.some(({ to }) => /分钟/.test(nameOf(to)))
  return `${days}${what}，${isTimed ? '别的短一点' : `一共 ${sums[0]} 公里变成 ${sums[1]} 公里`}`
}

/** 周三的 4 × 2500 米跟周四的恢复跑 7 公里对调，周五的上坡 7 × 300 米挪到周六 */
function eachMovedInWords(moved: readonly Became[], today: DateKey): string {
  const days = [...new Set(moved.map(({ from }) => from.day))]
  const namesOn = (day: DateKey) =>
    `${dayText(day, today)}的${moved
      .filter(({ from }) => from.day === day)
      .map(({ from }) => nameOf(from))
      .join('和')}`
  // One goal stands for the whole day, that of the first session that leaves it.
  const goalOf = (day: DateKey) => moved.find(({ from }) => from.day === day)?.to.day
  return days
    .flatMap((day) => {
      const to = goalOf(day)!
      const isExchange = goalOf(to) === day
      // An exchange is seen from both of its days, so it is told from the earlier one and skipped
      // at the later.
      if (isExchange) return day < to ? `${namesOn(day)}跟${namesOn(to)}对调` : []
      return `${namesOn(day)}挪到${dayText(to, today)}`
    })
    .join('，')
}

function movedInWords(moved: readonly Became[], today: DateKey): string {
  // The reduce below has no start value and would throw on an empty list.
  if (!moved.length) return ''
  const shifts = moved.map(({ from, to }) => daysBetween(from.day, to.day))
  const isOneWeekday = isAlike(moved.map(({ to }) => weekdayName(to.day)))
  // Monday, Wednesday and Friday each going one day later become 3 堂课都往后挪 1 天. If all land on one
  // weekday, naming that weekday says more.
  if (moved.length >= FEW && isAlike(shifts.map(String)) && !isOneWeekday)
    return `${moved.length} 堂课都往${shifts[0]! > 0 ? '后' : '前'}挪 ${Math.abs(shifts[0]!)} 天`
  // 长距离都放周六: what is longest goes, the others make room.
  const longest = moved.reduce((most, next) =>
    kmOf([next.from.details]) > kmOf([most.from.details]) ? next : most,
  )
  const weekday = weekdayName(longest.to.day)
  const going = moved.filter(({ to }) => weekdayName(to.day) === weekday)
  if (going.length < FEW) return eachMovedInWords(moved, today)
  // Three long runs going to Saturday while three Saturday sessions make room are six moves, of
  // which three go there. The surplus is told as the exchange.
  const back = moved.length > going.length ? '，跟那天原来的课对调' : ''
  return `往后 ${going.length} 次${kindInWords(longest.from)}都挪到${weekday}${back}`
}

/** 周三的 4 × 2500 米换成慢跑 8 公里，周五的上坡 7 × 300 米拿掉 */
export function draftInWords(days: readonly DayChange[], today: DateKey): string {
  const { moved, remade, gone: all, added } = stepsOf(days)
  // Days that receive a session from another day. A session that vanishes there made room for it,
  // and is told as 省了 instead of 拿掉.
  const coming = new Set([...moved, ...remade].flatMap(({ from, to }) => (from.day === to.day ? [] : to.day)))
  // What stood where another one comes is left out for that.
  const ousted = all.filter(({ day }) => coming.has(day))
  const gone = all.filter((one) => !ousted.includes(one))
  return spaced(
    [
      movedInWords(moved, today),
      allRemadeInWords(remade, today),
      ...(ousted.length < FEW
        ? ousted.map((one) => `${dayText(one.day, today)}原来的${nameOf(one)}省了`)
        : [`撞上的 ${ousted.length} 堂省了`]),
      gone.length ? `${sessionsInWords(gone, today)}拿掉` : '',
      added.length ? addedInWords(added, today) : '',
    ]
      .filter(Boolean)
      .join('，'),
  )
}

export function addedInWords(all: readonly Placed[], today: DateKey): string {
  const [first] = all
  if (!first) return ''
  const names = all.map(nameOf)
  const pace = isPaceFixed(first) ? `，${paceOf(first)}` : ''
  // Sessions with one name share a sentence, and the hour, total and pace in it are read from the
  // first of them. With different names each gets only its day and name.
  if (isAlike(names)) {
    const days = daysInWords(
      all.map(({ day }) => day),
      today,
    )
    const km = shortNumber(Math.round(kmOf([first.details])))
    // 节奏跑 6 公里 is called by the stretch between warming up and cooling down.
    const whole = names[0]!.includes('节奏') && !names[0]!.includes(`${km} 公里`) ? `，共 ${km} 公里` : ''
    // 改成 8 点
    const { scheduledTime } = first.details
    // Cuts a time such as 20:00:00 down to 20:00; without a scheduled time nothing is put in.
    const hour = scheduledTime ? ` ${scheduledTime.slice(0, 5)} ` : ''
    return spaced(`${days}${hour}${all.length > 1 ? '各' : ''}加一节${names[0]}${whole}${pace}`)
  }
  return spaced(all.map((one, place) => `${dayText(one.day, today)}加一节${names[place]}`).join('，'))
}

/** Those that a card lists for the runner to delete */
export const goneInWords = (all: readonly Placed[], today: DateKey): string | null =>
  all.length ? spaced(sessionsInWords(all, today)) : null
