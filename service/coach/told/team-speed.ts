/*
 * Answers questions about how fast a team's runners are, with ready lines of Chinese text. A
 * teller gets the glance (question, asking user, world) and the team, reads the wording with
 * regular expressions, and returns its lines, or null where the question turns out to be about
 * something else. Most of them rest on best times from bestOf, which timed turns into a ranking
 * and nearestGroup compares with the averages of the training groups. Two others work from usual
 * training pace instead, and one from recent races. The table at the end passes them through
 * ofTeam, which finds the team before a teller runs.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { runOf, type Glance } from '../../figures/glance.ts'
import { paceNamed, timeNamed } from '../../figures/question.ts'
import { isRace } from '../../figures/which-run.ts'
import { dayText, paceText, tableOf } from '../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { sightOf } from '../../sight/sight.ts'
import type { Team } from '../../teams/teams.ts'
import { figure, situations } from '../figures.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { withDigits } from '../reading/pace.ts'
import { openInjuries } from './mate-body.ts'
import { kmText } from './records.ts'
import {
  bestOf,
  lastWeeks,
  likelyOver,
  metresAsked,
  ownOrSeen,
  recordsOf,
  timeAsked,
  usualPace,
} from './seen.ts'
import { matesNamed } from './who.ts'
import {
  FALLBACK_METRES,
  QUICK_SECONDS,
  groupsOf,
  listed,
  membersAsked,
  namesOf,
  ofTeam,
  type Told,
} from './team.ts'

/** Who in the team is how fast, and who fits whom */

/** 谁十公里进50了 */
function minutesNamed(question: string): number | null {
  // Takes two digits right after 进 or 破 as minutes: 进50了 gives 50 × 60 = 3,000 seconds. The
  // lookahead turns down 破10公里, where the number is a distance, and 破45:30, which is a full clock
  // time.
  const [, minutes] = /[进破](\d\d)(?![\d:：公])/.exec(question) ?? []
  return minutes ? Number(minutes) * 60 : null
}

