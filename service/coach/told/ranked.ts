/*
 * Answers questions that pick one run or two out of many: the longest, the fastest, the first, the
 * last, the highest heart rate, or one run beside an earlier one. The telling functions take a
 * Teller and a FigureAsked, get their runs from runsMeant and return finished Chinese sentences.
 * They count on runsMeant giving the oldest run first, since all[0] is told as the first and
 * at(-1) as the latest. formerTold, firstTold, lastTold and whenTold also take a run out without
 * testing for it, so toldOf in records.ts looks for runs before it hands a question to them.
 */
import { daysBetween, type DateKey } from '../../../src/lib/time.ts'
import { formatClockDuration, weekdayName } from '../../../src/training/format.ts'
import { gainText } from '../../../src/home/bests/efforts.ts'
import type { Run } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { feedbackOf } from '../../training/feedback.ts'
import { isRace, isRaceNamed, isSetNamed, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf, piecesOfAll } from '../../runs/activity.ts'
import { BEFORE, type FigureAsked, type Measure } from '../reading/figure-asked.ts'
import {
  distanceText,
  highestHeart,
  KIND_NAMES,
  kmOf,
  kmText,
  measured,
  nameOf,
  ONE,
  rankText,
  runInWords,
  secondsOf,
  timeText,
  total,
  whenOf,
  worthOf,
} from './amounts.ts'
import { timeOverTold } from './heart.ts'
import { runsMeant, type Teller } from './runs.ts'
import { setsTold } from './splits.ts'

/** One of many: the longest, the first, the last, the faster of two */

type Rank = [valueOf: (run: Run) => number | null, most: string, least: string]

/**
 * Negated because fewer seconds per km is faster: 300 becomes -300 and ranks above -360, so the
 * same descending sort serves pace and length alike.
 */
const PACE: Rank = [({ entry }) => -(entry.paceSecondsPerKm ?? Infinity), '最快', '最慢']
/** So much longer or shorter it is still the same kind of run. */
const ALIKE = 0.4
/**
 * Besides being a ranking this is the fallback of rankMeant, and mostTold compares it by identity
 * (rank === LENGTH), so the very same tuple has to be passed around and not a copy.
 */
const LENGTH: Rank = [({ entry }) => entry.distanceKm, '最长', '最短']
/** Said after it, from 1 to 10; what was never said is in the middle. */
const MIDDLE_EFFORT = 5

/** 最累: its load, and more of it where it felt hard */
const effortRank = ({ glance: { world } }: Teller): Rank => [
  ({ activity, entry }) =>
    (activity.item.summary?.avgTrainLoad ?? 0) *
    (0.5 + (feedbackOf(world).get(entry.id)?.perceivedEffort ?? MIDDLE_EFFORT) / 10),
  '最累',
  '最轻松',
]
/**
 * Asked only where the measure is heart and neither 心率 nor 心跳 is in the text; then mostTold ranks
 * by effort and not by heart rate.
 */
const TIRING = /最(累|狠|猛|辛苦|费劲|吃力)/

/**
 * A measure without an entry here falls back to LENGTH in rankMeant. The two labels stand in the
 * order most, least, and mostTold picks between them by isLeast.
 */
const RANKED: Partial<Record<Measure, Rank>> = {
  heart: [({ entry }) => entry.heartRate, '心率最高', '心率最低'],
  climb: [({ entry }) => entry.elevationMeters, '爬升最多', '爬升最少'],
  time: [({ entry }) => entry.durationSeconds, '时间最长', '时间最短'],
  energy: [({ entry }) => entry.calories, '消耗最多', '消耗最少'],
  cadence: [({ entry }) => entry.cadence, '步频最高', '步频最低'],
}

/**
 * The words of the question go before its measure: time first, then pace, then length, and only
 * then what RANKED holds for the measure.
 */
