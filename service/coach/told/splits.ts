/*
 * Answers questions about how a run or a session of repetitions was paced, as Chinese sentences
 * with a table where it helps. `splitsTold` settles on one run, takes its kilometres and tries the
 * question against one pattern after another; `setsTold` does the same with the repetitions of a
 * session. The first branch that matches returns, so their order decides what an ambiguous
 * question gets, and a branch lacking its figures mostly lets the next ones try. Paces are seconds
 * per kilometre, so a larger number is slower. The helpers on halves answer with an empty list or
 * null where a pace is missing, which lets callers spread the result or go on.
 */
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { formatClock } from '../../../src/lib/durations.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { halvesOf, kilometresOf } from '../../figures/runs.ts'
import { isRace, isRaceNamed, isSetNamed, recoveriesOf, repsOf } from '../../figures/which-run.ts'
import { dayText, numberIn, paceText, tableOf } from '../../figures/words.ts'
import type { Period } from '../../figures/periods.ts'
import { ALL_RUNS, type FigureAsked } from '../reading/figure-asked.ts'
import { runSideIn, type RunSide } from '../reading/run-side.ts'
import { oneMeant, runsMeant, type Teller } from './runs.ts'

/** One run from kilometre to kilometre */

/** Seconds per kilometre that everybody feels */
export const FADED = 4

/**
 * Empty where either half has no pace, so callers can spread it without asking. The change is
 * second less first: 300 and 310 give 10, told as 10 seconds slower per kilometre.
 */
export function halvesTold(run: Run): string[] {
  const { first, second } = halvesOf(run) ?? {}
  if (!first?.pace || !second?.pace) return []
  return [
    `前半程${paceText(first.pace)}，后半程${paceText(second.pace)}，${changeText(second.pace - first.pace)}。`,
  ]
}

/** Half of the time each, as their paces have it */
function halfTimesOf(run: Run): string[] {
  const { first, second } = halvesOf(run) ?? {}
  const whole = run.entry.durationSeconds
  if (!first?.pace || !second?.pace || !whole) return []
  // Both halves are taken as equally long, so the time divides as the paces do: 3600 seconds at
  // 290 and 310 give 3600 × 290 / 600 = 1740. The later half is what remains, so the two add up to
  // the whole time.
  const early = Math.round((whole * first.pace) / (first.pace + second.pace))
  return [`前半程${formatClockDuration(early)}，后半程${formatClockDuration(whole - early)}。`]
}

/** 前半程快还是后半程快 */
function fasterHalfTold(run: Run, text: string): string[] {
  const { first, second } = halvesOf(run) ?? {}
  // Wants both halves named and a word of choice as well; a question that merely mentions the
  // halves gets no verdict from here.
  if (!first?.pace || !second?.pace || !/前半.*后半|上半.*下半/.test(text) || !/还是|哪/.test(text)) return []
  // Rounded before it is judged, so a difference under half a second counts as equally fast.
  // `FADED` plays no part: two seconds already make one half the faster.
  const lost = Math.round(second.pace - first.pace)
  return [lost ? `${lost > 0 ? '前' : '后'}半程快，每公里快${Math.abs(lost)}秒。` : '一样快。']
}

/**
 * Takes second half less first, so above zero is slower. Up to `FADED` either way it is called
 * even: 4 is even, 5 is told with its direction.
 */
function changeText(lost: number): string {
  const seconds = Math.round(Math.abs(lost))
  return seconds <= FADED ? '前后很匀' : `后半程每公里${lost > 0 ? '慢' : '快'}了${seconds}秒`
}

/** 前快后慢, 匀不匀, 越跑越快 */
const COURSES: Partial<Record<RunSide, [isSo: (lost: number) => boolean, yes: string, no: string]>> = {
  faded: [(lost) => lost > FADED, '掉了', '没掉'],
  even: [(lost) => Math.abs(lost) <= FADED, '匀', '不太匀'],
  quicker: [(lost) => lost < -FADED, '快了', '没有'],
}