/** Of those who let the asking one see it */
export const fastestTold: Told = (glance, team) => {
  // 谁破四了
  const limit = /破|以内|进(?!步)/.test(glance.question)
    ? (timeNamed(glance.question) ?? minutesNamed(glance.question))
    : null
  // A distance in the question wins. Without one, a time limit suggests the distance through
  // likelyOver, and with neither it is the 10 km.
  const metres = metresAsked(glance.question) ?? (limit ? likelyOver(limit) : FALLBACK_METRES)
  const label = bestEffortDistanceLabel(metres)
  const [group] = /[快中慢]组/.exec(glance.question) ?? []
  const among =
    groupsOf(glance, team).find(({ name }) => name === group)?.userIds ?? membersAsked(glance, team)
  // Those without a time drop out here, so each rank and count below is among people with a time
  // that can be seen. Ranks are findIndex + 1, which makes 0 mean that the asking one has none.
  const all = timed(glance, among, metres)
  const [best] = all
  const slowest = all.at(-1)
  const place = all.findIndex(({ name }) => name === '你') + 1
  // 我是不是最慢的几个
  if (place && /最慢|倒数|垫底/.test(glance.question) && /我是不是|我.*[吗么不]$/.test(glance.question))
    return [
      `${place > all.length * LAST_PART ? '是' : '不是'}，${label}你在看得到的${all.length}人里排第${place}。`,
      '慢也照跑，慢组有人陪着。',
    ]
  // A question with 我是 is about the asking one, so it isn't answered with somebody else's name. If
  // they have no time to be ranked by, it goes on to the answers below.
  if (slowest && /最慢|倒数|垫底/.test(glance.question) && !glance.question.includes('我是'))
    return [
      `看得到的人里，${label}最慢的是${slowest.name}，${formatClockDuration(slowest.seconds)}。`,
      '慢组有人陪着，跑得下来就好。',
    ]
  // From here on the list has at least one entry, which the average, the table and the sentences
  // about the fastest rely on.
  if (!best) return [`${label}队里还没有看得到的成绩。`]
  const own = all.findIndex(({ name }) => name === '你') + 1
  // 半马第几 and then 前面是谁
  const beside = /前(面|一)/.test(glance.question)
    ? all[own - 2]
    : /后(面|一)/.test(glance.question)
      ? all[own]
      : undefined
  // With own counted from 1, the one ahead is at own - 2 and the one behind at own: third place
  // looks at indexes 1 and 3. The leader has nobody ahead and the last nobody behind, so both go
  // on to the later answers. Testing own matters too, as at 0 the one behind would wrongly be the
  // leader.
  if (own && beside)
    return [
      `是${beside.name}，${label}${formatClockDuration(beside.seconds)}，你${formatClockDuration(all[own - 1]!.seconds)}。`,
    ]
  // 谁最快 and then 我跟他差多少
  if (/差.{0,2}(多|几|得)/.test(glance.question) && own > 1) {
    // Being past first place is what makes this gap zero or more. The leader asking the same gets
    // one of the general answers instead.
    const { seconds } = all[own - 1]!
    return [
      `差${formatClockDuration(seconds - best.seconds)}，${label}${best.name}${formatClockDuration(best.seconds)}，你${formatClockDuration(seconds)}。`,
      '一个赛季能快百分之三左右，再多就是两年的事。',
    ]
  }
  // The first five, shared by the answers for the average, the rank and the plain fastest.
  const table = tableOf(
    ['谁', '成绩'],
    all.slice(0, 5).map(({ name, seconds }) => [name, formatClockDuration(seconds)]),
  )
  // The mean of all who have a time, not of the five in the table, rounded to whole seconds before
  // it is formatted.
  if (/平均/.test(glance.question))
    return [
      `${label}平均${formatClockDuration(Math.round(sumOf(all.map(({ seconds }) => seconds)) / all.length))}，看得到的有${all.length}人。`,
      table,
    ]
  // 我们 means the team, so the lookahead keeps it from being read as a question about one's own
  // rank. This is tested before the limit, so a question with both 我 and a time limit gets the
  // rank.
  if (/第几|名次|我(?!们)/.test(glance.question))
    return [
      own ? `${label}你在队里排第${own}，看得到的有${all.length}人。` : `你还没有${label}的成绩，排不了。`,
      table,
    ]
  // Strictly under: with a limit of 3,000 seconds a 49:59 counts and a 50:00 doesn't. When nobody
  // is under it, the fastest time shows how far off the team is.
  if (limit) {
    const under = all.filter(({ seconds }) => seconds < limit)
    return [
      under.length
        ? `有${under.length}人：${listed(under.map(({ name, seconds }) => `${name}（${formatClockDuration(seconds)}）`))}。`
        : `还没有，${label}最快的是${best.name}，${formatClockDuration(best.seconds)}。`,
    ]
  }
  return [`${label}最快的是${best.name}，${formatClockDuration(best.seconds)}。`, table]
}

/** Behind so many of all somebody is among the last. */
const LAST_PART = 0.8

/** With their best times, the fastest first */
const timed = (glance: Glance, ids: Iterable<number>, metres = FALLBACK_METRES) =>
  [...ids]
    .flatMap((id) => {
      // No time means no entry, so callers can use seconds without a check. The asking one comes
      // out of namesOf as 你, and fastestTold finds them by that name; changing it there breaks the
      // ranks.
      const seconds = bestOf(glance, id, metres)
      return seconds ? { id, name: namesOf(glance, [id])[0]!, seconds } : []
    })
    .sort((a, b) => a.seconds - b.seconds)

/** Three groups alike in number, by the best 10 km */
const split: Told = (glance, team) => {
  // The whole team is taken here, whatever the question says about women or men, since groups are
  // made for everybody.
  const all = timed(glance, team.members.keys())
  if (all.length < 4) return ['分不了，看得到 10 公里成绩的人太少。', '[做：先一起跑一次 3 公里计时]。']
  // Two groups only where the question says so, in either form of the numeral or as a digit;
  // otherwise three.
  const count = /[两二2]个?组/.test(glance.question) ? 2 : 3
  const length = Math.ceil(all.length / count)
  const names = count === 2 ? ['快组', '慢组'] : ['快组', '中组', '慢组']
  // Members whose time is missing or can't be seen. They are counted but not named, and sent to
  // the slow group for a start.
  const slower = team.members.size - all.length
  return [
    `按10公里最好成绩分${count}组，这样最齐。`,
    ...names.map((name, place) => {
      const own = all.slice(place * length, (place + 1) * length)
      return `${name}（${formatClockDuration(own[0]!.seconds)}–${formatClockDuration(own.at(-1)!.seconds)}）：${own.map((one) => one.name).join('、')}。`
    }),
    ...(slower ? [`还有${slower}人没有看得到的成绩，先跟慢组。`] : []),
  ]
}