function rankMeant({ text, measure }: FigureAsked): Rank {
  // Has to stand before the test for length, because 最长时间 also contains 最长 and would be ranked by
  // distance.
  if (/是时间|按时间|最长时间|时间最长|最长.*(小时|钟头)/.test(text)) return RANKED.time!
  // Takes 第二快 as well as 最快 or 太慢; which end is wanted and which place comes from isLeast and rank
  // in the question, not from here.
  if (/(最|第[二三四五2-5]|特别|异常|偏|太|很|格外)[快慢]/.test(text)) return PACE
  // 最长那次花了多久 wants the time of the longest.
  return /(最|第[二三四五2-5])[长远短]/.test(text) && !/最久/.test(text)
    ? LENGTH
    : (RANKED[measure] ?? LENGTH)
}

/**
 * How many runs get past the rough ranking in highestOf, and so how often highestHeart is called
 * for one question.
 */
const CANDIDATES = 8

/** Reckoned exactly only for the few whose minutes were the hardest */
export function highestOf(runs: readonly Run[]) {
  // The rough score: the mean heart rate of the hardest piece of a run. A piece with a heartSum of
  // 9000 over 60 seconds gives 150. A run without pieces scores 0.
  const hardest = ({ activity }: Run) =>
    piecesOfAll(activity.outings).reduce(
      (most, { heartSum, seconds }) => Math.max(most, heartSum / seconds),
      0,
    )
  // Two passes: sort by the rough score, keep the first eight, then sort those by their exact
  // peak. Where two peaks are equal the later day wins.
  const [top] = runs
    .map((run) => ({ run, heart: hardest(run) }))
    .sort((a, b) => b.heart - a.heart)
    .slice(0, CANDIDATES)
    .map(({ run }) => ({ run, heart: highestHeart(run) }))
    .sort((a, b) => b.heart - a.heart || b.run.day.localeCompare(a.run.day))
  // Undefined when there were no runs. The peak may also be 0, so peakTold tests top?.heart and
  // covers both cases at once.
  return top
}

/** 心率最高冲到过多少 */
function peakTold(teller: Teller, asked: FigureAsked): string[] {
  const top = highestOf(runsMeant(teller, asked))
  return top?.heart
    ? [
        `${teller.name}${whenOf(asked)}最高到过${top.heart}，${nameOf(top.run, teller.glance.today)}。`,
        `那次平均${Math.round(top.run.entry.heartRate ?? 0)}。`,
      ]
    : [`${teller.name}${whenOf(asked)}没有心率的记录。`]
}

/** 昨天心率有没有到 180 */
export function heartReachedTold(teller: Teller, asked: FigureAsked): string[] {
  // The limit is taken out before the run is chosen, so that a run which stayed below it can still
  // be found and answered with 没到.
  const run = runsMeant(teller, { ...asked, heartOver: null }).at(-1)
  // With a measure of time the question is how long the heart was over the limit, not whether it
  // got there.
  if (run && asked.measure === 'time') return timeOverTold(run, asked.heartOver!, teller.glance.today)
  const most = run ? highestHeart(run) : 0
  // No run and a run with a peak of 0 get the same answer, as neither has a heart rate to tell.
  if (!run || !most) return [`${teller.name}${whenOf(asked)}没有心率的记录。`]
  const when = `${teller.name}${nameOf(run, teller.glance.today)}`
  // Reaching the limit exactly counts: for 180 a peak of 180 is 到了, and one of 179 is 没到180.
  return [
    `${most >= asked.heartOver! ? '到了' : `没到${asked.heartOver}`}，${when}最高${most}。`,
    `平均${Math.round(run.entry.heartRate ?? 0)}。`,
  ]
}

/**
 * How far below the limit the mean of a piece may lie for the run to be looked at exactly. With a
 * limit of 180, some piece has to average more than 168.
 */
const NEAR_PEAK = 12

/** 今年有几次心率超过 180: by how high it went; reckoned exactly only where some minutes came near it */
export function heartOftenTold(teller: Teller, asked: FigureAsked): string[] {
  // toldOf comes here only with a limit set, which the ! depends on.
  const limit = asked.heartOver!
  const runs = runsMeant(teller, { ...asked, heartOver: null })
    .filter(({ activity }) =>
      piecesOfAll(activity.outings).some(({ heartSum, seconds }) => heartSum / seconds > limit - NEAR_PEAK),
    )
    .filter((run) => highestHeart(run) >= limit)
  // Undefined when no run reached the limit; that is also what leads to the 一次都没 answer at the
  // end.
  const last = runs.at(-1)
  const when = `${teller.name}${whenOf({ ...asked, heartOver: null })}`
  // 上次心率上 180 是哪次
  if (last && /哪[次天场]|什么时候/.test(asked.text))
    return [
      `最近一次是${nameOf(last, teller.glance.today)}，最高${highestHeart(last)}。`,
      `${when}有${runs.length}次到过${limit}。`,
    ]
  return last
    ? [
        `${when}有${runs.length}次心率到过${limit}。`,
        `最近一次是${nameOf(last, teller.glance.today)}，最高${highestHeart(last)}。`,
      ]
    : [`没有，${when}一次都没到${limit}。`]
}

