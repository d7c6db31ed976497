/*
 * Answers questions on routes, company, the share of hard running, progress and distance goals.
 * Each exported teller takes the teller and the parsed question, fills in a default period where
 * none is given, gathers runs or activities for it, and picks its wording by testing the
 * question's text. Those tests run from the special to the general and return early, so their
 * order decides which answer is given. progressTold is the longest chain: intervals, then bests by
 * period, then gains over set distances, with easy heart rate beside them.
 */
import { formatClockDuration } from '../../../src/training/format.ts'
import { gainText, bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { addMonths, daysBetween, mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { easyHeart } from '../../figures/easy-heart.ts'
import { DISTANCES, gainedSince } from '../../figures/gains.ts'
import { courseOf, isHard, repsOf } from '../../figures/which-run.ts'
import { meanOf } from '../../../src/lib/checks.ts'
import { dayText, numberIn, paceText, shortNumber } from '../../figures/words.ts'
import { lengthOf, withoutPeriods, type Period } from '../../figures/periods.ts'
import { people, sampleId, type SampleName } from '../../people.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { TEAM_SESSIONS } from '../../runs/with-team.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { teamsOf } from '../../teams/teams.ts'
import { courseName } from '../../runs/courses.ts'
import { effortsOver } from '../../runs/efforts.ts'
import { MEANS_LAST, type FigureAsked } from '../reading/figure-asked.ts'
import { kmOf, kmText, total, whenOf } from './amounts.ts'
import { judgedTold } from './usual.ts'
import { lastIfMeant, runsMeant, within, type Teller } from './runs.ts'

/** Where, with whom, how hard, how much better, and how far it still is to a round number */

const lateOf = ({ glance: { today } }: Teller, days: number, name: string): Period => ({
  from: shiftDateKey(today, 1 - days),
  to: today,
  name,
  of: 'days',
})

// ---- Where ----

export function routeTold(teller: Teller, asked: FigureAsked): string[] {
  // Keyed by the spoken name, so courses that share a name are counted together.
  const ways = new Map<string, { runs: number; km: number }>()
  // Without a period, and unless the question points at this run or the last one, the past 365
  // days are looked through. The changed copy also goes to whenOf, so the answer names that year.
  const meant =
    asked.periods.length || asked.isThis || MEANS_LAST.test(asked.text)
      ? asked
      : { ...asked, periods: [lateOf(teller, 365, '最近一年')] }
  const runs = lastIfMeant(runsMeant(teller, meant), asked)
  for (const run of runs) {
    const course = courseOf(run)
    // The track gets its name here and not from courseName. Runs without a course are skipped
    // below, so the counts by route may add up to less than the number of runs.
    const name = course && (course === 'track' ? '田径场' : courseName(course))
    if (!name) continue
    const known = ways.get(name) ?? { runs: 0, km: 0 }
    ways.set(name, { runs: known.runs + 1, km: known.km + kilometresOf(run.activity) })
  }
  // Most runs first. The sort is stable, so routes with equal counts stay in the order they were
  // first met.
  const [first, ...others] = [...ways].sort(([, a], [, b]) => b.runs - a.runs)
  const when = `${teller.name}${whenOf(meant)}`
  if (!first) return [`${when}的跑步没有记下路线。`]
  // 操场跑了几次: only those there were looked through.
  if (asked.place && /几|多少/.test(asked.text))
    return [`${when}跑了${runs.length}次，${kmText(total(runs, kmOf))}。`]
  // The first or last two characters of a route's name are enough to match, so the question
  // needn't give it in full.
  const named = [...ways].find(
    ([name]) => asked.text.includes(name.slice(-2)) || asked.text.includes(name.slice(0, 2)),
  )
  if (named && /几|多少/.test(asked.text))
    return [`${when}在${named[0]}跑了${named[1].runs}次，${kmText(named[1].km)}。`]
  if (runs.length === 1)
    return [
      `${teller.name}${dayText(runs[0]!.day, teller.glance.today)}是在${first[0]}跑的，${kmText(first[1].km)}。`,
    ]
  return [
    `${when}${first[0]}跑得最多，${first[1].runs}次，${kmText(first[1].km)}。`,
    ...(others.length
      ? [
          `其次是${others
            .slice(0, 3)
            .map(([name, { runs: times }]) => `${name}${times}次`)
            .join('，')}。`,
        ]
      : []),
  ]
}

// ---- With whom ----

/** Of each of the team's sessions at which one was the others who came */
function companions({ glance, userId, activities }: Teller, { from, to }: Period) {
  const { world } = glance
  const nameOf = (person: SampleName) => people(world).get(sampleId[person])!.nickname
  // Sessions are cut off at today, so that planned ones in a period still running are not told as
  // done.
  return teamsOf(world, userId)
    .flatMap((team) => sessionsOfTeam(world, team, from, to < glance.today ? to : glance.today))
    .flatMap(({ id, date }) => {
      // A session without an entry in TEAM_SESSIONS gets two empty lists, and the length test
      // below then drops it.
      const { participants = [], guests = [] } = TEAM_SESSIONS.find((session) => session.id === id) ?? {}
      const all = [...participants, ...guests]
      const ran = activities.some((activity) => dayOf(activity) === date && isRun(activity))
      const others = all.filter((person) => sampleId[person] !== userId)
      // Two things must hold: a run that day, and the person's own name on the list. The second
      // shows in the lengths: five listed and four others means they were there, five and five
      // means not. The sort that follows puts the latest session last, which companyTold relies on
      // with at(-1).
      return ran && others.length < all.length ? { day: date, others: others.map(nameOf) } : []
    })
    .sort((a, b) => a.day.localeCompare(b.day))
}

export function companyTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const period = asked.periods[0] ?? lateOf(teller, 28, '最近四周')
  const together = companions(teller, period)
  const last = together.at(-1)
  // Counts distinct days, so two activities on one day are one day of training. Activities of all
  // sorts count here, not runs alone.
  const all = new Set(teller.activities.map(dayOf).filter((day) => within(period)({ day }))).size
  if (/一个人|独自|单独|自己/.test(asked.text))
    return [
      `${period.name}练了${all}天，${together.length}天跟着队里，其余${all - together.length}天是一个人。`,
    ]
  if (!last) return [`${period.name}没有跟队里一起跑的记录。`, '私下约的跑步，记录里看不出跟谁。']
  const times = new Map<string, number>()
  for (const name of together.flatMap(({ others }) => others)) times.set(name, (times.get(name) ?? 0) + 1)
  const [first, ...others] = [...times].sort(([, a], [, b]) => b - a)
  const names = others.slice(0, 4).map(([name]) => name)
  if (/上一?[次回]|最近一次|什么时候|哪天|几号/.test(asked.text)) {
    // When the last time is asked for, the search covers the past year and not just the period.
    // The period's own last session stands in if that year holds none.
    const latest = companions(teller, lateOf(teller, 365, '这一年')).at(-1) ?? last
    return [
      `最近一次跟着队里跑是${dayText(latest.day, today)}。`,
      `一起的有${latest.others.slice(0, 3).join('、')}${latest.others.length > 3 ? `，一共${latest.others.length}个人` : ''}。`,
    ]
  }
  return /[几多少]+[次回趟]/.test(asked.text)
    ? [
        `${period.name}跟着队里跑了${together.length}次，最近一次是${dayText(last.day, today)}。`,
        `一起最多的是${first![0]}，${first![1]}次。`,
      ]
    : [
        `${period.name}跟${first![0]}一起跑得最多，${first![1]}次，都是团课。`,
        `${names.length ? `还有${names.join('、')}。` : ''}私下约的，记录里看不出跟谁。`,
      ]
}

// ---- How hard ----

/** In per cent: so much of it may be hard. */
const MOST_HARD = 25

export function shareTold(teller: Teller, asked: FigureAsked): string[] {
  const meant = asked.periods.length ? asked : { ...asked, periods: [lateOf(teller, 28, '最近四周')] }
  // This is the whole against which a share is taken: the kind and heart rate limits are lifted,
  // while the period and other conditions stay.
  const runs = runsMeant(teller, { ...meant, kind: null, heartUnder: null, heartOver: null })
  // 心率 140 以下的占多少, 比赛占多少
  const named = meant.heartUnder ?? meant.heartOver ?? (meant.kind === 'race' || meant.kind === 'long')
  // Here `named` is a heart rate, or true for races and long runs. The difference matters further
  // down, where the note on average heart rate is added for a number only.
  if (named) {
    const own = runsMeant(teller, meant)
    const part = Math.round((100 * total(own, kmOf)) / total(runs, kmOf))
    return [
      `${teller.name}${whenOf(meant)}占${part}%，${kmText(total(own, kmOf))}里的${own.length}次。`.replace(
        '里的',
        '，',
      ),
      `一共${kmText(total(runs, kmOf))}，${runs.length}次${named === true ? '' : '，看的是每次的平均心率'}。`,
    ]
  }
  const hard = runs.filter(isHard)
  // Share by distance, not by number of runs: 10 hard kilometres of 40 make 25%. That still counts
  // as 不高, since only more than MOST_HARD is called high. The verdict is given only when the
  // question asks for one.
  const share = Math.round((100 * total(hard, kmOf)) / total(runs, kmOf))
  // 强度课占比高不高
  const verdict = !/[高低多少大]吗|([高低多少大])不\1|是不是|算[高低多少]|合[适理]/.test(asked.text)
    ? ''
    : share > MOST_HARD
      ? '高了点，'
      : '不高，'
  return [
    `${verdict}${teller.name}${whenOf(meant)}轻松跑占${100 - share}%，带强度的课占${share}%。`,
    `按公里算，${runs.length}次里有${hard.length}次带强度，热身和放松的路也算在里面。`,
  ]
}

// ---- How much better ----

/** 我间歇快了吗: the sets of these weeks beside those of before */
function repsProgressTold(teller: Teller, asked: FigureAsked): string[] | null {
  const { today } = teller.glance
  const late = lateOf(teller, 42, '最近六周')
  const named = asked.periods.find(({ to }) => to < today)
  // Without a finished period in the question, the 42 days right before the recent six weeks are
  // used, so the two stretches touch but don't overlap.
  const early = named ?? {
    ...late,
    from: shiftDateKey(late.from, -42),
    to: shiftDateKey(late.from, -1),
    name: '再往前六周',
  }
  // Averages over single repetitions, not over sessions, so a session with more of them weighs
  // more. The asked distance is lifted so that it doesn't filter whole runs, and repetitions
  // without a pace are skipped.
  const paceIn = (period: Period) =>
    meanOf(
      runsMeant(teller, { ...asked, km: null }, period).flatMap((run) =>
        repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? []),
      ),
    )
  // If the earlier period reaches into the last six weeks, the recent one starts the day after it
  // ends. With an earlier period that ended 10 days ago, only the last 10 days stand for now.
  const [now, before] = [
    paceIn({ ...late, from: early.to >= late.from ? shiftDateKey(early.to, 1) : late.from }),
    paceIn(early),
  ]
  // Null sends progressTold on to its other ways of answering.
  if (!now || !before) return null
  // Seconds saved per kilometre: from 4:00 to 3:55 is 5. A difference under 2 is told as about the
  // same.
  const gain = Math.round(before - now)
  return [
    `${Math.abs(gain) < 2 ? '差不多' : gain > 0 ? `快了，每公里${gain}秒` : `没快，每公里慢${-gain}秒`}：现在每组平均${paceText(now)}，${early.name}${paceText(before)}。`,
    '每组长短不一样，只能粗看。',
  ]
}