/** Whether it was as the question supposes; null where it supposes nothing of the kind */
export function courseTold(run: Run, question: string, side: RunSide | null): string[] | null {
  // Null for no side and undefined for a side without an entry in `COURSES`; either ends in null
  // below.
  const course = side && COURSES[side]
  // Repetitions without a pace drop out. Where any are left they are judged instead of the halves
  // of the run, whose paces would mix in the recoveries.
  const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  const { first, second } = halvesOf(run) ?? {}
  // The middle one of an odd number goes to the earlier part: five repetitions are split three and
  // two.
  const [before, after] = reps.length
    ? [meanOf(reps.slice(0, Math.ceil(reps.length / 2))), meanOf(reps.slice(Math.ceil(reps.length / 2)))]
    : [first?.pace, second?.pace]
  if (!course || !before || !after) return null
  const [isSo, yes, no] = course
  const isTrue = isSo(after - before)
  // A question that wants confirming gets yes or no, any other the wording of its course. With 300
  // and 310 a question on fading gets 是 if it ends in 吧, else 掉了.
  const verdict = /是不是|是吧|吧$/.test(question) ? (isTrue ? '是' : '不是') : isTrue ? yes : no
  return [
    `${verdict}，${reps.length ? `${reps.length}组是${reps.map(bareClock).join('、')}。` : halvesTold(run).join('')}`,
  ]
}

/**
 * Drops the unit, so that a row of repetitions doesn't repeat it after each pace.
 */
const bareClock = (seconds: number) => paceText(Math.round(seconds)).replace('/公里', '')

/** In per cent: less is none, and more is too much */
const DRIFT = [1, 5] as const

/** 心率漂了没 */
export function driftTold(run: Run): string[] | null {
  // The second half is measured against `warm`, not against `first`; without a heart rate for both
  // there is no answer.
  const { warm, second } = halvesOf(run) ?? {}
  if (!warm?.heartRate || !second?.heartRate) return null
  // Whole per cent of the earlier heart rate: 150 and then 156 give 4, a slight drift. 1 or less,
  // a fall included, is none; 5 is still slight and 6 is drift.
  const drift = Math.round(100 * (second.heartRate / warm.heartRate - 1))
  const verdict =
    drift > DRIFT[1] ? `漂了，后半程高了${drift}%` : drift > DRIFT[0] ? `漂了一点，${drift}%，没问题` : '没漂'
  return [
    `${verdict}：前半程${Math.round(warm.heartRate)}，后半程${Math.round(second.heartRate)}。`,
    ...halvesTold(run),
  ]
}

/**
 * Half marathon and marathon in kilometres. These lengths keep naming a run even where the
 * question is about a part of one.
 */
const RACES = [21.0975, 42.195]

/** The race or the longest, where the day has several */
function runMeant(teller: Teller, asked: FigureAsked): Run | undefined {
  // In 第3公里 or 后5公里 the number belongs to a part of the run. Kept as a length it would look for
  // runs of 3 or 5 kilometres, so it is dropped below unless it is in `RACES`.
  const isOfPart = /第(\d+|一)公里|[后前头]面?\d+公里|\d+公里(以|之)?后/.test(asked.text)
  const runs = runsMeant(teller, {
    ...asked,
    km: isOfPart && asked.km && !RACES.includes(asked.km) ? null : asked.km,
  })
  const named = runs.filter((run) => isRaceNamed(run, asked.text))
  // 上次 5 公里前半程 is the race, and no jog of that length; 越野赛 no run up the hill at home.
  const isOfRace = asked.km || (asked.kind === 'trail' && /赛|那[次场]/.test(asked.text))
  const races = isOfRace && !asked.periods.length ? runs.filter(isRace) : []
  // 上周日的半马, of a Sunday on which no race was run: the last one
  const isElsewhere = /(?<![前后上下])半马|全马|马拉松|比赛/.test(asked.text) && !runs.some(isRace)
  // Searches all races without the period asked about and takes the last. Without any race the
  // choice goes on among the runs of that period.
  const race = isElsewhere && runsMeant(teller, { ...ALL_RUNS, kind: 'race' }).at(-1)
  if (race) return race
  // Runs named in the question come before races, and races before everything else; the first list
  // that isn't empty is used. What `oneMeant` picks only fixes the day: of that day's runs the
  // longest is returned, so a short warm-up doesn't stand in for the race.
  const last = oneMeant([named, races].find(({ length }) => length) ?? runs, asked.text)
  return runs
    .filter(({ day }) => day === last?.day)
    .sort((a, b) => (b.entry.distanceKm ?? 0) - (a.entry.distanceKm ?? 0))[0]
}

/** So much slower in the second half is no fading any more, but falling apart. */
const COLLAPSED = 20
/**
 * Shorter runs are left out when many are compared for fading.
 */
const LEAST_KM = 10