/**
 * Finds the run at the asked place of a ranking, or hands over to peakTold when the highest beat
 * itself is wanted. The value function, its labels and the direction are settled first, then the
 * runs are narrowed, filtered and sorted.
 */
export function mostTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  // Tells a peak from a mean. 哪次心率最高 has 哪 in it and ranks runs by their mean, while 最高心率是哪次 has
  // 最高 right before 心率 and asks for the peak.
  const isPeak =
    asked.measure === 'heart' &&
    !asked.isLeast &&
    (!/平均|哪|[一那]次/.test(asked.text) || /最[高大]的?心率/.test(asked.text))
  if (isPeak && /最[高大]|[冲飙到]/.test(asked.text)) return peakTold(teller, asked)
  const { sport, measure, isLeast } = asked
  const isOfEffort = measure === 'heart' && TIRING.test(asked.text) && !/心率|心跳/.test(asked.text)
  // By effort, a load of 100 counts as 150 when the run felt like 10, as 60 when it felt like 1,
  // and stays 100 at 5 or when nothing was said.
  const rank = isOfEffort ? effortRank(teller) : rankMeant(asked)
  const [valueOf, most, least] = rank
  // Turns the one comparison round, so the least value comes first without a second sort.
  const sign = isLeast ? -1 : 1
  // The longest long run is the longest run.
  const runs = runsMeant(teller, {
    ...asked,
    kind: asked.kind === 'long' && rank === LENGTH && !isLeast ? null : asked.kind,
  })
  // The last few runs are cut off before those without a value are dropped. Of 这5次, one without a
  // heart rate leaves four, and the answer says 这4次里. A value of 0 is dropped like a missing one.
  const ranked = (asked.last ? runs.slice(-asked.last) : runs)
    .filter((run) => valueOf(run))
    .sort((a, b) => sign * (valueOf(b)! - valueOf(a)!))
  // Places count from 1: rank 2 slices from index 1, so top is the second. next is used only for
  // rank 1, where it is the second longest.
  const [top, next] = ranked.slice(asked.rank - 1)
  // Also reached when there are runs but fewer than the place asked for, such as the third of two.
  if (!top) return [`${teller.name}${whenOf(asked)}没有能排出先后的记录。`]
  const isExtra = measure === 'climb' || measure === 'energy' || measure === 'cadence'
  // The load can be read with ! here because a run without one was valued 0 by effortRank and has
  // been filtered out already.
  return [
    `${teller.name}${asked.last ? `这${ranked.length}次里` : whenOf(asked)}${rankText(isLeast ? least : most, asked.rank)}的一次是${nameOf(top, today)}，${isExtra ? `${measured[measure]([top], sport)}，` : ''}${isOfEffort ? `负荷${Math.round(top.activity.item.summary!.avgTrainLoad!)}，` : ''}${runInWords(top, sport)}。`,
    ...(next && rank === LENGTH && !isLeast && asked.rank === 1
      ? [`第二长是${dayText(next.day, today)}，${kmText(kmOf(next))}。`]
      : []),
  ]
}

