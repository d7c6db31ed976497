/*
 * Turns a time that a question names by an event, such as a race or an injury, into a period with
 * real dates. inItsTime hands the asked figure from one step to the next in a fixed order, and a
 * step returns it unchanged when its words or its event are missing. Several steps also stand back
 * once periods are set, so an earlier match settles the time for them. Along with the period a
 * step may change the turn and clear filters that only served to find the event.
 */
import { addMonths, daysBetween, mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { openInjuries } from '../../figures/body.ts'
import type { Run } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { isRace, isRaceNamed } from '../../figures/which-run.ts'
import { dayText, numberIn } from '../../figures/words.ts'
import { dayOf } from '../../runs/activity.ts'
import { AFTER, ALL_RUNS, type FigureAsked } from '../reading/figure-asked.ts'
import { nameOf } from './amounts.ts'
import { runsMeant, type Teller } from './runs.ts'

/** 上次比赛以来, 膝盖疼这十几天, 刚跑步那会儿: times that only the records know */

const BEGINNING = /刚?入坑(那|的时候|时)|刚(开始)?(跑步?|练)(那|的时候|时)|刚开始(那|的时候|时)/

/** 刚跑步那会儿 */
function atFirst(teller: Teller, asked: FigureAsked): FigureAsked {
  // The earliest activity stands for the beginning, which counts on the list being oldest first.
  const [first] = teller.activities
  const isYear = /(第一|头一|头)年/.test(asked.text)
  const isMonth = /(第一|头一|头)个月/.test(asked.text)
  if (!first || asked.periods.length || !(isYear || isMonth || BEGINNING.test(asked.text))) return asked
  const from = dayOf(first)
  // Both ends count, so 29 days on make 30: a first run on 1 March gives 1 to 30 March.
  if (isMonth)
    return {
      ...asked,
      turn: asked.turn === 'first' || asked.turn === 'each' ? 'sum' : asked.turn,
      periods: [{ from, to: shiftDateKey(from, 29), name: '第一个月', of: 'days' }],
    }
  if (isYear)
    return {
      ...asked,
      turn: asked.turn === 'first' ? 'sum' : asked.turn,
      periods: [{ from, to: shiftDateKey(from, 364), name: '第一年', of: 'days' }],
    }
  return { ...asked, periods: [{ from, to: shiftDateKey(from, 90), name: '头三个月', of: 'days' }] }
}

/** 上次比赛以来, 赛后: from the day after the race on */
function sinceRace(teller: Teller, asked: FigureAsked): FigureAsked {
  if (!asked.isSinceRace || asked.periods.length) return asked
  const { today } = teller.glance
  // The search covers all runs and keeps only the distance asked for, so other filters of the
  // question can't hide the race.
  const race = runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km })
    .filter(isRace)
    .at(-1)
  const since: Period | null = race
    ? {
        from: shiftDateKey(race.day, 1),
        to: today,
        name: asked.turn === 'rest' ? AFTER : `${nameOf(race, today)}以后`,
        of: 'days',
      }
    : null
  const turn = asked.turn === 'race' ? 'sum' : asked.turn
  // Kind and distance served to find the race. Left in place, they would narrow the runs after it
  // to races of that length.
  return since ? { ...asked, turn, kind: null, km: null, periods: [since] } : asked
}

/**
 * Turns that would tell of the race itself; for the time leading up to it beforeRace makes them a
 * sum.
 */
const TELLS_RACE = new Set<FigureAsked['turn']>(['best', 'race', 'last', 'when'])

/** 比赛那周总共跑多少 */
function weekOfRace(teller: Teller, asked: FigureAsked): FigureAsked {
  if (!/(赛|半马|全马|马拉松)那一?个?周/.test(asked.text)) return asked
  const races = runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km, periods: asked.periods })
  // The latest race that the question names wins, and failing that the latest of all that were
  // found.
  const race = races.filter((one) => isRaceNamed(one, asked.text)).at(-1) ?? races.at(-1)
  if (!race) return asked
  // The week runs from Monday to Sunday: a race on Sunday the 15th gives the 9th to the 15th.
  const from = mondayOf(race.day)
  const name = `${nameOf(race, teller.glance.today)}那一周`
  const turn = asked.turn === 'count' || asked.turn === 'race' || asked.turn === 'each' ? 'sum' : asked.turn
  return {
    ...asked,
    turn,
    kind: null,
    km: null,
    periods: [{ from, to: shiftDateKey(from, 6), name, of: 'week' }],
  }
}