/** How fast each group is, by the middle one's best 10 km */
const groupPace: Told = (glance, team) => {
  // A group in which nobody has a visible 10 km is left out rather than shown as empty.
  const of = groupsOf(glance, team).flatMap(({ name, userIds }) => {
    const times = userIds.flatMap((id) => bestOf(glance, id, FALLBACK_METRES) ?? []).sort((a, b) => a - b)
    // With an even number this is the slower of the two in the middle: of four times, index 2, the
    // third fastest. Being a middle and not a mean, it isn't moved by one very slow runner.
    const middle = times[Math.floor(times.length / 2)]
    return middle ? { name, middle } : []
  })
  if (!of.length) return ['各组多快，我这里没有记录。', '[做：到场问一句今天各组跑多快]。']
  // The lookahead picks the last group named in the question: 快组比慢组 is read as 慢组.
  const [wanted] = /[快慢中]组(?!.*[快慢中]组)/.exec(glance.question) ?? []
  const texts = of.map(({ name, middle }) => `${name}${formatClockDuration(middle)}`)
  // A part of the name is enough here, so a group with a longer name that contains 慢组 is found as
  // well.
  const one = wanted ? of.find(({ name }) => name.includes(wanted)) : undefined
  return one
    ? [`${one.name}的人10公里大多跑${formatClockDuration(one.middle)}左右。`, `各组是：${texts.join('，')}。`]
    : [`10公里成绩，${texts.join('，')}左右。`, '慢跑都按说得了整句话的速度，各组差得没这么多。']
}

/** Who runs about as fast */
const alike: Told = (glance, team) => {
  // The asking one is put in by hand because membersAsked may leave them out, as when a man asks
  // which women run like him. The filter then keeps them from being listed twice.
  const all = timed(glance, [
    glance.userId,
    ...membersAsked(glance, team).filter((id) => id !== glance.userId),
  ])
  const own = all.find(({ id }) => id === glance.userId)
  if (!own) return ['你还没有10公里的成绩，我比不出来。', '[做：先跟慢组跑一次]，聊得来的就是你要找的人。']
  // Nearest first, faster or slower alike: against an own 3,000 seconds, 2,960 comes before 3,060.
  // The first gets a sentence with times, the next two are just named.
  const [first, ...more] = all
    .filter((one) => one !== own)
    .sort((a, b) => Math.abs(a.seconds - own.seconds) - Math.abs(b.seconds - own.seconds))
  return first
    ? [
        `跟你最接近的是${first.name}，10公里${formatClockDuration(first.seconds)}，你${formatClockDuration(own.seconds)}。`,
        ...(more.length ? [`其次是${listed(more.slice(0, 2).map(({ name }) => name))}。`] : []),
        '[做：打开和对方的聊天]，点加号约一次慢跑。',
      ]
    : ['队里还没有别人看得到的成绩。', '[做：在「讨论」里问一句谁跟你差不多快]。']
}

/** Whose members run 10 km in about as many seconds */
export const nearestGroup = (glance: Glance, team: Team, seconds: number): string | undefined =>
  groupsOf(glance, team)
    .map(({ name, userIds }) => {
      // The mean here, unlike the middle one in groupPace. Say the groups average 2,700 and 3,300
      // seconds: somebody with 2,950 is 250 off the first and 350 off the second, so the first is
      // returned. A group without times gets Infinity and is filtered out, which leaves undefined
      // when no group has any. On a tie the group listed earlier wins.
      const times = userIds.flatMap((id) => bestOf(glance, id, FALLBACK_METRES) ?? [])
      return { name, off: times.length ? Math.abs(sumOf(times) / times.length - seconds) : Infinity }
    })
    .filter(({ off }) => off < Infinity)
    .sort((one, other) => one.off - other.off)[0]?.name

/** Who has ever run so far in a race or alone */
const haveRun: Told = (glance, team) => {
  // Where no distance is named, having run it is taken to mean the marathon, not the 10 km that
  // other answers fall back on.
  const metres = metresAsked(glance.question) ?? 42_195
  const label = bestEffortDistanceLabel(metres)
  const all = timed(glance, team.members.keys(), metres)
  return [
    all.length
      ? `跑过${label}的有${all.length}人：${listed(all.map(({ name, seconds }) => `${name}（${formatClockDuration(seconds)}）`))}。`
      : `看得到的人里，还没有人跑过${label}。`,
    '没把成绩给队里看的不算在内。',
  ]
}