/** As they are, the fastest first */
export function fasterTold(teller: Teller, asked: FigureAsked): string[] {
  // The runs come from one time or from several. They are narrowed to those worth setting side by
  // side and sorted fastest first, and then the wording of the question decides which difference
  // is told.
  const { periods } = asked
  // A run without a pace counts as infinitely slow, so it goes to the end of the sort.
  const paceOf = ({ entry }: Run) => entry.paceSecondsPerKm ?? Infinity
  // Of two years' races it is the best of each.
  const ofTime = (one: Period) => {
    const all = runsMeant(teller, asked, one)
    // For trail questions races push out ordinary trail runs, but only where there are any.
    const races = asked.kind === 'trail' ? all.filter(isRace) : []
    const runs = races.length ? races : all
    // Only years are cut to their fastest, and only when a length was given or races were found.
    // Two years with five races each then give two runs to compare, not ten.
    return one.of === 'year' && (asked.km || races.length)
      ? [...runs].sort((a, b) => paceOf(a) - paceOf(b)).slice(0, 1)
      : runs
  }
  const meant = periods.length > 1 ? periods.flatMap(ofTime) : runsMeant(teller, asked)
  const all = asked.last ? meant.slice(-asked.last) : meant
  if (!all.length)
    return [`${teller.name}${periods.map(({ name }) => name).join('和')}没有这样的记录，比不了。`]
  // Names in the question narrow the choice only when at least two runs carry them, since one
  // alone has nothing to be compared with.
  const named = all.filter((run) => isRaceNamed(run, asked.text))
  const runs = [...(named.length > 1 ? named : all)].sort((a, b) => paceOf(a) - paceOf(b))
  const { today } = teller.glance
  const told = (run: Run) =>
    `${dayText(run.day, today)}，${formatClockDuration(secondsOf(run))}，平均${paceText(paceOf(run))}`
  // 全马和 10 公里哪个更好: by what each is worth
  const lengths = runs.map(kmOf)
  // More than a tenth apart in length, pace says little. 42.2 and 10 km are weighed by worthOf,
  // while 10 and 10.5 km go on by pace. All of them must be races for this.
  if (lengths.length > 1 && Math.max(...lengths) > 1.1 * Math.min(...lengths) && runs.every(isRace)) {
    const [better, worse] = [...runs].sort((a, b) => worthOf(b) - worthOf(a)) as [Run, Run]
    return [
      `${nameOf(better, today)}更好，${formatClockDuration(secondsOf(better))}。`,
      `距离不一样，按跑力折是${worthOf(better).toFixed(1)}，${nameOf(worse, today)}${worthOf(worse).toFixed(1)}。`,
    ]
  }
  // Asked for both ends, it takes the first and the last of the sorted runs, otherwise the two
  // fastest. With a single run both ends are the same object, which the last return looks out for.
  const [first, second] = /最快.*最慢/.test(asked.text) ? [runs[0], runs.at(-1)] : runs
  // 哪回更省劲 拿心率说话
  if (second && !/^.{0,3}差/.test(asked.text) && /省[劲力]|轻松|累|吃力|心率/.test(asked.text)) {
    const [easier, harder] = [first!, second].sort(
      (a, b) => (a.entry.heartRate ?? 0) - (b.entry.heartRate ?? 0),
    )
    // Rounded before they are compared, so 149.8 and 150.2 are both told as 150 and called equal.
    const [low, high] = [easier!, harder!].map(({ entry }) => Math.round(entry.heartRate ?? 0))
    return [
      low === high
        ? `一样，心率都是${low}。`
        : `${dayText(easier!.day, today)}那次省力，心率${low}，另一次${high}。`,
      `${told(first!)}；${told(second)}。`,
    ]
  }
  // 差多少 after how far up they went
  if (second && asked.measure === 'climb') {
    const [high, low] = [first!, second].sort(
      (a, b) => (b.entry.elevationMeters ?? 0) - (a.entry.elevationMeters ?? 0),
    ) as [Run, Run]
    // Rounded first for the same reason as the heart rates: the difference told has to agree with
    // the two climbs beside it.
    const [up, less] = [high, low].map(({ entry }) => Math.round(entry.elevationMeters ?? 0)) as [
      number,
      number,
    ]
    return [
      `${up === less ? '一样' : `差${up - less}米`}：${dayText(high.day, today)}爬升${up}米，${dayText(low.day, today)}${less}米。`,
    ]
  }
  // 慢了多少: the later one beside the other
  const later = second && (first!.day > second.day ? first! : second)
  // The runs are sorted by pace, so first is the faster one. If it is also the later, the runner
  // got 快, otherwise 慢; the amount is the difference of the two times.
  if (later && /^(那|今年|这次)*[快慢]了?多少/.test(asked.text))
    return [
      `${later === first ? '快' : '慢'}了${gainText(Math.abs(secondsOf(second) - secondsOf(first!)))}。`,
      `${told(first!)}；${told(second)}。`,
    ]
  // Plain 差 is tested after effort, climb and 快了多少, because those questions may have 差 in them too
  // and want a fuller answer.
  if (second && /差/.test(asked.text))
    return [
      `差${gainText(Math.abs(secondsOf(second) - secondsOf(first!)))}。`,
      `${told(first!)}；${told(second)}。`,
    ]
  return second && first !== second
    ? [
        `${told(first!)}，这次快。`,
        `另一次是${told(second)}，差${gainText(Math.abs(secondsOf(second) - secondsOf(first!)))}。`,
      ]
    : [`只有一次，比不了：${told(first!)}。`]
}