/** 12 月跑崩过没有, 哪一场马拉松后半程掉得最狠: of many runs the one that slowed most; null where it asks of one */
function mostFadedTold(teller: Teller, asked: FigureAsked): string[] | null {
  const { text, periods } = asked
  const asksWhich = /哪一?[场次个回趟].*[掉崩慢]|[掉崩].{0,4}最.*(哪|那)/.test(text)
  // Null sends `splitsTold` on to a single run. Only asking which run faded most, or whether it
  // ever happened, is about many.
  if (!asksWhich && !/(崩|撞墙|垮|掉速)过/.test(text)) return null
  const { today } = teller.glance
  const runs = runsMeant(teller, asked).flatMap((run) => {
    const { first, second } = halvesOf(run) ?? {}
    // Repetitions are excluded along with short runs, as their halves say more about the session's
    // plan than about fading.
    const isCounted = first?.pace && second?.pace && (run.entry.distanceKm ?? 0) >= LEAST_KM
    return isCounted && !repsOf(run).length ? { run, lost: Math.round(second.pace! - first.pace!) } : []
  })
  // `flatMap` made a new array, so sorting it in place leaves the list from `runsMeant` as it was.
  const [most] = runs.sort((a, b) => b.lost - a.lost)
  if (!most) return null
  const { run, lost } = most
  const name = `${dayText(run.day, today)}的${run.entry.name}`
  // This is the largest loss of all, so if it is within `FADED` no other run faded either, and the
  // same answer serves both kinds of question.
  if (lost <= FADED) return [`没有，${periods[0]?.name ?? ''}前后半程都很匀。`]
  const when = `后半程每公里慢了${lost}秒`
  if (asksWhich) return [`${name}，${when}。`, ...halvesTold(run)]
  // From 20 seconds it counts as falling apart. With 12 the answer is no, but the run that lost
  // most is still named.
  return [
    lost >= COLLAPSED ? `崩过，${name}，${when}。` : `没有，掉得最多的是${name}，也只是${when}。`,
    ...halvesTold(run),
  ]
}

/**
 * Only the table is cut here; fastest and slowest are sought among all kilometres.
 */
const MOST_ROWS = 42

