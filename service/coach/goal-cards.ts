/*
 * Reads what a runner says about the goal time of a race, or about races in the calendar, and
 * turns it into changes of the stored race goals with a short receipt. Dates in the question are
 * first put into one shape; changedRace and enteredRace then read it, and the exported predicates
 * and figures rest on those readings. saveGoal tries a taking back first, then a changed race, an
 * entered race and last a plain goal time. The last change of each runner is kept per world, which
 * is what takeBack works from. Other functions write nothing and only reword a short follow-up as
 * a full question, so that it can be read like a first one.
 */
import { formatClockDuration } from '../../src/training/format.ts'
import { diaryOf, replace } from '../training/diary.ts'
import { randomUUID } from 'node:crypto'
import { profileOf, raceOver, type StoredGoal } from '../profile/athlete-profile.ts'
import { followGoals, keepGoal, undoGoal } from '../profile/races.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { hopeNamed } from '../figures/race-times.ts'
import { clockNamed } from '../figures/question.ts'
import { dayText, numberIn, spaced } from '../figures/words.ts'
import { addMonths, daysBetween, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { raceGoalDistanceKm, raceGoalFormRow } from '../../src/training/races/race-goals.ts'
import { changeAsked, type Does } from './reading/change.ts'
import { distanceIn } from './reading/figure-parts.ts'
import { MENDS } from './record-cards.ts'
import { hoped, hopesToFinish, nextRace } from '../figures/races.ts'
import { once, type Glance } from '../figures/glance.ts'
import type { World } from '../world.ts'
import type { Script } from './scripts.ts'
import { scriptFor } from './choosing.ts'
import type { Conversation } from './conversation.ts'

/** A time that the runner wants of the next race. It is kept at once, and the receipt or a word takes it back. */

/** 5 月 16 号的半马目标 1:25, where another half marathon comes before it */
function raceOnDay(glance: Glance): StoredGoal | undefined {
  // Only a period that is a single day counts, so a month or a week picks no race here. Today's
  // race isn't found either, since racesAhead begins tomorrow.
  const day = periodsIn(withDates(glance.question), glance.today, 'future').find(({ of }) => of === 'day')
  return day && racesAhead(glance).find(({ targetRaceDate }) => targetRaceDate === day.from)
}

/**
 * A day that belongs to some race other than the next is turned down first, which leaves it to
 * laterRace. A hope just to finish needs no distance; a time has to be over the next race's
 * distance to within 0.1 km, so 21.1 fits 21.0975.
 */
export function hopesForRace(glance: Glance): boolean {
  const race = nextRace(glance)
  const named = hoped(glance) && raceOnDay(glance)
  if (named && named.targetRaceDate !== race?.date) return false
  if (race && hopesToFinish(glance)) return true
  const km = hoped(glance)?.km
  return Boolean(race && km && Math.abs(race.km - km) < 0.1)
}

/** 目标 45 分, where ten kilometres stand in the calendar behind the next race */
function laterRace(glance: Glance): StoredGoal | undefined {
  // Nothing that hopesForRace has claimed can be a later race as well. Without a distance km is
  // undefined and the answer is undefined, whatever isOver would say to 0.
  const km = hopesForRace(glance) ? undefined : hoped(glance)?.km
  const isOver = (goal: StoredGoal) => Math.abs(kmOfRace(goal) - (km ?? 0)) < 0.1
  const named = raceOnDay(glance)
  // The race on the named day wins only if its distance fits the hope; otherwise the earliest race
  // over that distance is taken.
  return km ? (named && isOver(named) ? named : racesAhead(glance).find(isOver)) : undefined
}
export const hopesForLater = (glance: Glance) => laterRace(glance) !== undefined

/** A time over a distance for which no race is in the calendar */
export const hopesElsewhere = (glance: Glance) =>
  hoped(glance) !== null && !hopesForRace(glance) && !hopesForLater(glance)

/** 半马目标 1:35:00, which he remembers himself until there is a race for it */
export function aimWithoutRace(glance: Glance): string | null {
  // Null unless the question asks for a change of goal and neither the next race nor a later one
  // fits the time.
  const hope = changeAsked(glance.question) === 'goal' && hopesElsewhere(glance) ? hoped(glance) : null
  return hope && spaced(`${distanceName(hope.km)}目标 ${formatClockDuration(hope.wanted)}`)
}

/**
 * The order matters, for a question that moves or enters a race may hold a time too and must not
 * end as a mere goal. The last part needs hopesForRace or hopesForLater to hold: with neither a
 * later nor a next race the lookup below throws.
 */
export function saveGoal(glance: Glance) {
  const undone = wantsBack(glance) ? takeBack(glance) : null
  // With nothing to take back, takeBack gives null and the question is read on as any other.
  if (undone) return undone
  const changed = changedRace(glance)
  if (changed) return keepChange(glance, changed)
  const entered = enteredRace(glance)
  if (entered) return keepRace(glance, entered)
  const { raceGoals } = profileOf(glance.world, glance.userId)
  const later = laterRace(glance)
  // The next race is looked up again by its goalId, because replace and the way back need the
  // stored record itself.
  const previous = later ?? raceGoals.find((goal) => goal.goalId === nextRace(glance)!.goalId)!
  const { goalId } = previous
  const name = later ? nameOfRace(later) : nextRace(glance)!.name
  // hoped may be null for somebody who only wants to finish, so its time is read in the other case
  // alone.
  const targetResult = hopesToFinish(glance) ? '' : formatClockDuration(hoped(glance)!.wanted)
  // The new goal is built as a copy, since previous goes on to be what takeBack restores and what
  // the receipt shows.
  replace(raceGoals, previous, { ...previous, targetResult, targetMode: 'time' })
  savedOf(glance).set(glance.userId, { goalId: String(goalId), name, previous })
  return { status: 'updated', goalRef: String(goalId), text: `${name} ${targetResult || '跑完'}`, previous }
}

// ---- Taken back, or put right, by the next word ----

interface Saved {
  /**
   * Always the text form of the id, also where the stored goal held it in another form.
   */
  goalId: string
  name: string
  /** Null for a race that wasn't there before */
  previous: StoredGoal | null
}

/**
 * One entry for each runner, so a second change overwrites the first and just the latest can be
 * taken back. The weak key lets the entries go together with their world.
 */
const saved = new WeakMap<World, Map<number, Saved>>()
function savedOf({ world }: Glance) {
  const known = saved.get(world) ?? new Map<number, Saved>()
  saved.set(world, known)
  return known
}

/**
 * goalInFull answers with this for words such as 算了. wantsBack looks at the id of the script that
 * scriptFor picks, not at this text.
 */
const BACK = '目标改回原来的'
const wantsBack = ({ question }: Glance) => scriptFor(question).id === 'goal-back'
export const canTakeBack = (glance: Glance) => wantsBack(glance) && savedOf(glance).has(glance.userId)

/**
 * Null when nothing was saved for this runner. Otherwise it restores the goal as it was, or
 * removes a race that was new, and reports which of the two it did.
 */
export function takeBack(glance: Glance) {
  const { world, userId, today } = glance
  const last = savedOf(glance).get(userId)
  if (!last) return null
  const { goalId, name, previous } = last
  const profile = profileOf(world, userId)
  // Copied before undoGoal runs, because followGoals is given the list from before and the one
  // from after.
  const before = [...profile.raceGoals]
  // The record as it stands before the undoing goes into the receipt. After a dropped race there
  // is none, and the restored one takes its place.
  const stood = before.find((goal) => goal.goalId === goalId)
  undoGoal(profile, goalId, previous)
  followGoals(diaryOf(world, userId), before, profile.raceGoals, today)
  // A change can be taken back once: a second such word finds no entry, rather than bringing the
  // change in again.
  savedOf(glance).delete(userId)
  return {
    status: previous ? 'updated' : 'removed',
    goalRef: goalId,
    text: `${name} ${previous?.targetResult ?? ''}`.trim(),
    previous: stood ?? previous,
  }
}

/**
 * Has to be read before takeBack, which deletes the entry and would leave this with no figures. A
 * race that was new gives its name alone, under another key than a changed goal.
 */
export function backFigures(glance: Glance) {
  const { name, previous } = savedOf(glance).get(glance.userId) ?? {}
  if (!name) return {}
  return previous ? { name, goal: String(previous.targetResult ?? '') } : { race: name }
}

/**
 * Words around a time, which goalInFull strips: 太保守了，改1小时25吧 leaves 1小时25. A time that is denied
 * goes as a whole, so 不是1:30，是1:25 leaves 1:25.
 */
const LEADS_UP =
  /不是[\d:：小时分半秒]+|太(?:[快慢高低难松]|保守|轻松)了?|帮我|嗯|好的?|对|记|写错了?|说错了?|打错了?|不对|算了|还是|要不|应该|降|目标|以内|之内|那么?|就|按|定|改|回|[成到为是]|吧|呢|[\s，,。]/g
/**
 * Anchored at both ends, so one word left over, as in 1:25行吗, means that more was said than a
 * time.
 */
const ONLY_TIME = /^(?:[\d:：]+|\d小时(?:半|\d{1,2}分?半?)?|\d{2,3}分半?钟?)$/

/**
 * Must be the whole message: 还是不报了吧 cancels, but 不报了，改报半马 doesn't fit and is left to other
 * readings.
 */
const NOT_ENTERED = /^(算了|那|还是|先|[，,\s])*不(报|参加|去|加)了?[吧啊]?$/
/**
 * Wants the closing 就行, 就好 or 算了, since 跑完 alone may just tell that a run is over.
 */
const ONLY_FINISHES = /^(算了|那|还是|就|不冲了|嗯+|[，,\s])*(能|先)?(跑完|完赛)(就[行好]|算了)[了吧啊]*$/
const DROPS = /^(算了|撤销?|取消|不改)[了吧啊。]*$/

/** They speak of the race's goal, too. */
const OF_GOALS = ['own-goal', 'goal-lower']

/**
 * Number drops the leading zeros: 2027-01-09 becomes 1月9号.
 */
const inMonth = (day: DateKey) => `${Number(day.slice(5, 7))}月${Number(day.slice(8))}号`
function dayOfRace(before: string, today: DateKey): string | undefined {
  // Of several days in the earlier question the last one counts, and it comes back in words, ready
  // to be put into a new question.
  const day = periodsIn(withDates(before), today, 'future')
    .filter(({ of }) => of === 'day')
    .at(-1)
  return day && inMonth(day.from)
}

const OF_RACE = ['race-entered', 'race-change', 'goal']
/** 写错了，是 5 月 23 号, and 还是不报了, of the race that he has just entered */
export function raceMended(
  { topic, asked }: Pick<Conversation, 'topic' | 'asked'>,
  { question: text, today }: Glance,
): string | null {
  // The race isn't looked up here. Its day is read once more from the earlier question, and
  // without a day there is nothing to mend.
  const race = topic && OF_RACE.includes(topic) && asked ? dayOfRace(asked, today) : undefined
  if (!race) return null
  if (NOT_ENTERED.test(text)) return `${race}的比赛取消了`
  const [day] = MENDS.test(text) ? periodsIn(withDates(text), today, 'future') : []
  // Gives for instance 5月16号的比赛改到5月23号: the first day lets changedRace find the race, and
  // newDateOf takes the last day that isn't the race's own. Where a distance is named too, more
  // than the day was meant, and the answer is null.
  return day?.of === 'day' && !distanceIn(text) ? `${race}的比赛改到${inMonth(day.from)}` : null
}

const LEFT_OF_RACE =
  /目标|成绩|比赛|报名?|大概|左右|就|是|的|吧|那?场|初|底|中旬|[\s，,。]|\d+(\.\d+)?公里|[半全]马|马拉松|[\d:：]+(小时|分钟?)?(半|\d+分?)?/g
/** 10 公里, 1 月 17 号, 目标 40 分钟: one after the other, of a race of which he has asked when and how far */
export function raceInParts(
  { topic, asked }: Pick<Conversation, 'topic' | 'asked'>,
  glance: Glance,
): string | null {
  const { question: text, today } = glance
  // An earlier question that already made a full entry needs no further part, so it is tested as
  // if it were asked now.
  if (topic !== 'race-entered' || !asked || entersRace({ ...glance, question: asked })) return null
  const dated = withDates(text)
  const isPart = periodsIn(dated, today, 'future').length > 0 || distanceIn(text) !== null
  // Once days and the usual words of a race are taken out, nothing may be left. 1月17号，10公里左右
  // passes and is joined to the earlier question; 10公里怎么练 leaves 怎么练 and stays a question of its
  // own.
  return isPart && !withoutPeriods(dated, today).replaceAll(LEFT_OF_RACE, '') ? `${asked}，${text}` : null
}

const IS_ENTERED = /^(那就?|已经|我)*报了?名?[上了]?[，\s]*(帮我)?[加记写放][进上入]/
/** 报了，加进去, after 元旦有个 10 公里，报不报 */
export function enteredInFull(text: string, before: string, today: DateKey): string | null {
  // Day and distance both come from the earlier question; the new words only confirm. If either is
  // lacking there is no race to word.
  const day = periodsIn(withDates(before), today, 'future').find(({ of }) => of === 'day')
  const km = distanceIn(before)
  return IS_ENTERED.test(text) && day && km
    ? `报名了${dayText(day.from, today)}的${distanceName(km)}，加到日历`
    : null
}

/** 算了先别改 and 还是 83 after a goal was saved */
export function goalInFull(
  text: string,
  { id, does }: Script,
  wants: Does | null,
  before: string,
  today: DateKey,
): string | null {
  // Null leaves the message as it was said. The branches are ordered: a time is looked for before
  // a date, and questions are sorted out before anything may count as a taking back.
  if (!['goal', 'enter', 'race'].includes(does ?? '') && !OF_GOALS.includes(id)) return null
  if (ONLY_FINISHES.test(text)) return '比赛不冲成绩了 跑完就行'
  const time = text.replaceAll(LEADS_UP, '')
  const race = dayOfRace(before, today)
  const over = does === 'enter' || does === 'goal' ? distanceIn(before) : null
  // A bare 83 is a time only if the earlier question gives a distance, while 还是83 shows by its
  // first words that a goal is meant. After 半马目标1:25 it becomes 半马目标改成1:23:00.
  if (ONLY_TIME.test(time) && (time !== text || over))
    return `${over ? `${race ? `${race}的` : ''}${distanceName(over)}${race ? '比赛 ' : ''}` : ''}目标改成${/^\d\d$/.test(time) ? clockOfMinutes(Number(time)) : time.replace(/分$/, '分钟')}`
  // 4 月 18 号, after 想报个半马，加进去
  const isDated = (said: string) => /\d\s*[月./]\s*\d|\d号/.test(said)
  // The half that was lacking: a distance where just the day was known, or a day where none was.
  // Joined, the two give enteredRace all that it needs.
  const isRest = isDated(before) ? !distanceIn(before) && distanceIn(text) !== null : isDated(text)
  if (does === 'enter' && isRest && wants !== 'enter') return `${before}，${text}`
  // 4 月 18 号的扬州半马, after 半马跑进 1 小时 35: the race for that goal
  const aim = does === 'goal' && isDated(text) && wants !== 'race' ? hopeNamed(before) : null
  // A distance in the new words needs none from the goal. If neither names one, null keeps the
  // sentence below from being built.
  const named = distanceIn(text) ? '' : aim?.km ? distanceName(aim.km) : null
  if (aim?.seconds && named !== null && !/[吗呢?？]|怎么/.test(text))
    return `报名了${text.replace(/[吧啊的\s]+$/, '')}${named && `的${named}`}，加到日历，目标${formatClockDuration(aim.seconds)}`
  // 改报半马了, and then 4 月 11 号, or the day of the race that is in the calendar
  const isOpen = does === 'race' && ENTERS_OTHER.test(before) && !isDated(before)
  if (isOpen && isDated(text)) return `${before}，${text}`
  // The same day with another distance: only the distance is passed on, so the race that is found
  // keeps its date.
  const km = isOpen && /同一?天|那天|那场|原来/.test(text) ? distanceIn(before) : null
  if (km) return `比赛改成${distanceName(km)}`
  // 前后几天的课要不要动 takes nothing back.
  if (/要不要|[吗呢?？]|怎么|哪|几/.test(text)) return null
  const isBack = does === 'race' && /后悔|还是(想)?[跑去参]|没延期|没改/.test(text)
  // Three ways lead back: the wish to keep things, a bare word such as 撤销, or, after a change of
  // race, a word of regret.
  return wants === 'keep' || DROPS.test(text) || isBack ? BACK : null
}

/** 1:23:00 for 83 */
const clockOfMinutes = (minutes: number) =>
  `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}:00`

// ---- A race on another day, another one in its place, or none ----

/** 比赛推迟两周: so many days later */
function daysPutOff(question: string): number {
  // 推迟两周 gives 两 and 周, which makes 2 × 7 = 14 days. A month counts as 28, so that the race stays
  // on its weekday. Without a count the result is 0, which newDateOf takes as no shift.
  const [, count, unit] =
    /(?:推迟|延期|延后|往后[推挪延]?)了?([一两二三四五六七八九\d]+)个?(周|月|天)/.exec(question) ?? []
  return count ? numberIn(count) * { 天: 1, 周: 7, 月: 28 }[unit as '天' | '周' | '月'] : 0
}

/** 改到 31 号 is of the race's own month, or of the next where that is over or not later. */
function newDateOf(question: string, was: DateKey, today: DateKey): DateKey | undefined {
  // A span counts from the race's own day, not from today, and goes before any date that is named.
  const by = daysPutOff(question)
  if (by) return shiftDateKey(was, by)
  // The race's own day is often named beside the new one, as in 5月16号的改到5月23号, so it is left out
  // and the last of the others counts.
  const named = periodsIn(question, today, 'future').filter(
    ({ of, from }) => of === 'day' && from > today && from !== was,
  )
  const last = named.at(-1)
  // Tests the very words that were read as the day: a bare 31号 has no month yet, whereas any
  // fuller date is taken as it was read.
  const [, date] = last ? (/^(\d{1,2})号$/.exec(question.slice(last.at, last.end)) ?? []) : []
  if (!date) return last?.from
  // 4 月的，11 号
  const month = periodsIn(question, today, 'future')
    .find(({ of }) => of === 'month')
    ?.from.slice(0, 7)
  if (month) return `${month}-${date.padStart(2, '0')}`
  const inMonth = (months: number) => `${addMonths(was.slice(0, 7), months)}-${date.padStart(2, '0')}`
  // A race on 2027-01-20 that is put off to 15号 would land on 2027-01-15, before its old day, so
  // it goes to 2027-02-15. Without 延 or 推迟 the race's own month stands.
  return /延|推迟/.test(question) && inMonth(0) < was ? inMonth(1) : inMonth(0)
}

const IS_OFF = /不[跑去参比]|退赛|弃赛|取消|[删去拿]掉|删了?|不办/

/** 不去外地了 换成近的 wants another one, and nobody knows yet which. */
const isCalledOff = (question: string) => IS_OFF.test(question) && !/换(成|个|一?场)/.test(question)

/**
 * With date, km and startsAt all absent, the race is called off; isOff relies on that.
 */
interface RaceChange {
  goal: StoredGoal
  /** What it is called now */
  name: string
  date?: DateKey
  km?: number
  startsAt?: string
  /** It isn't the same race on another day. */
  isOther?: boolean
}

/** 周日能换成半马比赛吗 speaks of that day's session, and of no race in the calendar. */
const INSTEAD = /^[^，。]{0,6}(换|改|变)(成|为|跑).*赛/
/**
 * After the day must come a change into a race, and no 赛 may stand before it or within three
 * characters behind it. So 周日能换成半马比赛吗 counts and 周日的比赛改成… doesn't, nor does a day on which a race
 * stands.
 */
export function racesInstead(glance: Glance): boolean {
  const { question, today } = glance
  const [day] = periodsIn(question, today, 'future')
  return (
    changeAsked(question) === 'race' &&
    day?.of === 'day' &&
    INSTEAD.test(question.slice(day.end)) &&
    !/赛/.test(question.slice(0, day.end + 3)) &&
    !racesAhead(glance).some(({ targetRaceDate }) => targetRaceDate === day.from)
  )
}

/** 改报半马了: another race, of which nobody knows yet when it is */
const ENTERS_OTHER = /[改换]成?(报|跑|了?报)/
/**
 * Any period in the question rules this out. changedRace gives null where this holds, so the next
 * race keeps its day and distance.
 */
export const entersOther = (glance: Glance): boolean => {
  const { question, today } = glance
  return (
    changeAsked(question) === 'race' &&
    ENTERS_OTHER.test(question) &&
    !/比赛|那场/.test(question) &&
    distanceIn(question) !== null &&
    !periodsIn(withDates(question), today, 'future').length
  )
}

const nameOfRace = (goal: StoredGoal) => String(goal.targetRaceName ?? goal.raceType)
/**
 * 0 where no distance can be told, which comes near no real distance and so matches no race by
 * length.
 */
const kmOfRace = (goal: StoredGoal) => raceGoalDistanceKm(raceGoalFormRow(goal)) ?? 0

/**
 * Earliest first, without today's race. filter makes a new list, so sorting leaves the stored
 * order alone, but the records in it are the stored ones, which dropRace depends on.
 */
const racesAhead = ({ world, userId, today }: Glance) =>
  profileOf(world, userId)
    .raceGoals.filter(({ targetRaceDate }) => String(targetRaceDate) > today)
    .sort((one, other) => String(one.targetRaceDate).localeCompare(String(other.targetRaceDate)))

/**
 * The one reading behind changesRace, dropsRace, changedFigures, saveGoal and dropRace. Null means
 * that no race in the calendar is changed or dropped by these words.
 */
const changedRace = once((glance): RaceChange | null => {
  const { today } = glance
  if (changeAsked(glance.question) !== 'race' || racesInstead(glance) || entersOther(glance)) return null
  const question = withDates(glance.question)
  const ahead = racesAhead(glance)
  const periods = periodsIn(question, today, 'future')
  // 28 号那场, of whichever month it is in
  const [, dayOfMonth = ''] = /(?<![月\d])(\d{1,2})[号日]/.exec(question) ?? []
  // Wider than the 0.1 km used elsewhere: 42 still counts as the 42.195 of a marathon, being 0.195
  // off.
  const isOver = (goal: StoredGoal, wanted: number | null) =>
    wanted !== null && Math.abs(kmOfRace(goal) - wanted) < 0.2
  const isNew = (wanted: number | null) => wanted !== null && !ahead.some((one) => isOver(one, wanted))
  // The distance anywhere in the sentence. The wanted one is sought behind the last word of
  // change: 半马改成10公里 is cut to 10公里, so the race's own distance isn't taken for the new one.
  const whole = distanceIn(question)
  // 半马改成 4 月 18 号那场, where none stands in the calendar
  const km =
    distanceIn(question.replace(/.*(?:[改换][成到为报跑]?|变成)/, '')) ?? (isNew(whole) ? whole : null)
  // A day fits if it lies within any named period, or if its number in the month is the one before
  // 号 or 日.
  const isNamed = (date: DateKey) =>
    periods.some(({ from, to }) => date >= from && date <= to) ||
    (dayOfMonth !== '' && Number(date.slice(8)) === Number(dayOfMonth))
  const named = ahead.find(({ targetRaceDate }) => isNamed(String(targetRaceDate)))
  // 1 月 10 号那个不去了, where none stands on that day: no other race is meant.
  if (!named && periods.length && IS_OFF.test(question) && !/[改换推延提]/.test(question)) return null
  // Nor is 取消半马, of somebody who runs only a marathon.
  if (isNew(whole) && isCalledOff(question) && !/[改推延提]/.test(question)) return null
  // The named day decides, then the distance, and with neither it is the next race.
  const goal = named ?? ahead.find((one) => isOver(one, distanceIn(question))) ?? ahead[0]
  if (!goal) return null
  const name = nameOfRace(goal)
  const date = newDateOf(question, String(goal.targetRaceDate), today)
  // A distance that the race has already is no change: 半马改到5月23号 moves a half marathon and leaves
  // its length and goal alone.
  const newKm = km && !isOver(goal, km) && /[改换变]/.test(question) ? km : undefined
  // A clock time is looked for only where neither day nor distance changes.
  const startsAt = (!date && !newKm && clockNamed(question)) || undefined
  // Nothing to change and no word of calling off: the race was merely mentioned.
  if (!date && !newKm && !startsAt && !isCalledOff(question)) return null
  // A new distance by itself keeps the race and its name. It takes a new day as well, with another
  // distance or words such as 换成, for keepChange to rename it.
  const isOther = Boolean(date) && (Boolean(newKm) || /不[跑去参]|改跑|改报|换成|换一场/.test(question))
  return { goal, name, date, km: newKm, startsAt, isOther }
})

/**
 * changesRace and dropsRace split on this, so at most one of them holds for a question.
 */
const isOff = ({ date, km, startsAt }: RaceChange) => !date && !km && !startsAt
export const changesRace = (glance: Glance) => {
  const changed = changedRace(glance)
  return changed !== null && !isOff(changed)
}
export const dropsRace = (glance: Glance) => {
  const changed = changedRace(glance)
  return changed !== null && isOff(changed)
}

/**
 * Just the exact lengths have names; 21 would read 21 公里.
 */
export const distanceName = (km: number) => ({ 21.0975: '半马', 42.195: '马拉松' })[km] ?? `${km} 公里`

/** 把 2 月的半马取消掉, where the only race is in March */
function missedInWords(glance: Glance): string | null {
  const { question, today } = glance
  const [period] = periodsIn(withDates(question), today, 'future')
  const ahead = racesAhead(glance)
  // Speaks up only when something was to be called off and there are races ahead to name instead.
  if (!period || !ahead.length || !isCalledOff(question)) return null
  const there = ahead.map((goal) => `${dayText(String(goal.targetRaceDate), today)}的${nameOfRace(goal)}`)
  return spaced(`${period.name}没有比赛，日历里是${there.join('、')}`)
}

/**
 * Two shapes: without a change, the distance asked for and what the calendar holds instead; with
 * one, the race and its new day, distance or start.
 */
export function changedFigures(glance: Glance) {
  const changed = changedRace(glance)
  const other = distanceIn(glance.question.replace(/.*[改换]/, ''))
  if (!changed) return { other: other && distanceName(other), missed: missedInWords(glance) }
  const { goal, name, date, km, startsAt, isOther } = changed
  const own = km ?? raceGoalDistanceKm(raceGoalFormRow(goal)) ?? 0
  return {
    race: name,
    day: date && dayText(date, glance.today),
    distance: km || isOther ? distanceName(own) : null,
    start: startsAt,
  }
}

function keepChange(glance: Glance, { goal, name, date, km, startsAt, isOther }: RaceChange) {
  const { world, userId, today } = glance
  const goalId = String(goal.goalId)
  const own = km ?? raceGoalDistanceKm(raceGoalFormRow(goal)) ?? 0
  // Later spreads win over the old goal, and goalId stays, so it is still the same entry. A new
  // distance clears the wanted time, which was meant for the old one.
  const changed: StoredGoal = {
    ...goal,
    ...(date && { targetRaceDate: date }),
    ...(km && { ...raceOver(km), targetResult: '' }),
    ...(isOther && { targetRaceName: distanceName(own) }),
    ...(startsAt && { scheduledTime: startsAt }),
  }
  // Remembers the untouched goal with its old name, which is what the receipt of a taking back
  // should say.
  savedOf(glance).set(userId, { goalId, name, previous: goal })
  keepGoal(diaryOf(world, userId), profileOf(world, userId), changed)
  const day = dayText(String(changed.targetRaceDate), today)
  return {
    status: 'updated',
    goalRef: goalId,
    text: `${day} ${String(changed.targetRaceName ?? name)}`,
    previous: goal,
  }
}

/**
 * Call it only where dropsRace holds: without a change that was read, it throws.
 */
export function dropRace(glance: Glance) {
  const { goal, name } = changedRace(glance)!
  const { world, userId, today } = glance
  const profile = profileOf(world, userId)
  // splice alters the list in place, so the state that followGoals compares with has to be copied
  // beforehand.
  const before = [...profile.raceGoals]
  // indexOf goes by identity, which works because racesAhead hands out the stored records. A copy
  // would give -1, and splice would then take out the last race.
  profile.raceGoals.splice(profile.raceGoals.indexOf(goal), 1)
  followGoals(diaryOf(world, userId), before, profile.raceGoals, today)
  const goalId = String(goal.goalId)
  savedOf(glance).set(userId, { goalId, name, previous: goal })
  return { status: 'removed', goalRef: goalId, text: name, previous: goal }
}

// ---- A race that the runner has entered ----

/** 杭州 in 4 月 18 号报了杭州半马 */
const BEFORE_RACE = /[\p{Script=Han}]+(?=半马|全马|马拉松|半程|\s*\d+\s*公里)/u
/** What stands between the place and all else */
const NO_PLACE = /.*(?:[的了场个号日天跑加去有报上下中到]|参加|报名|首|人生|第一)/u
/**
 * In 4月18号报了杭州半马 the characters before 半马 are 号报了杭州; all up to the last word that can't be of a
 * place goes, and 杭州 is left. Anything but two to five characters counts as no place.
 */
function placeNamed(question: string): string {
  const place = BEFORE_RACE.exec(question)?.[0].replace(NO_PLACE, '') ?? ''
  return place.length > 1 && place.length < 6 ? place : ''
}

/**
 * 十一 is a feast only before words such as 假期, as it is plain eleven too, and 五一 is none before 路,
 * 公 or 千.
 */
const FEASTS = [
  ['元旦', '1 月 1 号'],
  ['五一(?!路|[公千])', '5 月 1 号'],
  ['国庆节?|十一(?=那天|当天|假期|的)', '10 月 1 号'],
] as const
/** 5 月 16 号 in 5月16, 5.16 and 五一 */
const withDates = (text: string) =>
  FEASTS.reduce((dated, [feast, date]) => dated.replace(new RegExp(feast), date), text)
    .replace(
      /(?<![\d.:：])(1[0-2]|0?[1-9])[./](3[01]|[12]\d|0?[1-9])(?![\d.]|\s*(?:公里|[小分]))/,
      '$1月$2号',
    )
    .replaceAll(/(\d月\s*\d{1,2})(?!\d|\s*[号日公])/g, '$1号')

/**
 * In days, and exclusive: a day exactly this long ago is no longer just past.
 */
const DAYS_JUST_PAST = 120
/** 11 月 22 号那个 5 公里赛, in December: nobody means the next one of that name, unless they say so. */
function dayJustPast(question: string, today: DateKey): DateKey | undefined {
  // A year, or words of entering or wanting to run, show that a race to come is meant.
  if (/明年|20\d\d|报[了名上]|已报|中签|抽中|刚中|[要想]参?[跑加报]/.test(question)) return undefined
  // Read without 'future', so that a day may lie behind today: on 28 December, 11月22号 is 36 days
  // ago.
  const days = periodsIn(question, today).filter(({ of }) => of === 'day')
  return days.find(({ from }) => from < today && daysBetween(from, today) < DAYS_JUST_PAST)?.from
}

/** What is over goes into no calendar. */
export function pastRaceTold({ question, today }: Glance): string[] | null {
  const day = dayJustPast(withDates(question), today)
  return day
    ? [`${dayText(day, today)}已经过了，没往日历里加。`, '是明年的那场，说一声年份，我就加上。']
    : null
}

const enteredRace = once(({ question: asked, today }) => {
  // One shape for dates comes first: 5.16 becomes 5月16号, while 5.16公里 stays a distance.
  const question = withDates(asked)
  const date = periodsIn(question, today, 'future').find(({ of, from }) => of === 'day' && from > today)?.from
  const km = distanceIn(question)
  // Day, distance and the wish to enter are all needed. Without the last test a day just past
  // would be read as next year's and put into the calendar.
  if (!date || !km || changeAsked(asked) !== 'enter' || dayJustPast(question, today)) return null
  return {
    date,
    km,
    name: `${placeNamed(question)}${distanceName(km)}`,
    wanted: hopeNamed(question)?.seconds ?? null,
  }
})
export const entersRace = (glance: Glance) => enteredRace(glance) !== null

/**
 * With a full entry, its name, day and goal; otherwise what is still open, a later race that fits,
 * or a goal without a race.
 */
export function enteredFigures(glance: Glance) {
  const race = enteredRace(glance)
  const km = distanceIn(glance.question)
  const later = laterRace(glance)
  if (!race)
    return {
      open: km && distanceName(km),
      later: later && nameOfRace(later),
      aim: aimWithoutRace(glance),
    }
  return {
    name: race.name,
    day: dayText(race.date, glance.today),
    goal: race.wanted && formatClockDuration(race.wanted),
  }
}

function keepRace(glance: Glance, race: NonNullable<ReturnType<typeof enteredRace>>) {
  const { world, userId, today } = glance
  // Said once more with its goal it stays one race.
  const known = racesAhead(glance).find(
    (goal) => goal.targetRaceDate === race.date && Math.abs(kmOfRace(goal) - race.km) < 0.1,
  )
  // The known id makes this a change of the same entry; a fresh one would put the race into the
  // calendar twice.
  const goalId = known ? String(known.goalId) : `race-${randomUUID()}`
  // Null marks the race as new, so that taking it back removes it.
  savedOf(glance).set(userId, { goalId, name: race.name, previous: known ?? null })
  // The goal time is passed only if one was said, so a race told without a time brings no target
  // fields along.
  keepGoal(diaryOf(world, userId), profileOf(world, userId), {
    goalId,
    planRace: true,
    targetRaceName: race.name,
    targetRaceDate: race.date,
    ...raceOver(race.km),
    ...(race.wanted && { targetResult: formatClockDuration(race.wanted), targetMode: 'time' }),
  })
  return { status: 'saved', goalRef: goalId, text: `${dayText(race.date, today)} ${race.name}` }
}