/** 比再上一次长距离快吗: by their paces */
export function formerTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  // Only the latest run in question is compared; those before it are looked up separately below.
  const named = runsMeant(teller, asked).at(-1)!
  // 比去年那次快吗, after this year's race of that name
  const run = isRace(named)
    ? (runsMeant(teller, { ...asked, periods: [], isThis: false })
        .filter(({ entry }) => entry.name === named.entry.name)
        .at(-1) ?? named)
    : named
  // What was jogged between the repetitions says nothing of them.
  if (repsOf(run).length)
    return setsTold(teller, {
      ...asked,
      periods: [{ from: run.day, to: run.day, name: dayText(run.day, today), of: 'day' }],
      isThis: false,
      text: `比上次 ${asked.text}`,
    })
  // The time is dropped from the question so that the search reaches back past it. Only strictly
  // earlier days count, of the kind asked for or else of the same intensity. With ALIKE a 10 km
  // race is set beside runs between 6 and 14 km.
  const before = runsMeant(teller, { ...asked, periods: [], isThis: false })
    .filter(({ day, entry }) => day < run.day && (asked.kind || entry.intensity === run.entry.intensity))
    // A race over 75 km is no slower hill run.
    .filter(
      ({ entry }) =>
        !isRace(run) || Math.abs((entry.distanceKm ?? 0) / (run.entry.distanceKm || 1) - 1) < ALIKE,
    )
    .at(-1)
  const [now, then] = [run.entry.paceSecondsPerKm, before?.entry.paceSecondsPerKm]
  // Without a pace on both sides there is no difference to tell, so that ends the same way as
  // finding no earlier run.
  if (!before || !now || !then) return [`${dayText(run.day, today)}以前没有同样的可以比。`]
  const [heart, heartThen] = [run, before].map(({ entry }) => Math.round(entry.heartRate ?? 0)) as [
    number,
    number,
  ]
  // Needs a heart rate on both runs; if one lacks it, the answer falls through to the paces below.
  if (asked.measure === 'heart' && heart && heartThen)
    return [
      heart === heartThen
        ? '一样高。'
        : `${heart > heartThen ? '高' : '低'}了${Math.abs(heart - heartThen)}下。`,
      `${nameOf(run, today)}心率${heart}，再上一次是${nameOf(before, today)}，${heartThen}。`,
    ]
  // Then minus now, so positive is faster: from 330 to 318 seconds gives 12, 快了，每公里12秒. Less than
  // half a second rounds to 0 and is 一样快.
  const gain = Math.round(then - now)
  const hearts = [run, before].map(({ entry }) =>
    entry.heartRate ? `，心率${Math.round(entry.heartRate)}` : '',
  )
  return [
    gain ? `${gain > 0 ? '快' : '慢'}了，每公里${Math.abs(gain)}秒。` : '一样快。',
    `${nameOf(run, today)}${paceText(now)}${hearts[0]}，再上一次是${nameOf(before, today)}，${paceText(then)}${hearts[1]}。`,
  ]
}

/**
 * Names what was asked for by the first condition that fits, so several conditions are not joined.
 * lastTold looks at whether the phrase begins with 跑 to choose its verb, which a change of wording
 * here would upset.
 */
