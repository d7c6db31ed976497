/*
 * Explains in ready Chinese sentences why a time had fewer or more kilometres, or another pace or
 * heart rate, than the time beside it. The two periods are settled first, then causes are tried in
 * order: the share of hard runs, an injury, no runs, the run of a single day, a claim the figures
 * don't bear out, a long gap, and last how often and how far. The first that fits returns, so the
 * order matters: the ratio near the end relies on empty periods having been answered before.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { injuriesOf } from '../../body/injuries.ts'
import type { Run } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { isHard, isRace, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import type { FigureAsked } from '../reading/figure-asked.ts'
import { KIND_NAMES, kmOf, kmText, nameOf, runInWords, secondsOf, total } from './amounts.ts'
import { compareTold, currentOf, otherOf, sidesOf } from './beside.ts'
import { runsMeant, type Teller } from './runs.ts'
import { halvesTold } from './splits.ts'
import { besideUsual, judgedTold } from './usual.ts'

/** Why it was less, or slower */

export const injuryWithin = ({ glance, userId }: Teller, { from, to }: Period) =>
  injuriesOf(glance.world, userId).find(
    ({ startedOn, recoveredOn }) => startedOn <= to && (!recoveredOn || recoveredOn >= from),
  )

/**
 * In whole days without a run: runs on the 1st and the 7th leave 5 between them, just enough to be
 * told as the reason.
 */
const LONG_GAP = 5
/** Less than this nobody feels. */
const NEARLY = 0.95

/** The most days in a row without a run that reach into this time */
function longestGap(days: readonly DateKey[], { from, to }: Period): [length: number, since: DateKey] {
  let [most, since] = [0, from]
  for (let place = 1; place < days.length; place++) {
    const [before, next] = [days[place - 1]!, days[place]!]
    const length = daysBetween(before, next) - 1
    // Days must come in ascending order. A gap counts at full length even where it began before
    // the period, and of equal gaps the first stays. Two runs on one day give -1, which never
    // beats the starting 0.
    if (next >= from && before <= to && length > most) [most, since] = [length, shiftDateKey(before, 1)]
  }
  return [most, since]
}

/** 昨天为什么跑那么慢: what it was, and how it went */
function whyRunTold(teller: Teller, asked: FigureAsked, run: Run): string[] {
  // 昨天心率怎么那么高: first whether it was
  if (asked.measure === 'heart') return judgedTold(teller, asked)
  const name = nameOf(run, teller.glance.today)
  const [halves = `那次${runInWords(run)}。`] = halvesTold(run)
  const reps = repsOf(run)
  if (reps.length && /慢/.test(asked.text)) {
    // Both paces are summed time over summed distance, not a mean of paces. Four reps of 1000 m in
    // 240 s each give 960 * 1000 / 4000 = 240 s per km.
    const pace = total([run], secondsOf) / total([run], kmOf)
    const seconds = sumOf(reps.map(({ durationS }) => durationS))
    const metres = sumOf(reps.map(({ distanceM }) => distanceM))
    return [
      `不慢，${name}里${reps.length}组平均${paceText((seconds * 1000) / metres)}。`,
      `整趟${paceText(pace)}，是把热身和组间慢跑也算进去了。`,
    ]
  }
  const beside = isRace(run) ? null : besideUsual(teller, { ...asked, measure: 'pace' }, [run])
  // Contradicts the question only if it says 慢 and the level doesn't. Races have no level here, so
  // they fall through to the halves below.
  if (beside && !beside.level.includes('慢') && /慢/.test(asked.text))
    return [`其实不慢，${name}平均${paceText(run.entry.paceSecondsPerKm)}，${beside.level}。`, beside.usual]
  return [halves, `${beside?.usual ?? ''}是天气、睡眠还是腿没歇够，记录里看不出来。`]
}

/**
 * 多少 asks for an amount and claims nothing, so it goes first: 少了多少 gives 少, and 跑了多少 gives
 * undefined.
 */
const claimIn = (text: string) => /(多|少)(?!少)/.exec(text.replace(/多少/g, ''))?.[1]

/** 为什么少了 after this year and the last is of the one that was less. */
function asClaimed(teller: Teller, asked: FigureAsked, sides: readonly [Period, Period]) {
  const [one, other] = sides
  const [km, otherKm] = sides.map((time) => total(runsMeant(teller, asked, time), kmOf)) as [number, number]
  const claimed = claimIn(asked.text)
  // With 少 and sides of 300 and 200 km, 300 > 200 holds, so the second side becomes the one to
  // explain. Equal sides, or no claim, keep their order.
  const isOther = claimed && (claimed === '少' ? km > otherKm : km < otherKm)
  return isOther ? ([other, one] as const) : ([one, other] as const)
}

/** In per cent of the kilometres */
const MORE_HARD = 3
/** 为什么, after one month was faster than the other: first whether more of it was hard */
function whyPaceTold(teller: Teller, asked: FigureAsked, sides: readonly [Period, Period]): string[] {
  const [now, then] = sides.map((time) => {
    const runs = runsMeant(teller, asked, time)
    return {
      name: time.name,
      share: Math.round((100 * total(runs.filter(isHard), kmOf)) / total(runs, kmOf)),
    }
  }) as [{ name: string; share: number }, { name: string; share: number }]
  // In percentage points of the rounded shares: 24% against 20% gives 4, which reaches MORE_HARD;
  // 22% against 20% doesn't.
  const more = now.share - then.share
  const shares = `${now.name}带强度的课占${now.share}%，${then.name}${then.share}%。`
  return Math.abs(more) >= MORE_HARD
    ? [`快的课${more > 0 ? '多' : '少'}了：${shares}`, '平均配速是所有跑步一起算的，快的多就快。']
    : [`不是快的课多少的事：${shares}`, '天气、睡眠还是底子，记录里分不出来。']
}