/** 上次全马赛前三个月: what led up to a race */
function beforeRace(teller: Teller, asked: FigureAsked): FigureAsked {
  // 备战上次全马最长拉到多少: what is usually prepared
  const isBuildUp = /备[战赛].{0,3}(上|去年|那|第一).{0,4}[马赛]/.test(asked.text)
  // A build-up without a stated length, as in 备战上次全马最长拉到多少, counts as 12 weeks. In other questions
  // both stay empty and the next line gives up.
  const [, count = isBuildUp ? '12' : '', unit = isBuildUp ? '周' : ''] =
    /(?:赛|马|破\d+那[回次场])(?:之|以)?前的?(\d+|[一两三四五六七八]|半)个?(月|周)/.exec(
      asked.text.replaceAll(/\s/g, ''),
    ) ?? []
  if (!count || !unit) return asked
  // Only a named year helps to choose the race; the other periods are not used for it.
  const periods = asked.periods.filter(({ of }) => of === 'year')
  const races = runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km, periods })
  // When the question holds a time, the race must have been faster than it. One without a duration
  // counts as Infinity and drops out.
  const isMeant = (race: Run) =>
    asked.seconds ? (race.entry.durationSeconds ?? Infinity) < asked.seconds : isRaceNamed(race, asked.text)
  // The first race that fits is taken, so with a time it is the one that first beat it, as long as
  // the races are in order.
  const race = races.find(isMeant) ?? races.at(-1)
  if (!race) return asked
  // 3个月 is 3 × 30.5 = 91.5, rounded to 92 days, and 半个月 is 15.25, so 15.
  const length = Math.round((count === '半' ? 0.5 : numberIn(count)) * (unit === '月' ? 30.5 : 7))
  const name = `${nameOf(race, teller.glance.today)}前${count}个${unit}`.replace('个周', '周')
  const period: Period = {
    from: shiftDateKey(race.day, -length),
    to: shiftDateKey(race.day, -1),
    name,
    of: 'days',
  }
  const isEach = /[每各月周]跑量|每个?[月周]|都是/.test(asked.text)
  const turn = isEach ? 'each' : TELLS_RACE.has(asked.turn) ? 'sum' : asked.turn
  return {
    ...asked,
    turn,
    unit: isEach ? (asked.unit ?? 'month') : asked.unit,
    kind: null,
    km: null,
    seconds: null,
    isThis: false,
    periods: [period],
  }
}

/**
 * In days with both ends counted, the same 12 weeks that the period's name admits to assuming.
 */
const BUILD_UP = 84

/** 从开始备赛到现在: no record says when that was. */
function sincePreparing(teller: Teller, asked: FigureAsked): FigureAsked {
  if (asked.periods.length || !/备赛(以来|到现在|到今天|这段|期间|开始)|开始备赛/.test(asked.text))
    return asked
  const { today } = teller.glance
  const period: Period = {
    from: shiftDateKey(today, 1 - BUILD_UP),
    to: today,
    name: '备赛按12周算，',
    of: 'days',
  }
  const turn = asked.turn === 'first' || asked.turn === 'last' || asked.turn === 'race' ? 'sum' : asked.turn
  return { ...asked, turn, kind: null, periods: [period] }
}

/** 受伤那个月 */
function timeOfHurt(teller: Teller, asked: FigureAsked): FigureAsked {
  const [, unit] = /[伤疼]的?那一?个?(月|周)/.exec(asked.text) ?? []
  // Injuries are looked up only for the runner's own records, so the same question about a
  // teammate stays as it was.
  const [hurt] = teller.isOwn && unit && !asked.periods.length ? openInjuries(teller.glance) : []
  if (!hurt) return asked
  const day = hurt.startedOn
  const month = day.slice(0, 7)
  // The last day of a month is found as the day before the next one begins: an injury in April
  // gives the 1st to the 30th.
  const period: Period =
    unit === '月'
      ? {
          from: `${month}-01`,
          to: shiftDateKey(`${addMonths(month, 1)}-01`, -1),
          name: `${Number(month.slice(5))}月`,
          of: 'month',
        }
      : { from: mondayOf(day), to: shiftDateKey(mondayOf(day), 6), name: '受伤那周', of: 'week' }
  return { ...asked, periods: [period] }
}