function whatMeant(asked: FigureAsked): string {
  const { kind, km, isAtLeast, sport, isIndoor, fasterThan, heartOver } = asked
  if (asked.longerThan) return `跑${timeText(asked.longerThan)}以上`
  if (fasterThan) return `平均快过${paceText(fasterThan)}`
  if (heartOver) return `平均心率过${heartOver}`
  if (isIndoor) return '在跑步机上跑'
  if (kind === 'race' && km) return distanceText(km)
  if (kind) return KIND_NAMES[kind]
  return km ? `跑${kmText(km)}${isAtLeast ? '以上' : ''}` : ONE[sport]
}

/** 3 年 1 个月, 14 天 */
export function spanText(from: DateKey, to: DateKey): string {
  const days = daysBetween(from, to)
  if (days < 60) return `${days}天`
  // Months counted from year 0, so that subtracting works across years: 2021-03 is 24255 and
  // 2024-04 is 24292, 37 apart.
  const [begun, ended] = [from, to].map((day) => 12 * Number(day.slice(0, 4)) + Number(day.slice(5, 7)))
  // A month not yet full is taken off. From 2021-03-15 to 2024-04-10 the 37 become 36, told as 3年;
  // up to 2024-04-20 they stay 37, 3年1个月.
  const months = ended! - begun! - (to.slice(8) < from.slice(8) ? 1 : 0)
  const years = Math.floor(months / 12)
  if (!years) return `${months}个月`
  return months % 12 ? `${years}年${months % 12}个月` : `${years}年`
}

/**
 * The order of the cases matters: a numbered run, then the span from the start to a goal, then the
 * start of the records, and last the plain first time.
 */
export function firstTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const all = runsMeant(teller, asked)
  const { name } = teller
  // 我第 100 次跑步是哪天
  const [, place] = /第(\d{2,})次/.exec(asked.text) ?? []
  // 第100次 is all[99]. Only numbers of two digits or more get here; if there are not that many runs
  // yet, the count so far is told.
  const nth = place && all[Number(place) - 1]
  if (nth) return [`第${place}次是${nameOf(nth, today)}。`, `那次${runInWords(nth, asked.sport)}。`]
  if (place) return [`还没到，${whenOf(asked)}一共${all.length}次。`]
  const run = all[0]!
  // 从开始跑步到跑完第一个全马花了几个月
  const [begun] = teller.activities
  // The span begins at the earliest activity of all, not at the first of the kind asked for.
  if (begun && (asked.km || asked.kind) && /从.*开始.*到/.test(asked.text) && /多久|几|多少/.test(asked.text))
    return [
      `${name}用了${spanText(dayOf(begun), run.day)}，从${dayText(dayOf(begun), today)}到${dayText(run.day, today)}。`,
      `那次是${run.entry.name}，${runInWords(run, asked.sport)}。`,
    ]
  if (!asked.kind && !asked.km && !asked.periods.length && !/第一次|首次/.test(asked.text))
    return [
      `${name}从${dayText(run.day, today)}开始有记录，到现在${spanText(run.day, today)}。`,
      `头一次是${run.entry.name}，${runInWords(run, asked.sport)}。`,
    ]
  return [
    `${name}${asked.periods[0]?.name ?? ''}第一次${whatMeant(asked)}是${dayText(run.day, today)}${asked.measure === 'km' ? '' : `，${measured[asked.measure]([run], asked.sport)}`}。`,
    `那次${runInWords(run, asked.sport)}。`,
  ]
}

/**
 * More than this many days is a yes to 好久没: eight days are long, seven are not.
 */
const LONG_AGO = 7
/** So long somebody still speaks of a race. */
const TALKED_OF_DAYS = 42
const isLately = ({ day }: Run, today: DateKey) => daysBetween(day, today) <= TALKED_OF_DAYS