interface BestOfTime {
  when: string
  seconds: number
}

/** Yes or no only where the question has it the other way round */
function gainedTold({ text }: FigureAsked, now: BestOfTime, before: BestOfTime): string {
  const gain = before.seconds - now.seconds
  const hopes = /快|进步|提高|涨/.test(text)
  // True when the question leans one way and the result went the other. 快了没 with a slower time
  // gets 没有, while 快了还是慢了 names both sides, which makes the first comparison false and leaves the
  // 没有 out.
  const isOther = hopes !== /慢|退步|掉/.test(text) && hopes !== gain > 0
  const change = gain ? `${gain > 0 ? '快' : '慢'}了${gainText(Math.abs(gain))}` : '一样快'
  const told = [now, before].map(({ when, seconds }) => `${when}最快${formatClockDuration(seconds)}`)
  return `${isOther ? '没有，' : ''}${change}：${told.join('，')}。`
}

const MOST_YEARS = 5
const TWO_YEARS = /[这最近]+[两二]年/

/** 5 公里这几年是快了还是慢了, 5 公里比去年快了没: the best of each of these times */
function bestsProgressTold(teller: Teller, asked: FigureAsked): string[] | null {
  const { today } = teller.glance
  // A finished period is preferred as the one to compare with. A period that is still running
  // matters only for the year by year answer below.
  const then = asked.periods.find(({ to }) => to < today)
  const period = then ?? asked.periods[0]
  // Allows 2% either way, so 5.05 km would match a listed 5000 metres.
  const metres = asked.km && DISTANCES.find((one) => Math.abs(one / (1000 * asked.km!) - 1) < 0.02)
  if (!period || !metres) return null
  const bestIn = (when: string, from: string, to: string): BestOfTime | null => {
    const efforts = effortsOver(teller.activities, metres).filter((one) =>
      within({ from, to })({ day: one.date.slice(0, 10) }),
    )
    // The check for an empty list comes first because Math.min of nothing is Infinity, which would
    // be told as a time.
    return efforts.length
      ? { when, seconds: Math.min(...efforts.map(({ elapsedSeconds }) => elapsedSeconds)) }
      : null
  }
  const thisYear = Number(today.slice(0, 4))
  const bestOfYear = (year: number) =>
    bestIn(year === thisYear ? '今年' : `${year}年`, `${year}-01-01`, `${year}-12-31`)
  // A period that is still running and longer than a year is told by calendar years, since one
  // best time for all of it would show no change.
  if (period.to >= today && lengthOf(period) > 366) {
    // Two years back from today reach into a third calendar year, hence 3.
    const count = TWO_YEARS.test(asked.text) ? 3 : MOST_YEARS
    const years = Array.from({ length: count }, (_, back) => bestOfYear(thisYear - back) ?? []).flat()
    // Years run from newest to oldest and those without a result are gone, so these are the latest
    // and the earliest with a time. If only one year is left, both are the same object and there
    // is nothing to compare.
    const [now, before] = [years[0], years.at(-1)]
    if (!now || !before || now === before) return null
    return [
      gainedTold(asked, now, before),
      ...(years.length > 2
        ? [
            `${[...years]
              .reverse()
              .map(({ when, seconds }) => `${when}${formatClockDuration(seconds)}`)
              .join('，')}。`,
          ]
        : []),
    ]
  }
  // A comparison needs a finished period and the word 比, but not the 比 of 比赛, which would make any
  // question about races a comparison.
  if (!then || !/比(?!赛)/.test(asked.text)) return null
  const before = bestIn(period.name, period.from, period.to)
  const late = asked.periods.find((one) => one !== then)
  // The recent side is the other period if one was named, or else this year. If that has no time
  // over the distance, as may happen early in January, the last 365 days are tried.
  const now =
    (late ? bestIn(late.name, late.from, late.to) : bestOfYear(thisYear)) ??
    bestIn('最近一年', shiftDateKey(today, -364), today)
  return now && before ? [gainedTold(asked, now, before)] : null
}