/** 上周为什么少了: how often and how far, beside the time before it */
export function whyTold(teller: Teller, given: FigureAsked): string[] {
  // A week without a run of 10 km is no week without a run.
  const asked = { ...given, km: null, isAtLeast: false }
  const { today } = teller.glance
  const [only] = asked.periods
  // One period is set beside its counterpart, and with none named the current week stands in. Two
  // are put in the order that the question claims.
  const [now, then] =
    asked.periods.length > 1
      ? asClaimed(teller, asked, sidesOf(asked, today))
      : ([only ?? currentOf('week', today), otherOf(only ?? currentOf('week', today), today)] as const)
  if (asked.measure === 'pace' && !/[快慢]/.test(asked.text) && !asked.kind)
    return whyPaceTold(teller, asked, sidesOf(asked, today))
  // 怎么比秋天还慢 may not even be so.
  if (asked.periods.length > 1 && (asked.measure === 'pace' || asked.measure === 'heart'))
    return compareTold(teller, asked)
  const [late, early] = [now, then].map((one) => runsMeant(teller, asked, one)) as [Run[], Run[]]
  // Asked only when the time has no run at all and the question names no kind: a month without a
  // race may still be full of other runs.
  const rests =
    teller.isOwn && !late.length && !asked.kind && !asked.km ? injuryWithin(teller, now) : undefined
  if (rests)
    return [
      `${now.name}没有跑步记录，${rests.bodySite.split(' · ')[0]}的伤从${dayText(rests.startedOn, today)}记到现在。`,
      '没跑是对的，好了再慢慢加回来。',
    ]
  // A single day may pass with nothing beside it, since its run is judged by itself. Longer
  // periods that get past here have runs on both sides, which the ratio below divides by.
  if (!late.length || (!early.length && now.from !== now.to))
    return [
      `${late.length ? then.name : now.name}没有${asked.kind ? KIND_NAMES[asked.kind] : '跑步'}的记录，差的就在这里。`,
      '为什么没跑，你比记录清楚。',
    ]
  const ran = now.from === now.to ? late.at(-1) : undefined
  if (ran) return whyRunTold(teller, asked, ran)
  // 为什么这两周心率高: first whether it is
  if (asked.measure === 'heart' || asked.measure === 'pace') return judgedTold(teller, asked)
  // Days in a row without a run say more than any count.
  const [gap, since] = longestGap(
    runsMeant(teller, { ...asked, periods: [] }).map(({ day }) => day),
    now,
  )
  const isLess = total(late, kmOf) < total(early, kmOf)
  // 2022 怎么那么少: it may not have been less.
  const ratio = total(late, kmOf) / total(early, kmOf)
  const claimed = claimIn(asked.text)
  // A period that still runs isn't held against a whole one, as it would look smaller just for
  // being unfinished.
  const isOfLike = now.of === then.of && now.to < today && !asked.kind
  // 96 km against 100 is 0.96, above 0.95, so 少 is denied; 104 against 100 is 1.04, below 1 / 0.95
  // or about 1.053, so 多 is denied too.
  if (isOfLike && ((claimed === '少' && ratio > NEARLY) || (claimed === '多' && ratio < 1 / NEARLY)))
    return [
      `${asked.periods.length > 1 ? '几乎一样' : `其实不${claimed}`}，${now.name}${kmText(total(late, kmOf))}，${then.name}${kmText(total(early, kmOf))}。`,
    ]
  if (isLess && gap >= LONG_GAP)
    return [
      `中间${gap}天没跑，从${dayText(since, today)}起；${now.name}${kmText(total(late, kmOf))}，${then.name}${kmText(total(early, kmOf))}。`,
      `${now.name}跑了${late.length}次，${then.name}${early.length}次。`,
    ]
  const longest = (runs: readonly Run[]) => Math.max(0, ...runs.map(kmOf))
  const [times, length] = [late.length - early.length, longest(late) - longest(early)]
  const change = total(late, kmOf) - total(early, kmOf)
  // The count explains the change only if it moved the same way. Five runs of 60 km in all against
  // four of 70 give +1 and -10, so the lengths are told instead.
  const isTimes = times && Math.sign(times) === Math.sign(change)
  const hurt = teller.isOwn && change < 0 ? injuryWithin(teller, now) : undefined
  return [
    isTimes
      ? `${now.name}${times > 0 ? '多' : '少'}跑了${Math.abs(times)}次：${late.length}次，${then.name}${early.length}次。`
      : `次数差不多，差在每次的长短：${now.name}最长${kmText(longest(late))}，${then.name}${kmText(longest(early))}。`,
    ...(isTimes && Math.abs(length) > 3
      ? [`最长的一次也${length > 0 ? '长' : '短'}了${kmText(Math.abs(length))}。`]
      : []),
    hurt
      ? `那段时间你记着${hurt.bodySite.split(' · ')[0]}的伤。`
      : '再往深里的原因，忙还是累，记录里看不出来。',
  ]
}