export function lastTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const all = runsMeant(teller, asked)
  // 西岭越野 is that one, and no other run through the hills.
  const isNamed = asked.kind === 'reps' ? isSetNamed : isRaceNamed
  // Empty when no run carries a name from the question, which lets the next choice in line have
  // its turn.
  const named =
    asked.kind === 'race' || asked.kind === 'trail' || asked.kind === 'reps'
      ? all.filter((one) => isNamed(one, asked.text))
      : []
  // 上次越野, for whoever has just raced, is that race, and no run up the hill at home.
  // 9 月那个 10 公里 is that month's race, and no jog of that length.
  const isOfOne =
    asked.km !== null &&
    ((asked.periods.length > 0 && /那一?[个场]/.test(asked.text)) || /几秒|成绩|测试/.test(asked.text))
  const raced =
    asked.kind === 'trail'
      ? all.filter((one) => isRace(one) && isLately(one, today))
      : isOfOne
        ? all.filter(isRace)
        : []
  // Named runs go first, then races, then whatever matched, and the latest of the chosen list is
  // taken. Empty lists are passed over by their length of 0.
  const run = [named, raced].find(({ length }) => length)?.at(-1) ?? all.at(-1)!
  const ago = daysBetween(run.day, today)
  const { sport } = asked
  // How far 10 km were nobody asks.
  const measure = asked.km && !asked.isAtLeast && asked.measure === 'km' ? 'time' : asked.measure
  const what = whatMeant(asked)
  // 0 means that no peak is asked for or known, and the ordinary measure is told in its place.
  const peak = measure === 'heart' && asked.text.includes('最高') ? highestHeart(run) : 0
  const said =
    measure === 'km' && !/多远|多少|几公里|距离|里程/.test(asked.text)
      ? ''
      : `，${peak ? `心率最高${peak}` : measured[measure]([run], sport)}`
  // Has to come before the general 好久没 and 几天没 answers, because 没 alone is enough for a race.
  if (asked.kind === 'race' && /没|多久了|几天了/.test(asked.text))
    return [
      `${teller.name}${ago}天${asked.km ? `没跑${distanceText(asked.km)}` : '没比赛'}了，上一场是${dayText(run.day, today)}的${run.entry.name}。`,
    ]
  // 我是不是好久没练力量了
  if (/(好久|很久|太久)没/.test(asked.text))
    return [
      `${ago > LONG_AGO ? `是，${ago}天了` : '没有'}，最近一次${what}是${dayText(run.day, today)}。`,
      `那次是${run.entry.name}，${runInWords(run, sport)}。`,
    ]
  // Today and yesterday get their own wording, so nobody is told 0天没跑. Phrases that do not begin
  // with 跑 get 练 put before them, and 跑步 is shortened to 跑 before 过.
  const first = /多久没|几天没|多少天|几天了|距今|[几多少]+天前|隔了?[几多]|[距离]+上.*多久/.test(asked.text)
    ? ago === 1
      ? `${teller.name}昨天刚${what.startsWith('跑') ? `${what.replace('跑步', '跑')}过` : `练过${what}`}。`
      : ago
        ? `${teller.name}${ago}天没${what.startsWith('跑') ? what : `练${what}`}了，上一次是${dayText(run.day, today)}。`
        : `今天刚${what.startsWith('跑') ? '跑' : '练'}过。`
    : `${teller.name}${asked.periods[0]?.name === BEFORE ? '再上一次' : '最近一次'}${what}是${dayText(run.day, today)}${said}${ago > 6 ? `，${ago}天前` : ''}。`
  return [first, `那次是${run.entry.name}，${runInWords(run, sport)}。`]
}

/** 哪天: of what was just told */
export function whenTold(teller: Teller, asked: FigureAsked): string[] {
  const [period] = asked.periods
  // For a week, a month or a year the time itself is the answer, followed by its count and total;
  // a single day goes on to its last run.
  if (period && period.of !== 'day') {
    const runs = runsMeant(teller, asked)
    return [`是${period.name}。`, `那段时间跑了${runs.length}次，${kmText(total(runs, kmOf))}。`]
  }
  const run = runsMeant(teller, asked).at(-1)!
  const { today } = teller.glance
  const ago = daysBetween(run.day, today)
  // The weekday is added from seven days back, and the year only when 哪年 was asked.
  return [
    `${/哪年/.test(asked.text) ? `${run.day.slice(0, 4)}年，` : ''}${dayText(run.day, today)}${ago > 6 ? ` ${weekdayName(run.day)}` : ''}，${ago ? `${spanText(run.day, today)}前` : '就是今天'}。`,
    `那次是${run.entry.name}，${run.entry.clock}开始的。`,
  ]
}