export function splitsTold(teller: Teller, asked: FigureAsked): string[] {
  const { text, measure } = asked
  // Has to come first: a question about many runs would otherwise be answered with the one that
  // `runMeant` picks.
  const ofMany = mostFadedTold(teller, asked)
  if (ofMany) return ofMany
  const run = runMeant(teller, asked)
  // Kilometres without a pace go, and an empty list returns right below. The `pace!` and `at(-1)!`
  // further down rest on these two steps.
  const all = run ? kilometresOf(run).filter(({ pace }) => pace) : []
  if (!run || !all.length) return ['这次没有每公里的记录，手填的跑步只有总数。']
  const when = `${teller.name}${dayText(run.day, teller.glance.today)}`
  const name = `${when}的${run.entry.name}`
  const told = ({ pace, heartRate }: (typeof all)[number]) =>
    `${paceText(pace)}${heartRate ? `，心率${Math.round(heartRate)}` : ''}`

  const [, ordinal] = /第(\d+|一)公里/.exec(text) ?? []
  const one = ordinal && String(numberIn(ordinal))
  const isLast = /最后一?公里/.test(text)
  // 比第一公里快不
  const [, other] = /比第(\d+|[一二三四五六七八九十])公里/.exec(text) ?? []
  const than = other && all.find(({ km }) => km === numberIn(other))
  if (isLast && than) {
    // Other kilometre less the last, so above zero means the last was faster: 320 and 305 give 15
    // seconds faster.
    const gain = Math.round(than.pace! - all.at(-1)!.pace!)
    return [
      `${gain ? `${gain > 0 ? '快' : '慢'}了${Math.abs(gain)}秒` : '一样快'}：第${than.km}公里${told(than)}，最后一公里${told(all.at(-1)!)}。`,
      `说的是${name}。`,
    ]
  }
  // 比前面快吗 after the last kilometre
  const earlier = all.slice(0, -1)
  // Stands before the lookup of a single kilometre, which would tell the last one without
  // comparing it.
  if (isLast && earlier.length && /比(前面|之前|开头|平均|全程)/.test(text)) {
    const mean = meanOf(earlier.map(({ pace }) => pace))!
    const gain = Math.round(mean - all.at(-1)!.pace!)
    return [
      `${gain ? `${gain > 0 ? '快' : '慢'}了${Math.abs(gain)}秒` : '一样快'}：最后一公里${told(all.at(-1)!)}，前面平均${paceText(mean)}。`,
      `说的是${name}。`,
    ]
  }
  // Without an ordinal `Number(one)` is NaN, which equals no kilometre, so nothing is found and
  // the later branches get their turn.
  const single = isLast ? all.at(-1) : all.find(({ km }) => km === Number(one))
  if (single && /怎么|为什么|回事/.test(text)) {
    // The average includes the kilometre itself. At an average of 300 one of 312 is told as 12
    // seconds slower, one of 303 as nothing special.
    const lost = Math.round(single.pace! - (meanOf(all.map(({ pace }) => pace)) ?? 0))
    return [
      Math.abs(lost) > FADED
        ? `第${single.km}公里${told(single)}，比全程平均${lost > 0 ? '慢' : '快'}${Math.abs(lost)}秒。`
        : `第${single.km}公里没什么特别，${told(single)}，跟全程平均差不多。`,
      '是坡、路口还是系鞋带，记录里看不出来。',
    ]
  }
  if (single)
    return [`第${single.km}公里${told(single)}。`, `${name}平均${paceText(run.entry.paceSecondsPerKm)}。`]
  // An ordinal was given but no such kilometre found, so the answer says how many there are.
  if (one) return [`${name}没到第${one}公里，一共${all.length}公里。`]

  // 差多少 between as many at both ends
  const [, ends] = /^前后.*?(\d+)公里/.exec(text) ?? []
  // Twice as many are needed so that the two ends don't overlap: five at both ends take ten
  // kilometres.
  if (ends && all.length >= 2 * Number(ends)) {
    const [early, late] = [all.slice(0, Number(ends)), all.slice(-Number(ends))].map((part) =>
      meanOf(part.map(({ pace }) => pace)),
    ) as [number, number]
    const lost = Math.round(late - early)
    return [
      `每公里差${Math.abs(lost)}秒：前${ends}公里${paceText(early)}，最后${ends}公里${paceText(late)}。`,
      `说的是${name}。`,
    ]
  }
  const [, begun] = /(?:前面?|头|开头)(\d+|几)公里/.exec(text) ?? []
  if (begun) {
    // An unspecified 几 is taken as five, here and for the last kilometres below.
    const number = begun === '几' ? 5 : Number(begun)
    const pace = meanOf(all.slice(0, number).map((one) => one.pace))
    const rest = meanOf(all.slice(number).map((one) => one.pace))
    // 前 10 公里是不是冲太快了
    if (rest && /[冲猛]|太快|快了/.test(text)) {
      const lost = Math.round(rest - pace!)
      return [
        `${lost > FADED ? '快了点' : '没有'}，前${number}公里平均${paceText(pace)}，后面${paceText(rest)}${lost > FADED ? `，每公里慢了${lost}秒` : ''}。`,
        `说的是${name}。`,
      ]
    }
    return [
      `前${number}公里平均${paceText(pace)}，全程平均${paceText(run.entry.paceSecondsPerKm)}。`,
      `说的是${name}。`,
    ]
  }
  const [, after] = /(\d+)公里(?:以|之)?后/.exec(text) ?? []
  // With fewer than all kilometres before the mark both parts have something to average.
  if (after && Number(after) < all.length) {
    const [before, end] = [all.slice(0, Number(after)), all.slice(Number(after))].map((part) =>
      meanOf(part.map(({ pace }) => pace)),
    )
    const lost = Math.round(end! - before!)
    return [
      `${after}公里以后平均${paceText(end)}，比前面每公里${lost > 0 ? `慢了${lost}` : `快了${-lost}`}秒。`,
      `说的是${name}。`,
    ]
  }
  const [, count] = /(?:最后|后面?)(\d+|几)公里/.exec(text) ?? []
  if (count) {
    const number = count === '几' ? 5 : Number(count)
    const [end, before] = [all.slice(-number), all.slice(0, -number)].map((part) =>
      meanOf(part.map(({ pace }) => pace)),
    )
    const lost = end && before ? Math.round(end - before) : 0
    // The verdict is added only where the question asks about fading; otherwise the figures stand
    // alone.
    const verdict = /[掉崩]|慢了[吗没]/.test(text) ? (lost > FADED ? '掉了，' : '没掉，') : ''
    return [
      `${verdict}最后${number}公里平均${paceText(end)}，比前面每公里${lost > 0 ? `慢了${lost}` : `快了${-lost}`}秒。`,
      `说的是${name}。`,
    ]
  }

  // 前面冲太猛了吧
  if (/[冲猛]|开头|头几公里|(前面|起跑|一开始).{0,5}快/.test(text) && all.length > 4) {
    // The first two kilometres against the rest; more than four are required, so the rest has at
    // least three. 290 and then 300 is a start too fast, within 4 seconds it is even, and a faster
    // rest is told as speeding up.
    const [begun, rest] = [all.slice(0, 2), all.slice(2)].map((part) => meanOf(part.map(({ pace }) => pace))!)
    const gain = Math.round(rest! - begun!)
    return [
      gain > FADED
        ? `是冲了，头两公里${paceText(begun)}，后面平均${paceText(rest)}。`
        : `没有，头两公里${paceText(begun)}，后面平均${paceText(rest)}，${Math.abs(gain) <= FADED ? '很匀' : '越跑越快'}。`,
      `说的是${name}。`,
    ]
  }

  // 10 公里赛后面掉没掉
  const hasFaded = /掉没掉|[掉崩]速?了?[没吗]/.test(text) ? courseTold(run, text, 'faded') : null
  if (hasFaded) return [...hasFaded, `说的是${name}。`]

  // The lookbehind leaves 最飘 alone: that asks for the most erratic kilometre and is answered
  // further down.
  const drift = /(?<!最)[漂飘]/.test(text) ? driftTold(run) : null
  if (drift) return drift

  // 半程过线时间呢
  const { first } = halvesOf(run) ?? {}
  // Half the distance at the pace of the first half: 300 seconds over 10 kilometres give 300 × 10
  // / 2 = 1500, told as about 25 minutes.
  if (first?.pace && /半程?.{0,3}(过线|用时|时间|几点|多久)/.test(text) && !/后半/.test(text))
    return [
      `半程大约${formatClockDuration(Math.round((first.pace * (run.entry.distanceKm ?? 0)) / 2))}过的，平均${paceText(first.pace)}。`,
      `说的是${name}。`,
    ]
  // 前半程和后半程各用了多久
  const times = measure === 'time' && /[前上]半.*[后下]半|前后半/.test(text) ? halfTimesOf(run) : []
  if (times.length) return [...times, ...halvesTold(run), `说的是${name}。`]
  // 春马那次 30 公里用了多久
  const [, mark] =
    /(?<![前头后每第]面?)(\d+)公里(处|的?时候?|那)?.{0,4}(用了|多久|多长时间|多少时间|几分|过)/.exec(text) ??
    []
  // Each entry is one kilometre, so the sum of the paces is the time at the mark. Without a mark
  // the slice is empty, and a mark at the last kilometre or beyond is left to the later branches.
  const passed = all.slice(0, Number(mark))
  if (mark && passed.length === Number(mark) && passed.length < all.length)
    return [
      `${mark}公里大约用了${formatClockDuration(Math.round(sumOf(passed.map(({ pace }) => pace!))))}，平均${paceText(meanOf(passed.map(({ pace }) => pace)))}。`,
      `说的是${name}。`,
    ]
  // 每 5 公里分段
  const [, step] = /每(\d+)公里/.exec(text) ?? []
  if (step && Number(step) > 1) {
    // Rounded up so that the remainder gets a row of its own: 12 kilometres by 5 give 1–5, 6–10
    // and 11–12.
    const parts = Array.from({ length: Math.ceil(all.length / Number(step)) }, (_, place) => {
      const own = all.slice(place * Number(step), (place + 1) * Number(step))
      return { from: own[0]!.km, to: own.at(-1)!.km, pace: meanOf(own.map((part) => part.pace))! }
    })
    // Of equally slow parts the earlier stays, since only a slower one replaces it.
    const slow = parts.reduce((most, part) => (part.pace > most.pace ? part : most))
    return [
      `最慢的是第${slow.from}到${slow.to}公里，平均${paceText(slow.pace)}；说的是${name}。`,
      tableOf(
        ['公里', '配速'],
        parts.map(({ from, to, pace }) => [`${from}–${to}`, paceText(pace)]),
      ),
    ]
  }

  // Sorted as a copy, because the table and the search for where it began to fade need `all` in
  // the order it was run.
  const sorted = [...all].sort((a, b) => a.pace! - b.pace!)
  const [fastest, slowest] = [sorted[0]!, sorted.at(-1)!]
  const rows = tableOf(
    ['公里', '配速', '心率'],
    all
      .slice(0, MOST_ROWS)
      .map(({ km, pace, heartRate }) => [km, paceText(pace), heartRate ? Math.round(heartRate) : '—']),
  )
  if (/从(第)?[哪几]|[哪几].{0,2}公里.{0,4}(开始|掉|崩)/.test(text)) {
    const mean = run.entry.paceSecondsPerKm ?? 0
    // The first place from which every kilometre to the end is slower than the average by more
    // than `FADED`. With an average of 300 and 298, 306, 303, 307, 309 it is the fourth, as 303
    // breaks the row. Neither none (-1) nor the very start (0) counts as a beginning.
    const from = all.findIndex((_, place) => all.slice(place).every(({ pace }) => pace! > mean + FADED))
    return [from > 0 ? `从第${from + 1}公里开始掉的。` : '没有一路掉下去的地方。', ...halvesTold(run), rows]
  }
  // 哪一公里最飘
  if (/最(飘|漂|乱|不稳|离谱)/.test(text)) {
    const mean = meanOf(all.map(({ pace }) => pace))!
    // Distance from the average in either direction, so a very fast kilometre can be the odd one
    // too.
    const odd = [...all].sort((a, b) => Math.abs(b.pace! - mean) - Math.abs(a.pace! - mean))[0]!
    return [`第${odd.km}公里最飘，${told(odd)}，全程平均${paceText(mean)}。`, `说的是${name}。`]
  }
  if (/[哪几].{0,2}公里.*[快慢]|最[快慢].{0,2}公里/.test(text)) {
    const [first, word] = /慢/.test(text) ? [slowest, '慢'] : [fastest, '快']
    return [`第${first.km}公里最${word}，${told(first)}。`, `说的是${name}。`]
  }
  // Words for collapse mean fading whatever else the sentence says; `runSideIn` judges only the
  // rest.
  const side = /撞墙|崩|垮/.test(text) ? 'faded' : runSideIn(text, teller.glance.today)
  const course = courseTold(run, text, side)
  if (course || /半程|[前后上下]半|后[面程段]/.test(text)) {
    const { first, second } = halvesOf(run)!
    const hearts =
      first.heartRate && second.heartRate
        ? `心率前半程${Math.round(first.heartRate)}，后半程${Math.round(second.heartRate)}。`
        : ''
    // `course` already contains the halves or the repetitions, so they are added only where there
    // is no verdict on the course.
    const paces = course ?? [...fasterHalfTold(run, text), ...halvesTold(run)]
    return measure === 'heart' && hearts ? [hearts, ...paces] : [...paces, `说的是${name}。${hearts}`]
  }
  return [
    `${name}最快是第${fastest.km}公里，${paceText(fastest.pace)}，最慢第${slowest.km}公里，${paceText(slowest.pace)}。`,
    rows,
  ]
}