export function progressTold(teller: Teller, asked: FigureAsked): string[] {
  const { glance, name } = teller
  const ofReps = asked.kind === 'reps' ? repsProgressTold(teller, asked) : null
  if (ofReps) return ofReps
  // 我这两年真的变慢了吗 is told by what most races were run over.
  const ofBests = (asked.km || !TWO_YEARS.test(asked.text) ? [asked.km] : [21.0975, 42.195, 10]).reduce<
    string[] | null
  >((found, km) => found ?? bestsProgressTold(teller, { ...asked, km }), null)
  if (ofBests) return ofBests
  const { today } = glance
  const late = lateOf(teller, 365, '这一年')
  const [named = late] = asked.periods
  // 这几年慢了多少 asks what has become of them by now.
  const period = named.to >= today && lengthOf(named) > lengthOf(late) + 31 ? late : named
  // From here on the distance is in metres, as in DISTANCES. Without one, all listed distances are
  // looked at.
  const km = asked.km && Math.round(asked.km * 1000)
  const wanted = km ? DISTANCES.filter((metres) => Math.abs(metres / km - 1) < 0.02) : DISTANCES
  // Gains are counted from the day after a finished period, but from the first day of one still
  // running.
  const since = period.to < today ? shiftDateKey(period.to, 1) : period.from
  const found = wanted.flatMap((metres) => gainedSince(teller.activities, metres, since) ?? [])
  // The first distance with a gain is told, even if others got slower. With no gain at all, the
  // first comparable distance is used.
  const best = found.find(({ gain }) => gain > 0) ?? found[0]
  // Heart rate is brought in only for the person's own question and only when no distance is
  // named. A change of one beat or less is told as the same.
  const heart = teller.isOwn && !km ? easyHeart(glance) : null
  const beats = heart
    ? heart.change < -1
      ? [`慢跑同样的配速，心率比两个月前低了${-heart.change}下，底子在涨。`]
      : heart.change > 1
        ? [`慢跑同样的配速，心率比两个月前高了${heart.change}下，天热、累着了都会这样。`]
        : ['慢跑同样的配速，心率跟两个月前一样。']
    : []
  // 我是不是退步了
  if (heart && asked.text.includes('退步')) {
    const { change } = heart
    return [
      change > 1
        ? `退了一点，慢跑同样的配速，心率比两个月前高了${change}下。`
        : `没退步，慢跑同样的配速，心率${change < -1 ? `比两个月前还低了${-change}下` : '跟两个月前一样'}。`,
    ]
  }
  // 比第一次快了多少
  const all = km && wanted[0] ? effortsOver(teller.activities, wanted[0]) : []
  // The comparison with the first attempt is used when the question asks for it, and also when no
  // gain could be worked out.
  const isSinceFirst = /第一次|首次|刚开始|最早/.test(asked.text) || !best
  if (all.length > 1 && isSinceFirst) {
    const fastest = Math.min(...all.map(({ elapsedSeconds }) => elapsedSeconds))
    // Takes the head of the list for the first attempt, so this depends on effortsOver giving the
    // oldest first.
    const first = all[0]!.elapsedSeconds
    return [
      first > fastest
        ? `${name}比第一次快了${gainText(first - fastest)}，从${formatClockDuration(first)}到${formatClockDuration(fastest)}。`
        : `${name}第一次就是最快的，${formatClockDuration(first)}。`,
    ]
  }
  if (all.length === 1)
    return [
      `${name}${bestEffortDistanceLabel(wanted[0]!)}没有以前的可以比，只有${formatClockDuration(all[0]!.elapsedSeconds)}这一次。`,
    ]
  // With no comparable times, the heart rate line stands alone as the answer if there is one.
  // Otherwise a test run is suggested.
  if (!best)
    return beats.length ? beats : [`${name}能比的成绩还不够，[做：每隔六周全力跑一次 5 公里]，就看得出来。`]
  const { metres, now, before, gain } = best
  const times = [before, now].map(({ elapsedSeconds }) => formatClockDuration(elapsedSeconds))
  const label = bestEffortDistanceLabel(metres)
  // A gain is told as progress. Without one, the answer says slower only if the question spoke of
  // getting slower, and otherwise says that the old best still stands.
  return [
    gain > 0
      ? `${name}进步了，${label}快了${gainText(gain)}，从${times[0]}到${times[1]}。`
      : /[慢差]了|退步|掉了/.test(asked.text)
        ? `${name}${label}慢了${gainText(-gain)}：以前最快${times[0]}，${period.name}最快${times[1]}。`
        : `${name}${label}还没超过以前：最近最快${times[1]}，以前${times[0]}。`,
    ...beats,
  ]
}

