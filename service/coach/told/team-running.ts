/*
 * Answers questions, asked in Chinese, about how much the members of a team ran. Each question is
 * matched by regular expressions on its wording, and the answer is a short list of ready
 * sentences, sometimes with a small table. Totals, places and comparisons rest on one ranking by
 * kilometres, which also settles the period spoken of, while climbing, streaks, longest runs and
 * starting times read the activities of each member directly. In that ranking the asker appears
 * under the name 你, and later steps find the asker by that word. The tellers are gathered at the
 * end into one exported object, keyed by the kind of question.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { teamInjuries } from '../../body/team-health.ts'
import { runOf, type Glance } from '../../figures/glance.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { dateText, dayText, tableOf } from '../../figures/words.ts'
import { people } from '../../people.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { sightOf } from '../../sight/sight.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import type { Team } from '../../teams/teams.ts'
import { nextOfTeam, whereText } from './next-of-team.ts'
import { kmText } from './records.ts'
import { orWeekBefore } from './runs.ts'
import {
  amountIn,
  fourWeeksBefore,
  lastWeeks,
  metresAsked,
  ownOrSeen,
  recordsOf,
  thisWeek,
  timeAsked,
} from './seen.ts'
import { notice } from './team-notice.ts'
import { fastestTold } from './team-speed.ts'
import { amongWhom, listed, membersAsked, namesOf, ofTeam, type Told } from './team.ts'

/** Who in the team ran how much, and what is written to all of it */

/** The most first; who shows only a part isn't among them */
export function ranked(glance: Glance, team: Team, asked = timeAsked(glance)[0] ?? thisWeek(glance)) {
  // The asker is always kept, while anyone else needs FULL sight of their training. Returning an
  // empty array from flatMap drops a member entirely, so a person whose runs are hidden is never
  // mistaken for one who ran nothing.
  const seen = membersAsked(glance, team).flatMap((id) => {
    const isSelf = id === glance.userId
    if (!isSelf && sightOf(glance.world, glance.userId, id).training !== 'FULL') return []
    const name = isSelf ? '你' : people(glance.world).get(id)!.nickname
    return { name, records: ownOrSeen(glance, { userId: id, name }) }
  })
  // The period returned can be another than the one asked for, since orWeekBefore chooses it after
  // looking at the records. Callers must therefore name this period in their sentences, not their
  // own.
  const period = orWeekBefore(
    asked,
    seen.map(({ records }) => records),
    '还没人跑',
  )
  const members = seen.map(({ name, records }) => ({ name, ...amountIn(records, period) }))
  // Members without a run stay in the list with 0 km at its end. Callers rely on this order: the
  // first has run the most, and an index is a place.
  return { period, members: members.sort((a, b) => b.km - a.km) }
}

/**
 * Takes the first five in the order given and doesn't sort, so the caller decides what the table
 * is ranked by.
 */
const tableTold = (members: ReturnType<typeof ranked>['members']) =>
  tableOf(
    ['谁', '公里', '次'],
    members.slice(0, 5).map(({ name, km, runs }) => [name, Math.round(km), runs]),
  )