// ---- Repetitions ----

interface SetsSeen {
  session: Run
  mean: number
  /**
   * Slowest repetition less the fastest, in seconds per kilometre: the smaller, the steadier.
   */
  spread: number
}

const metresOf = (run: Run) => meanOf(repsOf(run).map(({ distanceM }) => distanceM)) ?? 0
/** Up a hill or on the level */
const isUphill = ({ entry }: Run) => entry.name.includes('坡')
/**
 * Average lengths less than 8 per cent apart: 1050 metres go with 1000, 800 don't.
 */
const isSameLength = (one: Run, other: Run) => Math.abs(metresOf(one) / metresOf(other) - 1) < 0.08

const setsOn = (teller: Teller, asked: FigureAsked, period: Period): Run | undefined =>
  runsMeant(teller, { ...asked, kind: 'reps', km: null }, period).at(-1)

export function setsTold(teller: Teller, asked: FigureAsked): string[] {
  const { text, measure } = asked
  const all = runsMeant(teller, { ...asked, kind: 'reps', km: null })
  // The last session that the question names, else the last of all.
  const run = all.filter((one) => isSetNamed(one, text)).at(-1) ?? all.at(-1)
  const reps = run ? repsOf(run) : []
  if (!run) {
    const when = asked.periods[0]?.name
    return [`${teller.name}${when ?? '最近'}没有分了组的课。`, '跑的时候每组按一下计圈键，我就能一组一组看。']
  }
  const when = `${teller.name}${dayText(run.day, teller.glance.today)}`
  // Rounded once here, so that differences worked out below agree with the paces shown.
  const paces = reps.map(({ paceSecPerKm }) => Math.round(paceSecPerKm!))
  // `place` counts from zero and isn't checked; callers make sure that it exists.
  const told = (place: number) => {
    const { durationS, avgHeartRate } = reps[place]!
    return `${formatClock(durationS)}，${paceText(paces[place])}${avgHeartRate ? `，心率${Math.round(avgHeartRate)}` : ''}`
  }
  const rows = tableOf(
    ['组', '用时', '配速', '心率'],
    reps.map(({ durationS, avgHeartRate }, place) => [
      place + 1,
      formatClock(durationS),
      paceText(paces[place]),
      avgHeartRate ? Math.round(avgHeartRate) : '—',
    ]),
  )
  const [slowest, fastest] = [Math.max(...paces), Math.min(...paces)]
  // Of those that are as long as the others the time says which was fastest.
  const lengths = reps.map(({ distanceM }) => distanceM)
  // Lengths within 3 per cent, such as 1000 and 1020 metres, are compared by time, others by pace.
  // In both the smaller number is the faster.
  const speeds =
    Math.max(...lengths) / Math.min(...lengths) < 1.03 ? reps.map(({ durationS }) => durationS) : paces
  // 比 9 号那次稳吗
  const [, other] = asked.periods
  const isBeforeIt = !other && /比|[跟和与]上/.test(text)
  // The period is dropped so that sessions before it can be found, and hills are compared only
  // with hills.
  const before = isBeforeIt
    ? runsMeant(teller, { ...asked, kind: 'reps', km: null, periods: [] }).filter(
        (one) => one.day < run.day && isUphill(one) === isUphill(run),
      )
    : []
  // 1000 metres are compared with 1000 metres.
  const then = other
    ? setsOn(teller, asked, other)
    : (before.filter((one) => isSameLength(one, run)).at(-1) ?? before.at(-1))
  if (then) {
    const hearts = [run, then].map((session) =>
      meanOf(repsOf(session).map((rep) => rep.avgHeartRate ?? null)),
    )
    // Each average is rounded before subtracting, so the difference fits the two figures told.
    // Less than two beats count as the same.
    const beats = Math.round(hearts[0] ?? 0) - Math.round(hearts[1] ?? 0)
    if (measure === 'heart' && hearts[0] && hearts[1])
      return [
        `${Math.abs(beats) < 2 ? '一样高' : `${beats > 0 ? '高' : '低'}了${Math.abs(beats)}下`}：${when}每组平均${Math.round(hearts[0])}，${dayText(then.day, teller.glance.today)}${Math.round(hearts[1])}。`,
      ]
    const [one, two] = [run, then].map((session) => {
      const own = repsOf(session).map(({ paceSecPerKm }) => Math.round(paceSecPerKm!))
      return { session, mean: meanOf(own)!, spread: Math.max(...own) - Math.min(...own) }
    }) as [SetsSeen, SetsSeen]
    const toldOf = ({ session, mean, spread }: SetsSeen) =>
      `${dayText(session.day, teller.glance.today)}平均${paceText(mean)}，前后差${spread}秒`
    // Earlier session less this one, so above zero is better in either measure: a spread of 8 then
    // and 5 now is 3 steadier, 245 then and 240 now is 5 faster.
    const [gain, word] = /[稳匀]/.test(text)
      ? [two.spread - one.spread, ['更稳', '没那次稳']]
      : [Math.round(two.mean - one.mean), ['更快', '慢一点']]
    return [
      `${Math.abs(gain) < 2 ? (/[稳匀]/.test(text) ? '一样稳' : '一样快') : gain > 0 ? word[0] : word[1]}：${toldOf(one)}；${toldOf(two)}。`,
      ...(isSameLength(run, then)
        ? []
        : [`${run.entry.name}和${then.entry.name}，每组长短不一样，只能粗看。`]),
    ]
  }
  // 组间休息了多久
  if (/组间|中间|[组趟]之间|每组歇/.test(text) && /歇|休|间隔|恢复/.test(text)) {
    const rests = recoveriesOf(run).map(({ durationS }) => durationS)
    const rest = meanOf(rests)
    return rest
      ? [
          `组间平均歇了${formatClock(rest)}，最短${formatClock(Math.min(...rests))}，最长${formatClock(Math.max(...rests))}。`,
          `说的是${when}的${run.entry.name}。`,
        ]
      : [`${when}的${run.entry.name}没有分出组间。`]
  }
  // 最后两组崩了没
  const [, late] = /(?:最后|后面?)([\d两二三几])组/.exec(text) ?? []
  // A number in the question wins; if it only speaks of fading, the last two are looked at.
  const isOfEnd = late ?? (runSideIn(text, teller.glance.today) === 'faded' && '2')
  if (isOfEnd && reps.length > 3) {
    const count = isOfEnd === '几' ? 2 : numberIn(isOfEnd)
    const [before, end] = [paces.slice(0, -count), paces.slice(-count)].map((part) => meanOf(part)!)
    const lost = Math.round(end! - before!)
    return [
      `${lost > FADED ? `掉了，最后${count}组每公里慢了${lost}秒` : '没崩'}：最后${count}组${paces.slice(-count).map(paceText).join('、')}，前面平均${paceText(before)}。`,
      rows,
    ]
  }
  // 是不是没跑完: the session is called after how many there were to be.
  const due = Number(/(\d+) ?× ?\d/.exec(run.entry.name)?.[1])
  // `due` is NaN where the name has no such pattern, and this is skipped. A session named 6 × 1000
  // with five repetitions was left unfinished.
  if (due && /没?跑完|跑[够满]|[少差]了?[\d一两二三几]?组/.test(text))
    return [
      reps.length < due ? `没跑完，${due}组跑了${reps.length}组。` : `跑完了，${reps.length}组都在。`,
      `说的是${when}的${run.entry.name}，平均每组${formatClock(meanOf(reps.map(({ durationS }) => durationS))!)}。`,
    ]
  const [, number] = /第(\d+|[一二三四五六七八九十])[组趟个]/.exec(text) ?? []
  // 第三组和第五组差多少
  const pair = [...text.matchAll(/第(\d+|[一二三四五六七八九十])[组趟个]/g)].map(
    ([, one]) => numberIn(one) - 1,
  )
  // Exactly two ordinals, both within the session; anything else goes on to the single repetition.
  if (pair.length === 2 && pair.every((one) => one < reps.length)) {
    const [first, second] = pair as [number, number]
    const gap = Math.abs(Math.round(reps[first]!.durationS - reps[second]!.durationS))
    return [`差${gap}秒：第${first + 1}组${told(first)}；第${second + 1}组${told(second)}。`, rows]
  }
  // -1 stands for no repetition named, so neither of the next two checks takes it.
  const place = /最后一[组趟个]/.test(text) ? reps.length - 1 : number ? numberIn(number) - 1 : -1
  if (place >= reps.length) return [`${when}只有${reps.length}组。`, rows]
  if (place >= 0) {
    // 第三组怎么慢了
    const lost = paces[place]! - Math.round(meanOf(paces)!)
    const verdict = /慢|掉|崩/.test(text) ? (lost > 1 ? `比平均慢${lost}秒，` : '没慢，') : ''
    return [`${verdict}第${place + 1}组${told(place)}。`, rows]
  }
  if (/最[慢快好]|哪[组趟个].{0,3}[慢快掉]/.test(text)) {
    // On a tie `indexOf` gives the earliest. `speeds` holds times or paces, as settled above.
    const found = speeds.indexOf(/慢|掉/.test(text) ? Math.max(...speeds) : Math.min(...speeds))
    return [`第${found + 1}组最${/慢|掉/.test(text) ? '慢' : '快'}，${told(found)}。`, rows]
  }
  if (measure === 'heart') {
    // Repetitions without a heart rate are left out, so this list can be shorter than the session.
    const hearts = reps.flatMap(({ avgHeartRate }) => (avgHeartRate ? Math.round(avgHeartRate) : []))
    return [`${when}每组心率是${hearts.join('、')}。`, rows]
  }
  const isOfCount = /[几多少]+[组趟个](?!多|跑|配|心)/.test(text) && !/每/.test(text)
  const seconds = meanOf(reps.map(({ durationS }) => durationS))!
  if (isOfCount) return [`${when}跑了${reps.length}组。`, `平均每组${formatClock(seconds)}。`]
  const isEven = slowest - fastest <= FADED
  const verdict = runSideIn(text, teller.glance.today) === 'even' ? (isEven ? '很稳，' : '不太稳，') : ''
  return [
    `${verdict}${when}${reps.length}组，平均每组${formatClock(seconds)}，${paceText(meanOf(paces))}，最快和最慢差${slowest - fastest}秒。`,
    rows,
  ]
}