// ---- A round number ----

const WAYS: [RegExp, km: number, name: string][] = [
  [/地球|赤道/, 40_075, '绕地球一圈'],
  [/月球|月亮/, 384_400, '到月亮'],
  [/北京.*上海|上海.*北京/, 1200, '北京到上海'],
]

/**
 * The day before the first of the next month, which needs no table of month lengths: 2024-02-10
 * leads to 2024-03-01 and back to 2024-02-29.
 */
const monthEnd = (day: string) => shiftDateKey(`${addMonths(day.slice(0, 7), 1)}-01`, -1)

/**
 * Digits are tried first: 1.5万 gives 15000. In Chinese numerals a trailing digit counts tenths of
 * the unit, as in speech: 两千五 is 2 × 1000 + 5 × 1000 / 10 = 2500. A unit with no digit before it
 * counts once, and text without a number gives null.
 */
function goalIn(text: string): number | null {
  const [, digits, more] = /(\d+(?:\.\d+)?)\s*(万|千)?/.exec(text) ?? []
  if (digits) return Number(digits) * (more === '万' ? 10_000 : more === '千' ? 1000 : 1)
  const [, count = '', unit, rest] =
    /([一两二三四五六七八九]?)(万|千|百)([一二三四五六七八九])?/.exec(text) ?? []
  const size = { 万: 10_000, 千: 1000, 百: 100 }[unit ?? '']
  return size ? size * (numberIn(count) || 1) + (rest ? (numberIn(rest) * size) / 10 : 0) : null
}