/** 膝盖疼这十几天, 比疼之前: since the injury that is open, and the same number of days before it */
function sinceHurt(teller: Teller, asked: FigureAsked): FigureAsked {
  const { today } = teller.glance
  const isBefore = /(疼|痛|伤|停跑|停练|停)了?[\s那]*(之前|以前|前)/.test(asked.text)
  const isSince =
    /(疼|痛|伤|停跑|停练)了?(开始|起来)?[的\s那]*(那天|以来|以后|之后|后|到现在|到今天|这|那天起|那几天|那段时间|那阵子?)/.test(
      asked.text,
    )
  // 这期间跑了几次 after the days that it has hurt
  const isThen = /^[那这]?期间/.test(asked.text) && /[疼伤]|减量练|停练/.test(teller.glance.said ?? '')
  // 今年因为伤少跑了多少
  const isCost = /(因为|由于|为了?).{0,4}[伤疼].*少|[伤疼].{0,6}(耽误|少跑)了/.test(asked.text)
  const [hurt] = teller.isOwn && (isBefore || isSince || isThen || isCost) ? openInjuries(teller.glance) : []
  // A period counted in days may be replaced, while another, such as a year, stands. A question
  // about what the injury cost is the exception and goes on to the comparison.
  if (!hurt || (!isCost && asked.periods.length && asked.periods[0]!.of !== 'days')) return asked
  const site = hurt.bodySite.split(' · ')[0]!
  const from = hurt.startedOn
  // The first day and today both count: hurt on the 10th, it is 3 days on the 12th.
  const days = daysBetween(from, today) + 1
  const isCompared = isCost || asked.turn === 'compare' || /比/.test(asked.text)
  // 前那个月 holds no number, so 那 is first read as 那一, which makes it one month.
  const [, count, unit] =
    /前(?:面|的|最后)?那?(\d+|[一两二三四五六几])个?(天|周|月)/.exec(
      asked.text.replace(/那(?=个?[周月])/, '那一'),
    ) ?? []
  // Used only where a count was matched: 前两周 is 2 × 7 = 14 days, and 几 is taken as 4.
  const named = (count === '几' ? 4 : numberIn(count)) * { 天: 1, 周: 7, 月: 30 }[unit as '天' | '周' | '月']
  // 受伤以前一周一般跑多少: what was usual needs some months.
  const isUsual = !isCompared && (asked.turn === 'each' || asked.turn === 'last')
  // A stated length wins. Otherwise a usual figure looks back 84 days, a comparison takes as many
  // days as the injury has lasted, and the rest at least a week: after 3 days of pain a comparison
  // takes 3 and a plain question 7.
  const length = count ? named : isUsual ? 84 : isCompared ? days : Math.max(days, 7)
  // 那天 alone means that one day; the look-ahead leaves 那天起 and the like to the longer period
  // below.
  if (/(疼|伤)(起来|开始)?的?那天(?!到|起|以来|开始|以后|之后)/.test(asked.text))
    return { ...asked, turn: 'what', periods: [{ from, to: from, name: dayText(from, today), of: 'day' }] }
  // 受伤前最长跑过多少 is of all that time.
  if (isBefore && !count && !isCompared && /最(?!后)/.test(asked.text))
    return {
      ...asked,
      turn: /最[长远]/.test(asked.text) && asked.turn === 'each' ? 'most' : asked.turn,
      isThis: false,
      periods: [{ from: '2000-01-01', to: shiftDateKey(from, -1), name: `${site}疼以前`, of: 'days' }],
    }
  // 停跑前最后一次跑了多远
  const isLast = isBefore && /最后一[次趟]|上一?[次趟]|那一?[次趟]/.test(asked.text)
  const since: Period = { from, to: today, name: `${site}疼的这${days}天`, of: 'days' }
  // It ends the day before the injury, so the two periods share no day and a comparison counts no
  // run twice.
  const before: Period = {
    from: shiftDateKey(from, -length),
    to: shiftDateKey(from, -1),
    name: `之前${length}天`,
    of: 'days',
  }
  // 受伤前一周跑多少, whenever 最近一次 says which injury
  const isSum =
    asked.turn === 'last' || (asked.turn === 'each' && !/一般|平均|平时|通常|大概|每/.test(asked.text))
  // This comes before the comparison, so a total over a stated length is answered with that one
  // period.
  if (isBefore && count && isSum) return { ...asked, turn: 'sum', periods: [before] }
  if (isCost || (isBefore && isCompared)) return { ...asked, turn: 'compare', periods: [since, before] }
  // A turn of 'rest' is kept only where the text speaks of resting or not running; otherwise the
  // time before the injury is summed.
  const isOfRest = isBefore && asked.turn === 'rest' && !/歇|休|没[跑练]/.test(asked.text)
  const turn = isLast ? 'last' : isOfRest ? 'sum' : asked.turn
  return { ...asked, turn, isThis: false, periods: [isBefore ? before : since] }
}

/** The time that a question names by something that happened in it */
export const inItsTime = (teller: Teller, asked: FigureAsked): FigureAsked =>
  [weekOfRace, beforeRace, sincePreparing, sinceRace, timeOfHurt, sinceHurt, atFirst].reduce(
    (one, inTime) => inTime(teller, one),
    asked,
  )
