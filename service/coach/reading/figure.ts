import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { inNamedYear, periodsIn, withoutPeriods } from '../../figures/periods.ts'
import { askingIn } from './asking.ts'
import { ALL_RUNS, type FigureAsked, type Turn } from './figure-asked.ts'
import { inReps, isMark, knowsNoKind, partsIn, SINCE_RACE, UNITS } from './figure-parts.ts'
import { turnOf } from './figure-turn.ts'
import { isLikely, plainTurn, turnsMeant } from './figure-wording.ts'
import { besideIt } from './follow-up.ts'

/** Which of somebody's figures a question is after: of what time, of which training, and what of it */

/** 我周日的长距离一般多少: each of them, not only the last */
function weekdaysMeant(text: string): number[] | null {
  if (
    !/一般|平时|通常|每[次到逢]|每(?=周[一二三四五六日天末])|(一到|老是|总是)(?=周)|平均(一?次|跑|多远|多久|多少公里)/.test(
      text,
    )
  )
    return null
  if (/(?<![上这本下]个?)周末/.test(text)) return [5, 6]
  if (/周一到周五|工作日/.test(text)) return [0, 1, 2, 3, 4]
  const [, name] = /(?<![上这本下]个?)周([一二三四五六日天])/.exec(text) ?? []
  return name ? ['一二三四五六日'.indexOf(name === '天' ? '日' : name)] : null
}

/** 周末跑得多还是平时跑得多 */
const WEEKEND_OR_NOT = /周末.*(平时|平日|工作日|周中|周一到周五)|(平时|平日|工作日|周中|周一到周五).*周末/

const UNSURE = 0.25

/** As a question of figures, whatever it is; null where all of it lies ahead */
export function figureIn(given: string, today: DateKey): FigureAsked | null {
  // 再上周 is the one before the last.
  const text = askingIn(
    given
      .replaceAll(/再上(?=一?个?[周月])/g, '上上')
      .replace(/破的(?=[二三四\d])/, '破')
      .replace('首马', '第一个全马')
      // 多久跑一次间歇 asks how often.
      .replace(/多久([跑练做上])一[次回]/, '一周$1几次')
      .replace(/日均(跑量?)?(?=多少|几)/, '平均每天跑了')
      // 这个月跑量 和去年同月比
      .replace(/去年(的?同一?个?月|这个月)/, `去年${Number(today.slice(5, 7))}月`),
    today,
  )
  const named = periodsIn(text, today)
  // 上周比前一周多吗: the one before that week, and not these days
  const beside = named[0] && besideIt(text.slice(named[0].end), named[0], today)
  if (named.length === 2 && beside && /[比跟和]前一个?[周月年]/.test(text) && !beside.includes('前一'))
    return figureIn(text.slice(0, named[0]!.end) + beside, today)
  // 上次长跑到今天几天了 is of no day.
  const isUntilToday = /到今天(?!的)/.test(text)
  const periods = inNamedYear(named, text).filter(
    ({ from }) => from <= today && !(isUntilToday && from === today),
  )
  if (named.length && !periods.length && !isUntilToday) return null
  const rest = withoutPeriods(text, today)
  const weekdays = periods.length === 1 ? weekdaysMeant(text) : null
  const all = inReps(partsIn(text, today), rest)
  // 上个月有没有破 250: kilometres, and no marathon
  const isOfVolume =
    periods.some(({ of }) => of === 'week' || of === 'month') &&
    /[破上过]\s*\d{2,3}(?!\d|[.:：分]|小时)/.test(rest) &&
    !/马|赛|公里|心率|分钟|配速/.test(rest)
  const own = isOfVolume ? { ...all, kind: null, km: null, seconds: null } : all
  // 半马距离以上的 are no races only.
  const isOfLength = own.isAtLeast && /[半全]马(距离)?(以上|往上)/.test(rest)
  const parts = knowsNoKind(rest) || own.isWithoutRaces || isOfLength ? { ...own, kind: null } : own
  const learned = turnsMeant(rest.replace(SINCE_RACE, '')).find(
    ({ of }) => of !== 'none' && of !== 'when' && isLikely(of, rest),
  )
  const likeliest = ((learned?.likelihood ?? 0) < UNSURE && plainTurn(rest)) || (learned?.of ?? 'sum')
  const turn = isOfVolume ? 'reach' : turnOf(likeliest as Turn, rest, { ...ALL_RUNS, ...parts, periods })
  // 怎么才 200 公里: nobody runs that at once.
  const isSum =
    turn === 'why' ||
    /[就才只]([跑有]|跑了)\d+公里/.test(rest) ||
    ((parts.km ?? 0) > 100 && turn !== 'count') ||
    // 上周跑了 64 公里算多吗
    (turn === 'judge' && periods[0] !== undefined && periods[0].of !== 'day')
  if (WEEKEND_OR_NOT.test(text) && /还是|比|哪/.test(text))
    return { ...ALL_RUNS, ...parts, turn: 'compare', weekdays: [5, 6], text }
  // 我是不是一到周一就跑得特别差
  if (weekdays && /是不是|[快慢差累]/.test(text) && !/多少|几/.test(text))
    return { ...ALL_RUNS, ...parts, turn: 'compare', measure: parts.measure ?? 'pace', weekdays, text }
  // 三年前 10 公里要多久 现在要多久
  if (turn === 'best' && parts.km && periods.length === 1 && /现在|如今|目前/.test(rest))
    periods.push({ from: shiftDateKey(today, -364), to: today, name: '最近一年', of: 'days' })
  // 最近四周分别多少
  const [, inUnit] = /([周月年])$/.exec(periods[0]?.of === 'days' ? periods[0].name : '') ?? []
  if (turn === 'sum' && inUnit && !parts.kind && /分别|各/.test(rest))
    return { ...ALL_RUNS, ...parts, turn: 'each', unit: UNITS[inUnit]!, periods, text }
  // 昨天最快一公里, 春马那次 30 公里用了多久: a part of that run
  const isOfPart =
    (parts.km === 1 && turn !== 'best' && turn !== 'progress') ||
    (turn === 'splits' && parts.kind === 'race' && isMark(parts.km))
  return {
    ...ALL_RUNS,
    ...parts,
    ...((isSum || isOfPart) && { km: null, isAtLeast: false }),
    turn,
    periods: weekdays ? [] : periods,
    weekdays,
    isThis: !periods.length && !parts.km && !rest.includes('最') && /[这那]一?次|刚才|刚刚/.test(rest),
    text,
  }
}

/** Null where it wants advice, tells something, or speaks of what is planned */
export function figureAsked(text: string, today: DateKey): FigureAsked | null {
  // 周三跑多少 may ask of the next one.
  const isAhead =
    periodsIn(text, today, 'future').some(({ from }) => from > today) && !/了|过|上次|那[次趟]/.test(text)
  const [likeliest] = turnsMeant(withoutPeriods(askingIn(text, today), today))
  return likeliest!.of === 'none' || (isAhead && !periodsIn(text, today).some(({ to }) => to < today))
    ? null
    : figureIn(text, today)
}