export function reachTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { text } = asked
  // The number in such a question is a goal, so the distance filter is lifted to keep it from
  // picking runs of that length. The race kind is lifted too, so that other runs count towards the
  // goal.
  const all = { ...asked, km: null, isAtLeast: false, kind: asked.kind === 'race' ? null : asked.kind }
  const way = WAYS.find(([named]) => named.test(text))
  const sum = (meant: FigureAsked) => total(runsMeant(teller, meant), kmOf)
  if (way) {
    const [, km, name] = way
    const ran = sum(all)
    const times = ran / km
    // From one full length on, the answer gives the number of trips. Below that it is a
    // percentage, held at 1 or more so that a small start isn't told as 0%.
    return times >= 1
      ? [`够了，${whenOf(asked)}${kmText(ran)}，${name}有${shortNumber(times)}趟。`]
      : [
          `还没有，${whenOf(asked)}${kmText(ran)}，${name}要${km}公里，走了${Math.max(1, Math.round(times * 100))}%。`,
        ]
  }
  if (/珠峰/.test(text)) {
    const metres = total(runsMeant(teller, all), ({ entry }) => entry.elevationMeters ?? 0)
    return [`${whenOf(asked)}爬升${Math.round(metres)}米，相当于${shortNumber(metres / 8849)}座珠峰。`]
  }
  if (/圈|操场|个(马拉松|全马|半马)/.test(text)) {
    // Every kind of run counts here. At 0.4 km a lap, 42 km make 105 laps.
    const ran = sum({ ...all, kind: null })
    const isRound = /圈|操场/.test(text)
    const times = Math.round(ran / (isRound ? 0.4 : text.includes('半马') ? 21.0975 : 42.195))
    return [
      `${whenOf(asked)}${kmText(ran)}，相当于${times}${isRound ? '圈操场' : text.includes('半马') ? '个半马' : '个全马'}。`,
    ]
  }
  // Words for periods and counts of days are taken out first, so that in 剩10天能到200吗 the goal is
  // 200 and not 10.
  const goal = goalIn(withoutPeriods(text, today).replaceAll(/[\d一两几]+天/g, ''))
  const year: Period = { from: `${today.slice(0, 4)}-01-01`, to: today, name: '今年', of: 'year' }
  const month: Period = { from: `${today.slice(0, 7)}-01`, to: today, name: '这个月', of: 'month' }
  // 年初定了 2500, 月底前能到 190 吗: what was planned is of the whole.
  const named = asked.periods.filter(({ from, name }) => from < today && !/[初底]/.test(name))
  const ever: Period = { from: '2000-01-01', to: today, name: '有记录以来', of: 'days' }
  const isOfAll = /总|累计|加起来|生涯/.test(text)
  // Without a usable period the question's words decide: all records for a lifetime total, this
  // year for a goal over 400 km, this month otherwise. So 2000 is measured against the year and
  // 200 against the month.
  const periods = named.length ? named : [isOfAll ? ever : goal && goal > 400 ? year : month]
  const ran = sum({ ...all, periods })
  const [{ name }] = periods as [Period]
  // 到 200 次没
  const [, times] = /(\d+)次/.exec(text) ?? []
  // A goal in 次 counts runs and has to be dealt with before the distance answers, which would read
  // the same number as kilometres.
  if (times) {
    const count = runsMeant(teller, { ...all, periods }).length
    const missing = Number(times) - count
    return [missing > 0 ? `还没有，${name}${count}次，差${missing}次。` : `到了，${name}${count}次。`]
  }
  if (!goal && /够/.test(text)) return judgedTold(teller, { ...asked, periods })
  const yearEnd = `${today.slice(0, 4)}-12-31`
  // The last three months end today, whatever is still to come of the year.
  const ends: Record<Period['of'], string> = {
    day: today,
    week: shiftDateKey(mondayOf(today), 6),
    month: monthEnd(today),
    year: yearEnd,
    days: periods[0]!.from.endsWith('-01-01') ? yearEnd : today,
  }
  // Counts the days after today up to the period's end, so today itself is not among them. A
  // period of a single day gives 0 and is never open.
  const days = daysBetween(today, ends[periods[0]!.of])
  const isOpen = periods[0]!.to >= today && days > 0
  // Kilometres per day over the last 28 days, rest days included. It serves both the forecast and
  // the test of whether a goal is too far off.
  const usual = total(runsMeant(teller, { ...all, periods: [lateOf(teller, 28, '')] }), kmOf) / 28
  // 照这样今年能跑到多少
  if (!goal && isOpen && /照|按|这样|这么|能|年底|月底|预计/.test(text))
    return [
      `照最近四周的量，${name}大概能到${kmText(Math.round(ran + usual * days))}。`,
      `现在${kmText(ran)}，还剩${days}天。`,
    ]
  if (!goal) return [`${name}${periods[0]!.to >= today ? '到现在' : ''}跑了${kmText(ran)}。`]
  const over = ran - goal
  // From here on the answers depend on whether the goal has been reached. A question about a daily
  // amount gets its own reply, since nothing is left to spread over the days.
  if (over >= 0 && /每天|一天/.test(text)) return [`不用凑了，${name}${kmText(ran)}，多出${kmText(over)}。`]
  if (over >= 0)
    return [
      /超了|多出/.test(text)
        ? `超了${kmText(over)}，${name}${kmText(ran)}。`
        : /差|剩(多少|几公里)/.test(text)
          ? `不差，还多出${kmText(over)}：${name}${kmText(ran)}。`
          : `够了，${name}${kmText(ran)}，过了${goal}公里。`,
    ]
  // What is missing, spread over the days left: 150 of 200 km with 10 days to go is 5 a day. With
  // a usual 3 a day the limit is 4.5, so that counts as far. The number means something only while
  // the period is open, so the lines that use it test isOpen.
  const daily = -over / days
  const isFar = daily > 1.5 * usual
  if (isOpen && /每天|一天/.test(text))
    return [
      `一天${kmText(daily)}，剩${days}天，还差${kmText(-over)}。`,
      ...(isFar ? ['比你平时多得多，别追。'] : []),
    ]
  if (/^(还|那)?差/.test(text)) return [`差${kmText(-over)}，${name}${kmText(ran)}。`]
  // 还有戏没
  if (isOpen && /戏|希望|来得及|悬|能[到凑跑满上]|可能/.test(text))
    return [
      `${isFar ? '没戏' : '有戏'}，还差${kmText(-over)}，剩${days}天，一天要${kmText(daily)}。`,
      isFar ? '别追，硬凑的公里换不来什么，只换来累。' : '照平时的量跑就到。',
    ]
  // The general answer when no special wording matched. The days left and the daily amount are
  // added only for a period still running.
  return [
    `还没有，${name}${kmText(ran)}，离${goal}公里差${kmText(-over)}。`,
    ...(isOpen ? [`剩${days}天，一天要${kmText(daily)}${isFar ? '，别追' : ''}。`] : []),
  ]
}