/** Who has run a race of late, and how fast */
const raced: Told = (glance, team) => {
  // Uses the first time span found in the question, else the last four weeks. Both its end days
  // count as inside.
  const period = timeAsked(glance)[0] ?? lastWeeks(glance, RACE_WEEKS, '最近四周')
  const races = membersAsked(glance, team).flatMap((userId) => {
    const [name = ''] = namesOf(glance, [userId])
    const { activities } = ownOrSeen(glance, { userId, name })
    // One race per person, however many they ran, so the number told is of people and not of
    // races. The last in the list is taken, which is the latest as long as activities are held
    // oldest first.
    const last = activities
      .filter((one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to)
      .map(runOf)
      .filter(isRace)
      .at(-1)
    if (!last) return []
    // The finishing time is worked out from distance and average pace: 10 km at 300 seconds gives
    // 3,000, told as a clock time. If either is missing or zero, the time is left out together
    // with its comma.
    const { distanceKm = 0, paceSecondsPerKm } = last.entry
    const time =
      distanceKm && paceSecondsPerKm ? formatClockDuration(Math.round(distanceKm * paceSecondsPerKm)) : ''
    return `${name}（${dayText(last.day, glance.today)}，${kmText(distanceKm ?? 0)}${time && `，${time}`}）`
  })
  return [
    races.length
      ? `${period.name}有${races.length}人比过赛：${listed(races)}。`
      : `${period.name}没有看得到的比赛。`,
  ]
}
/**
 * The label 最近四周 in raced says the same number in words, so the two have to change together.
 */
const RACE_WEEKS = 4

/** How fast they run on most days, the one in the middle for all */
const usually: Told = (glance, team) => {
  // Seconds per kilometre, sorted upwards, so the first is the fastest and the last the slowest.
  // People for whom usualPace finds nothing are left out of the count as well.
  const paces = membersAsked(glance, team)
    .flatMap((userId) => {
      const isOwn = userId === glance.userId
      // Others' training is used only where the asking one has full sight of it; their own needs
      // no such check.
      if (!isOwn && sightOf(glance.world, glance.userId, userId).training !== 'FULL') return []
      const records = ownOrSeen(glance, { userId, name: '' })
      return usualPace(glance, records, PACE_WEEKS) ?? []
    })
    .sort((one, other) => one - other)
  const middle = paces[Math.floor(paces.length / 2)]
  return middle
    ? [
        `大家平时跑${paceText(middle)}左右，看得到的有${paces.length}人。`,
        `最快的平时${paceText(paces[0])}，最慢的${paceText(paces.at(-1))}。`,
      ]
    : ['大家平时跑多快，我这里没有记录。', '[做：一起慢跑一次]，能聊天就对。']
}

/** Who usually runs within so many seconds of a pace, or faster, leads at it without straining. */
const EASILY = 15
/**
 * Shared by usually and pacers. In pacers it bounds the longest run as well as the usual pace, so
 * that both describe the same weeks.
 */
const PACE_WEEKS = 8

/** 谁能当五分半配速的领跑; null where no pace is named */
const pacers: Told = (glance, team) => {
  const pace = paceNamed(withDigits(glance.question))
  if (!pace) return null
  // With no distance named this is 0, and the test for a long enough run is passed by everybody.
  const km = distanceIn(glance.question) ?? 0
  const able = membersAsked(glance, team).flatMap((id) => {
    // The asking one is looking for somebody else to lead, so they are never proposed themselves.
    if (id === glance.userId || sightOf(glance.world, glance.userId, id).training !== 'FULL') return []
    const [name = ''] = namesOf(glance, [id])
    const mate = { userId: id, name }
    const records = recordsOf(glance, mate)
    const usual = usualPace(glance, records, PACE_WEEKS)
    // Looks at the first open injury alone. Somebody with none, or with one that hasn't stopped
    // their running, still counts as fit.
    const isFit = openInjuries(glance, mate)?.[0]?.status !== 'STOPPED'
    const { from } = lastWeeks(glance, PACE_WEEKS, '')
    // The 0 is for people with no runs in these weeks; Math.max of nothing would be -Infinity.
    const longest = Math.max(
      0,
      ...records.activities.filter((one) => isRun(one) && dayOf(one) >= from).map(kilometresOf),
    )
    // For a pace of 330 seconds, anybody whose usual pace is 345 or faster passes, with no bound
    // on the fast side. The distance may be a fifth over their longest run: for 21 km, 18 is
    // enough (21.6) and 17 isn't (20.4).
    return usual && usual <= pace + EASILY && longest * 1.2 >= km && isFit ? [{ name, usual }] : []
  })
  // Nearest to the pace and not fastest first: at 330, somebody usually at 335 comes before
  // somebody at 300. The second sentence of the answer relies on this order.
  const nearest = able.sort((one, other) => Math.abs(one.usual - pace) - Math.abs(other.usual - pace))
  return nearest.length
    ? [
        `有${nearest.length}人：${listed(nearest.map(({ name, usual }) => `${name}（平时${paceText(usual)}）`))}。`,
        '最前面那个离这个配速最近，带得最稳。',
      ]
    : [`看得到的人里，没有谁平时跑到${paceText(pace)}。`, '[做：慢10到15秒再找人]。']
}

/**
 * Slowest first; ownGroup and groupForMate compare positions in it, so the order matters. A group
 * under another name has position -1.
 */
const RANKS = ['慢组', '中组', '快组']

/** Which one the asking one runs with, or would keep up with */
const ownGroup: Told = (glance, team) => {
  const all = groupsOf(glance, team)
  const own = all.find(({ userIds }) => userIds.includes(glance.userId))
  // Only a group below their own gets a plain yes. If their own group isn't one of the three
  // names, its position is -1 and nothing ranks below it, so the question goes on to the answers
  // below.
  const [asked] = /[快中慢]组/.exec(glance.question) ?? []
  // 我跟慢组行不行
  if (own && asked && asked !== own.name && RANKS.indexOf(asked) < RANKS.indexOf(own.name))
    return [`行，到场直接跟${asked}，不用跟谁说。`, `你分在${own.name}，哪天腿轻了再回去。`]
  const site = figure(glance, 'injury.site')
  // Tested before the milder injury case, so that somebody who has stopped isn't told to jog along
  // when both hold.
  if (own && situations.stopped!(glance))
    return [`哪组都先不跟，${site}还在停练。`, `你分在${own.name}，好了先从慢组回来。`]
  if (own && situations.injured!(glance))
    return [`先跟慢组慢跑，间歇别跟，${site}还没好。`, `你分在${own.name}，连着两周慢跑不疼了再回去。`]
  if (own)
    return [
      `跟${own.name}，你就分在那里。`,
      '跑到后半堂还收得住，连着三次这样，再往上走一组。跟不动就去慢一组，不用跟谁说。',
    ]
  // Without a group of their own, the group nearest by 10 km time decides. If no group has times
  // to compare with, a best under QUICK_SECONDS (2,520, so 41:59 but not 42:00) is enough for the
  // fast group. Everybody else is sent to the slow one.
  const seconds = bestOf(glance, glance.userId, FALLBACK_METRES)
  const near = seconds ? nearestGroup(glance, team, seconds) : undefined
  return near
    ? [`去${near}，那里的人跟你差不多快。`, '[做：拿不准就先跟慢一组]，后半堂想加还来得及。']
    : seconds && seconds < QUICK_SECONDS
      ? [
          `跟得上快组，你跑过${formatClockDuration(seconds)}的 10 公里。`,
          '[做：到场问一句今天跑什么配速]，腿沉就退一组。',
        ]
      : ['先跟慢的那组，后半堂想加还来得及。', '[做：到场问一句今天跑什么配速]。']
}

/** Whose 10 km is nearer to a faster group than to their own */
const moveUp: Told = (glance, team) => {
  const groups = groupsOf(glance, team)
  if (!groups.length) return [`${team.name}没有分组。`]
  // The same averages that nearestGroup works out, kept by name so that the group that fits can be
  // compared with the present one. Infinity stands for a group without times.
  const averages = new Map(
    groups.map(({ name, userIds }) => {
      const times = userIds.flatMap((id) => bestOf(glance, id, FALLBACK_METRES) ?? [])
      return [name, times.length ? sumOf(times) / times.length : Infinity]
    }),
  )
  const ready = groups.flatMap(({ name, userIds }) =>
    timed(glance, userIds).flatMap((one) => {
      const fits = nearestGroup(glance, team, one.seconds)
      // A lower average is a faster group, so only moves upwards are listed. With averages of
      // 2,700 and 3,300, a slow-group runner at 2,900 fits the fast group and is named. A
      // fast-group runner at 3,200 fits the slow one and isn't.
      return fits && averages.get(fits)! < averages.get(name)!
        ? [`${one.name}（${name}，10公里${formatClockDuration(one.seconds)}，够${fits}）`]
        : []
    }),
  )
  return ready.length
    ? [`有${ready.length}人：${listed(ready)}。`, '[做：先让他们试一堂]，连着三堂收得住再换。']
    : ['现在没有，按10公里成绩，大家都在合适的组。']
}

/** Who would fit a mate */
const alikeToMate: Told = (glance, team) => {
  // If several mates are named, the first one counts.
  const [mate] = matesNamed(glance)
  const all = timed(glance, team.members.keys())
  // With no mate named this looks for an undefined id and finds nobody; the next line then returns
  // null before the result is used.
  const theirs = all.find(({ id }) => id === mate?.userId)
  if (!mate) return null
  if (!theirs) return [`比不出来，${mate.name}没有看得到的10公里成绩。`, '[做：让他先跟慢组跑一次]。']
  const near = all
    .filter((one) => one !== theirs)
    .sort((a, b) => Math.abs(a.seconds - theirs.seconds) - Math.abs(b.seconds - theirs.seconds))
    .slice(0, 3)
  return [
    `跟${mate.name}最接近的是${near[0]?.name}，10公里${formatClockDuration(near[0]!.seconds)}，${mate.name}${formatClockDuration(theirs.seconds)}。`,
    `其次是${listed(near.slice(1).map(({ name }) => name))}。`,
  ]
}

/** Into which group a mate belongs, and whether it is the one that is asked of */
const groupForMate: Told = (glance, team) => {
  const [mate] = matesNamed(glance)
  if (!mate) return null
  const seconds = bestOf(glance, mate.userId, FALLBACK_METRES)
  // Undefined where the mate is in no group yet; the texts below then leave out the part about the
  // present group.
  const now = groupsOf(glance, team).find(({ userIds }) => userIds.includes(mate.userId))?.name
  const fits = seconds && nearestGroup(glance, team, seconds)
  if (!fits)
    return [
      `说不准，${mate.name}没有看得到的10公里成绩。`,
      `${now ? `现在在${now}，` : ''}[做：先让他试一堂]。`,
    ]
  // For leading, one step down in RANKS: somebody who fits 快组 (2) leads 中组 (1). Math.max keeps 慢组
  // at 0, and a group name not in RANKS ends there too.
  const [asked] = /[快中慢]组/.exec(glance.question) ?? []
  const facts = `${mate.name}10公里${formatClockDuration(seconds)}，跟${fits}的人最接近${now ? `，现在在${now}` : ''}。`
  // Who leads runs easily what is hard for all others.
  if (!asked && /带/.test(glance.question))
    return [`带${RANKS[Math.max(0, RANKS.indexOf(fits) - 1)]}，比自己慢一组，才有力气回头等人。`, facts]
  if (!asked) return [`放${fits}。`, facts]
  // A yes needs the asked group to be exactly the one that fits. The trial session is suggested
  // only if the mate isn't already in that group.
  return asked === fits
    ? [`行，${facts}`, ...(now === asked ? [] : ['[做：先让他试一堂]，试完再定。'])]
    : [`先别，${facts}`, '[做：连着三堂收得住，再往上走]。']
}

/**
 * The keys are the names by which a script asks for a teller, so renaming one cuts it off from its
 * script. The functions behind them can be renamed freely.
 */
export const teamSpeedTellers = ofTeam({
  mateAlike: alikeToMate,
  mateWhichGroup: groupForMate,
  teamFastest: fastestTold,
  teamSplit: split,
  teamAlike: alike,
  teamHaveRun: haveRun,
  teamGroupPace: groupPace,
  ownGroup,
  teamMoveUp: moveUp,
  teamPacers: pacers,
  teamRaced: raced,
  teamUsualPace: usually,
})