/** 谁天天跑, 谁连着跑的天数最多 */
function steadiest(glance: Glance, team: Team): string[] {
  // Without a period in the question this looks at four weeks instead of the week ranked would
  // take, since a streak could hardly show in a few days.
  const period = timeAsked(glance)[0] ?? lastWeeks(glance, 4, '最近四周')
  const all = membersAsked(glance, team).map((userId) => {
    const [name = ''] = namesOf(glance, [userId])
    // A set of days, so two runs on one day count once, and looking up the following day is cheap.
    const days = new Set(
      ownOrSeen(glance, { userId, name })
        .activities.filter((one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to)
        .map(dayOf),
    )
    // Counts forward from each day and keeps the longest count. For runs on the 3rd, 4th, 5th and
    // 9th the counts are 3, 2, 1 and 1, so the result is 3; only starting from the first day of a
    // streak gives its full length.
    let inRow = 0
    for (const day of days) {
      let length = 1
      while (days.has(shiftDateKey(day, length))) length++
      inRow = Math.max(inRow, length)
    }
    return { name, days: days.size, inRow }
  })
  const isOfRow = /连[着续]/.test(glance.question)
  // The measure asked about decides, and the other one breaks ties: equal streaks go to whoever
  // ran on more days, and the other way round.
  const [top] = all.sort((a, b) =>
    isOfRow ? b.inRow - a.inRow || b.days - a.days : b.days - a.days || b.inRow - a.inRow,
  )
  if (!top?.days) return [`${period.name}队里还没有看得到的跑步。`]
  return isOfRow
    ? [`${period.name}连着跑得最久的是${top.name}，${top.inRow}天。`, `一共跑了${top.days}天。`]
    : [`${period.name}跑的天数最多的是${top.name}，${top.days}天。`, `连着跑最多${top.inRow}天。`]
}

/** 谁爬升最多 */
function highest(glance: Glance, team: Team): string[] {
  const period = timeAsked(glance)[0] ?? lastWeeks(glance, 4, '最近四周')
  const [top, next] = membersAsked(glance, team)
    .map((userId) => {
      const [name = ''] = namesOf(glance, [userId])
      const runs = ownOrSeen(glance, { userId, name }).activities.filter(
        (one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to,
      )
      // A run without a recorded elevation adds 0. Rounding happens here, so a total under half a
      // metre becomes 0 and is later treated as no climb at all.
      return { name, metres: Math.round(sumOf(runs.map((one) => runOf(one).entry.elevationMeters ?? 0))) }
    })
    .sort((a, b) => b.metres - a.metres)
  return top?.metres
    ? [
        `${period.name}爬升最多的是${top.name}，${top.metres}米。`,
        ...(next?.metres ? [`其次是${next.name}，${next.metres}米。`] : []),
      ]
    : [`${period.name}队里还没有看得到的爬升。`]
}

const most: Told = (glance, team) => {
  // These two tests come before the ranking because their questions are also about who does
  // something most, but kilometres wouldn't answer them.
  if (/爬升|爬[得坡]/.test(glance.question)) return highest(glance, team)
  if (/天天|每天|连[着续]/.test(glance.question)) return steadiest(glance, team)
  const { period, members } = ranked(glance, team)
  if (/勤|次数|[跑出来]得?最多次/.test(glance.question)) {
    // Sorts the list in place, so the table below follows the number of runs too. The sort is
    // stable, so equal counts stay in order of kilometres. If nobody ran, all counts are 0,
    // nothing moves and the code goes on below.
    const [often] = members.sort((one, other) => other.runs - one.runs)
    if (often?.runs) return [`${period.name}出门最勤的是${often.name}，${often.runs}次。`, tableTold(members)]
  }
  const [top] = members
  // 跑得第二多的是谁
  const [, nth] = /第([二三四五])/.exec(glance.question) ?? []
  // The position in the string is the index in the ranking: 二 is at 1, which is members[1], the
  // second. When that place doesn't exist or has 0 km, the answer falls back to the first.
  const place = nth ? '一二三四五'.indexOf(nth) : 0
  const next = place > 0 ? members[place] : undefined
  if (next?.km) return [`${period.name}第${nth}是${next.name}，${kmText(next.km)}。`]
  return top?.km
    ? [`${period.name}跑得最多的是${top.name}，${kmText(top.km)}。`, tableTold(members)]
    : [`${period.name}队里还没有看得到的跑步。`]
}

const least: Told = (glance, team) => {
  const { period, members } = ranked(glance, team)
  // The list runs from most to least, so after dropping those without runs the last one ran the
  // least. Those who didn't run are named in a sentence of their own.
  const last = members.filter(({ runs }) => runs > 0).at(-1)
  const idle = members.filter(({ runs }) => !runs)
  return last
    ? [
        `${period.name}跑了的人里最少的是${last.name}，${kmText(last.km)}。`,
        ...(idle.length ? [`一次没跑的：${listed(idle.map(({ name }) => name))}。`] : []),
      ]
    : [`${period.name}队里还没有看得到的跑步。`]
}

/** 谁好久没跑了: whose last run is the longest ago */
const LONG = 7

/**
 * Works from each person's last run whatever its age, so no period is involved. The asker is left
 * out, as is anyone without a recorded run, for whom there is no day to count from.
 */
function longIdle(glance: Glance, team: Team): string[] {
  const { today, userId, world } = glance
  const last = [...team.members.keys()].flatMap((id) => {
    if (id === userId || sightOf(world, userId, id).training !== 'FULL') return []
    const name = people(world).get(id)!.nickname
    // Taking the last entry as the latest run depends on the activities being ordered from oldest
    // to newest.
    const run = recordsOf(glance, { userId: id, name }).activities.filter(isRun).at(-1)
    return run ? { id, name, day: dayOf(run), days: daysBetween(dayOf(run), today) } : []
  })
  // A gap of exactly 7 days already counts. The longest gap comes first and is told in full; up to
  // three others follow with just their dates.
  const [first, ...others] = last.filter(({ days }) => days >= LONG).sort((a, b) => b.days - a.days)
  if (!first) return ['没有，看得到的人这一周都跑过。']
  const told = ({ name, day }: typeof first) => `${name}上一次是${dayText(day, today)}`
  // 还有谁, when the first has been named
  if (/还有/.test(glance.question))
    return others.length
      ? [`还有${others.slice(0, 3).map(told).join('，')}。`]
      : [`没有了，看得到的人里只有${first.name}，别人这一周都跑过。`]
  return [
    `${first.name}最久，${first.days}天没跑了，上一次是${dayText(first.day, today)}。`,
    ...(others.length ? [`${others.slice(0, 3).map(told).join('，')}。`] : []),
  ]
}

/** Who hasn't run, and which of them have a reason to */
export function idleIn(glance: Glance, team: Team) {
  // People are matched by name from here on, so namesOf has to give the same names as ranked does.
  // The injured who did run aren't in names, so they drop out of hurt, and fit is whoever is left.
  const { period, members } = ranked(glance, team)
  const names = members.flatMap(({ runs, name }) => (runs ? [] : name))
  const injured = teamInjuries(glance.world, team, glance.userId).items.map(({ injury }) => injury.userId)
  const hurt = namesOf(glance, injured).filter((name) => names.includes(name))
  return { period, names, hurt, fit: names.filter((name) => !hurt.includes(name)) }
}

const idle: Told = (glance, team) => {
  // Questions about a long time, such as 好久 or 两周没, are about the last run of each person, not
  // about who is missing from one period.
  if (/[好很]久|最久|长时间|多久|(半个|[一两二三四几\d]个?)[月周]没/.test(glance.question))
    return longIdle(glance, team)
  const { period, names, hurt } = idleIn(glance, team)
  return [
    names.length
      ? `${period.name}没跑的有${names.length}人：${listed(names)}。`
      : `${period.name}人人都跑了。`,
    ...(names.length ? [`${hurt.length ? `${listed(hurt)}带着伤，别催。` : ''}也可能只是表没同步。`] : []),
  ]
}

const ASKS_CHANGE = /下降|上升|[涨掉降]了|变[多少]|[多少]了[吗没不]/
const MONTH_WEEKS = 4
/** 队里最近跑量下降了吗 */
function changedTold(glance: Glance, team: Team): string[] {
  const late = lastWeeks(glance, MONTH_WEEKS, '最近四周')
  // Starts as a copy of the later period to keep its other fields, then takes on the dates of the
  // four weeks before and a name of its own.
  const before = { ...late, ...fourWeeksBefore(glance), name: '再往前四周' }
  const [now, then] = [late, before].map((period) =>
    sumOf(ranked(glance, team, period).members.map(({ km }) => km)),
  ) as [number, number]
  const share = then ? now / then - 1 : 0
  // A change under 5 percent is told as no change: 206 km after 200 km is 3 percent and gives
  // 没怎么变, while 230 km after 200 km is told as 30 km more.
  const verdict =
    Math.abs(share) < 0.05 ? '没怎么变' : `${share > 0 ? '多' : '少'}了${kmText(Math.abs(now - then))}`
  return [`${verdict}，${late.name}全队${kmText(now)}，${before.name}${kmText(then)}。`]
}

/** 平均一个人呢: of those who ran */
const mean: Told = (glance, team) => {
  const { period, members } = ranked(glance, team)
  // Divides by those who ran, unlike the average in sum, which divides by everyone visible. With
  // 60, 30 and 0 km this gives 45, and sum gives 30.
  const active = members.filter(({ runs }) => runs > 0)
  const km = sumOf(active.map((one) => one.km))
  return active.length
    ? [`${period.name}跑了的${active.length}个人，平均一人${kmText(km / active.length)}。`]
    : [`${period.name}队里还没有看得到的跑步。`]
}

const sum: Told = (glance, team) => {
  // A question with 比, 跟 or 和 names what it compares with, so it is left to the comparison below
  // and not answered with the fixed four weeks.
  if (ASKS_CHANGE.test(glance.question) && !/[比跟和]/.test(glance.question)) return changedTold(glance, team)
  const named = periodsIn(glance.question, glance.today).slice(0, 2)
  // 比上个月多不 leaves out what is compared with it.
  const isOpen = named.length === 1 && /比(上|前)/.test(glance.question)
  // The present period goes first, because the code below reads the first as the one asked about
  // and the second as what it is compared with. 比上个月多不 names just 上个月 and becomes 这个月, 上个月.
  const compared = isOpen
    ? [...periodsIn(named[0]!.of === 'month' ? '这个月' : '这周', glance.today), ...named]
    : named
  if (compared.length > 1 && glance.question.includes('比')) {
    // Ranked once beforehand to learn which dates are really used, since an empty current week can
    // be replaced by the one before it and then coincide with the other side.
    const [now, then] = compared.map((period) => ranked(glance, team, period))
    // 比上周呢 while nobody has run this week: the last one is compared with the one before it.
    if (then!.period.to >= now!.period.from && then!.period.from <= now!.period.to) {
      // Both sides of the overlap are replaced by the week found and the one seven days earlier.
      // If this week falls back to the 8th to the 14th, that is compared with the 1st to the 7th.
      const { from, to } = now!.period
      const before = { from: shiftDateKey(from, -7), to: shiftDateKey(to, -7), name: '再上一周' } as const
      const [km, kmBefore] = [now!, ranked(glance, team, { ...before, of: 'week' })].map(({ members }) =>
        sumOf(members.map((one) => one.km)),
      ) as [number, number]
      return [
        `${now!.period.name}比${before.name}${km > kmBefore ? '多' : '少'}，全队${kmText(km)}，${before.name}${kmText(kmBefore)}。`,
      ]
    }
    const kms = compared.map((period) => sumOf(ranked(glance, team, period).members.map(({ km }) => km)))
    const [one, other] = compared.map(({ name }) => name)
    const isMore = kms[0]! > kms[1]!
    // The wording follows the question: 比上周 is answered as more or less than that week, while a
    // question such as 这周和上周比 is answered by naming the larger one.
    const verdict = /比(上|前|去)/.test(glance.question)
      ? `比${other}${isMore ? '多' : '少'}`
      : `${isMore ? one : other}多`
    return [
      `${verdict}，${compared.map(({ name }, place) => `${name}全队${kmText(kms[place]!)}`).join('，')}。`,
    ]
  }
  const { period, members } = ranked(glance, team)
  const km = sumOf(members.map((one) => one.km))
  const active = members.filter(({ runs }) => runs).length
  // Returning here when nobody ran also keeps the averages below from dividing by zero, as there
  // is then at least one member.
  if (!active) return [`${period.name}队里还没有看得到的跑步。`]
  const own = members.find(({ name }) => name === '你')
  // 我比平均多吗
  if (own && /我.{0,3}比.{0,3}平均/.test(glance.question)) {
    // Everyone visible counts here, also those with no run, so that it agrees with the 平均 answer
    // below.
    const mean = km / members.length
    return [
      `${own.km > mean ? '多' : '少'}，${period.name}你${kmText(own.km)}，全队平均每人${kmText(mean)}。`,
    ]
  }
  return [
    /平均|人均/.test(glance.question)
      ? `${period.name}平均每人${kmText(km / members.length)}，全队${kmText(km)}。`
      : `${period.name}全队跑了${kmText(km)}，${active}个人动了。`,
    tableTold(members),
  ]
}

const ownPlace: Told = (glance, team) => {
  // Questions about a distance or about speed go to the speed ranking. 平均水平 and 一般水平 are cut out
  // first, because there 水平 asks about an average and would otherwise be taken as a word for
  // speed.
  if (
    metresAsked(glance.question) ||
    /[快慢]|水平(?!均)|实力/.test(glance.question.replace(/平均水平|一般水平/, ''))
  )
    return fastestTold(glance, team)
  const { period, members } = ranked(glance, team)
  const place = members.findIndex(({ name }) => name === '你')
  // 我比队里平均水平怎么样
  const active = members.filter(({ runs }) => runs > 0)
  // With no runners this is 0 divided by 0, NaN, which is why the branch below checks
  // active.length before using it.
  const usually = sumOf(active.map(({ km }) => km)) / active.length
  if (/平均|一般水平/.test(glance.question) && active.length && place >= 0)
    return [
      `比平均${members[place]!.km < usually ? '少' : '多'}，${period.name}你${kmText(members[place]!.km)}，跑了的人平均${kmText(usually)}。`,
      `跑量排第${place + 1}，看得到的有${members.length}人。`,
    ]
  // The place is -1 when the asker isn't among the members the question covers. This has to come
  // before any use of members[place], and it lets !place below mean exactly first place.
  if (place < 0) return [`${period.name}跑得最多的是${members[0]?.name}，你不在里面。`, tableTold(members)]
  const asksAhead = /前(面|一)|差(多少|几)|多远/.test(glance.question)
  if (asksAhead && !place) return [`前面没有人，${period.name}你就是第一，${kmText(members[0]!.km)}。`]
  // Asking about the one ahead wins over asking about the one behind. For the last in the list
  // there is nobody behind, so the value is undefined and the general answer with the table is
  // given.
  const beside = asksAhead ? members[place - 1] : /后(面|一)/.test(glance.question) && members[place + 1]
  if (beside)
    return [`是${beside.name}，${period.name}${kmText(beside.km)}，你${kmText(members[place]!.km)}。`]
  return [
    `${period.name}跑量你在${amongWhom(glance)}排第${place + 1}，${kmText(members[place]!.km)}，看得到的有${members.length}人。`,
    tableTold(members),
  ]
}

/** Who has run at all, or as far as is asked */
const active: Told = (glance, team) => {
  // A plain question about who has run means today, so this default is passed in to replace the
  // week ranked would take.
  const today = { from: glance.today, to: glance.today, name: '今天', of: 'day' as const }
  const { period, members } = ranked(glance, team, timeAsked(glance)[0] ?? today)
  const names = members.flatMap(({ runs, name }) => (runs ? name : []))
  return [
    names.length
      ? `${period.name}跑了的有${names.length}人：${listed(names)}。`
      : `${period.name}还没有看得到的跑步。`,
  ]
}

const over: Told = (glance, team) => {
  // Takes the first number of two or more digits that isn't followed by a word for a date or a
  // count: 10月谁跑够100公里 skips the 10 and gives 100.
  const [, named] = /(\d{2,})(?!\s*[月号日年天次])/.exec(glance.question) ?? []
  // Without such a number Number(undefined) is NaN, which is falsy, so the written 两百 or 二百 gives
  // 200 and everything else 100.
  const least = Number(named) || (/[两二]百/.test(glance.question) ? 200 : 100)
  const month = {
    from: `${glance.today.slice(0, 7)}-01`,
    to: glance.today,
    name: '这个月',
    of: 'month' as const,
  }
  const { period, members } = ranked(glance, team, timeAsked(glance)[0] ?? month)
  // Compares the exact kilometres, though the sentence shows them rounded: 99.6 km isn't enough
  // for 100, and someone left out this way isn't shown with a misleading 100.
  const enough = members.filter(({ km }) => km >= least)
  return [
    enough.length
      ? `${period.name}跑够${least}公里的有${enough.length}人：${listed(enough.map(({ name, km }) => `${name}（${Math.round(km)}）`))}。`
      : `${period.name}还没有人跑够${least}公里。`,
  ]
}

/** Who ran the longest at one time */
const longest: Told = (glance, team) => {
  const period = timeAsked(glance)[0] ?? lastWeeks(glance, 4, '最近四周')
  const runs = membersAsked(glance, team)
    .flatMap((userId) => {
      // Every run becomes its own entry, so one person can fill several places at the top of the
      // sorted list.
      const [name = ''] = namesOf(glance, [userId])
      const records = ownOrSeen(glance, { userId, name })
      return records.activities
        .filter((one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to)
        .map((one) => ({ name, day: dayOf(one), km: runOf(one).entry.distanceKm ?? kilometresOf(one) }))
    })
    .sort((one, other) => other.km - one.km)
  const [first] = runs
  // The runner-up is the longest run by somebody else, not the second longest run, which may
  // belong to the same person.
  const next = runs.find(({ name }) => name !== first?.name)
  if (!first) return [`${period.name}队里还没有看得到的跑步。`]
  return [
    `${period.name}最长的一次是${first.name}${dayText(first.day, glance.today)}跑的，${kmText(first.km)}。`,
    ...(next ? [`其次是${next.name}，${kmText(next.km)}。`] : []),
  ]
}

/** So many runs make a habit. */
const HABIT = 4

/** 谁起得最早, 谁是夜猫子: at what time each one's middle run began */
const earliest: Told = (glance, team) => {
  const period = timeAsked(glance)[0] ?? lastWeeks(glance, 4, '最近四周')
  const isLate = /晚|夜/.test(glance.question)
  const habits = membersAsked(glance, team)
    .flatMap((userId) => {
      const [name = ''] = namesOf(glance, [userId])
      const clocks = ownOrSeen(glance, { userId, name })
        .activities.filter((one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to)
        .map((one) => runOf(one).entry.clock)
        .sort()
      // The middle start is used so that one odd run doesn't move the result: 06:10, 06:20, 06:30
      // and 19:00 give index 2, 06:30. Sorting and comparing clocks as text needs hours and
      // minutes of fixed width. Anyone with fewer than four runs is left out.
      return clocks.length < HABIT ? [] : { name, clock: clocks[Math.floor(clocks.length / 2)]!.slice(0, 5) }
    })
    .sort((one, other) => (one.clock < other.clock ? -1 : 1))
  // Reversing puts the latest habit first, so the same two names can be read off for either
  // question.
  if (isLate) habits.reverse()
  const [first, next] = habits
  if (!first) return [`${period.name}队里看得到的跑步太少，比不出来。`]
  return [
    `${isLate ? '跑得最晚' : '出门最早'}的是${first.name}，${period.name}多半${first.clock}开跑。`,
    ...(next ? [`其次是${next.name}，${next.clock}。`] : []),
  ]
}

/** By how much more they ran in the last four weeks than in the four before, the most first */
function changes(glance: Glance, team: Team) {
  // Gives 28 days with both ends included: since(4) runs from 27 days ago to today, since(8) from
  // 55 to 28 days ago. The two touch without sharing a day, so no run is counted twice.
  const since = (weeks: number) => ({
    from: shiftDateKey(glance.today, 1 - 7 * weeks),
    to: shiftDateKey(glance.today, 28 - 7 * weeks),
    name: '',
    of: 'month' as const,
  })
  // Kilometres of the earlier weeks by name, to be joined with the later ranking. A name not found
  // there counts as 0, so all its later kilometres are gain.
  const before = new Map(ranked(glance, team, since(8)).members.map(({ name, km }) => [name, km]))
  return ranked(glance, team, since(4))
    .members.map(({ name, km }) => ({ name, km, more: km - (before.get(name) ?? 0) }))
    .sort((a, b) => b.more - a.more)
}

const gains: Told = (glance, team) => {
  const [top] = changes(glance, team)
  return top && top.more > 0
    ? [
        `跑量涨得最多的是${top.name}，最近四周${kmText(top.km)}，比前四周多${kmText(top.more)}。`,
        '跑量涨了，成绩要等下一场比赛才看得出来。',
      ]
    : ['最近四周，队里没有人的跑量在涨。']
}

const drops: Told = (glance, team) => {
  const down = changes(glance, team).filter(({ more }) => more < 0)
  // The list goes from the largest gain to the largest loss, so the last of the negative ones has
  // dropped the most.
  const last = down.at(-1)
  return last
    ? [
        `跑量掉得最多的是${last.name}，最近四周${kmText(last.km)}，比前四周少${kmText(-last.more)}。`,
        '是累了、伤了还是忙，[做：当面问一句]。',
      ]
    : ['最近四周，队里没有人跑得比以前少。']
}

/** 再短一点, 一句话就行 */
const SHORTER = /一句话|短|精简|简单|太长/

/** 写个下周的训练安排 */
function planReport(glance: Glance, team: Team, { from, to, name }: Period): string[] {
  // Builds the message from the sessions already planned between the two dates; with none there is
  // nothing to announce, and the answer suggests planning first.
  const sessions = sessionsOfTeam(glance.world, team, from, to).map((session) => {
    const day = session.date.slice(0, 10)
    const where = whereText({ session, day, missed: undefined }, '')
    return `${dateText(day)}${where && ` ${where}`}，跑「${session.details?.name}」`
  })
  return sessions.length
    ? [`复制这段发：「${name}：${sessions.join('；')}。来不了的点一下「不参加」。」`]
    : [`${name}还没排团课，先排再写。`, '[做：说一句「帮跑团排一周的训练」]，我拟好给你看。']
}

const report: Told = (glance, team) => {
  const [ahead] = periodsIn(glance.question, glance.today, 'future')
  // Only a period that begins after today is a plan. Words for a summary override this, so 总结 is
  // always answered from runs already made.
  if (ahead && ahead.from > glance.today && !/总结|小结|回顾/.test(glance.question))
    return planReport(glance, team, ahead)
  const { period, members } = ranked(glance, team)
  const moving = members.filter(({ runs }) => runs)
  const [top] = moving
  if (!top) return [`${period.name}队里还没有看得到的跑步，没什么可写。`]
  // The question is blanked so that the wording of a request for a report can't influence which
  // session is found.
  const next = nextOfTeam({ ...glance, question: '' }, team)
  // Sorted as a copy, because moving has to keep its order by kilometres for the top runner.
  const most = [...moving].sort((one, other) => other.runs - one.runs)[0]!
  // The text is meant to be posted to the whole team, where 你 would point at whoever reads it.
  // Looking the asker up with a user id of 0 yields their own name instead.
  const nameOf = ({ name }: { name: string }) =>
    name === '你' ? namesOf({ ...glance, userId: 0 }, [glance.userId])[0] : name
  const all = `${period.name}${moving.length}个人跑了${kmText(sumOf(moving.map(({ km }) => km)))}`
  if (SHORTER.test(glance.question)) return [`${all}，最多的是${nameOf(top)}。`]
  return [
    '写好了，复制到队里的「讨论」就能发。',
    `${all}。跑得最多的是${nameOf(top)}，${kmText(top.km)}；出门最勤的是${nameOf(most)}，${most.runs}次。${next ? `下次集合：${dateText(next.day)}，${whereText(next, '')}。` : ''}`,
  ]
}

/** 我是不是跑得最少的 asks for one's own place. */
const orOwn =
  (tell: Told): Told =>
  (glance, team) => {
    // 是不是我 and 是我吗 get the usual answer with yes or no in front, while a plain 我是 asks for the
    // asker's place and goes to ownPlace.
    if (!/是不是我|是我[吗嘛么]/.test(glance.question))
      return (glance.question.includes('我是') ? ownPlace : tell)(glance, team)
    const [first = '', ...more] = tell(glance, team) ?? []
    // The yes depends on the first sentence containing 是你, so the tellers wrapped here must put
    // the name directly after 是. 跑得最多的是你 becomes 是，… and any other name becomes 不是，….
    return [`${first.includes('是你') ? '是' : '不是'}，${first}`, ...more]
  }

/**
 * Just the most and the least are wrapped in orOwn, as those are the answers that can be turned
 * into a yes or no about the asker.
 */
export const teamRunningTellers = ofTeam({
  teamMost: orOwn(most),
  teamLeast: orOwn(least),
  teamIdle: idle,
  teamSum: sum,
  teamMean: mean,
  teamPlace: ownPlace,
  teamGains: gains,
  teamDrops: drops,
  teamActive: active,
  teamOver: over,
  teamLongest: longest,
  teamEarliest: earliest,
  teamNotice: notice,
  teamReport: report,
})
