/*
 * Answers questions about the people of a team: who is in it, who comes, who came and how often,
 * who is hurt, who asks to join and who may change things. Each teller gets the glance and a team
 * and gives lines of text, or null where it has nothing to say. Those about a coming session go
 * through ofSession, which finds it and deals with the cases where there is none. Those about past
 * sessions count somebody as there if he had signed up and a run of his on that day can be seen.
 * What the asking one may not see is left out of such counts, which is why many sentences say 看得到.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { injuriesOf } from '../../body/injuries.ts'
import { teamInjuries } from '../../body/team-health.ts'
import { runOf, type Glance } from '../../figures/glance.ts'
import { periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { dayText, paceText, shortNumber } from '../../figures/words.ts'
import { people, zoneOf } from '../../people.ts'
import { sightOf } from '../../sight/sight.ts'
import { requestsTo } from '../../teams/joining.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { keepersOf, looksAfter, sizeOf, teams, teamsOf, type Team } from '../../teams/teams.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { openInjuries, siteOf } from './mate-body.ts'
import { ASKS_PLACE, nextOfTeam, whereText } from './next-of-team.ts'
import { kmText } from './records.ts'
import { ownRecords } from './runs.ts'
import { amountIn, ownOrSeen } from './seen.ts'
import { matesNamed, type Mate } from './who.ts'
import { nearestGroup } from './team-speed.ts'
import { groupsOf, listed, membersAsked, namesOf, ofTeam, type Told } from './team.ts'
import type { Tellers } from './tellers.ts'

/** Who is in the team, who comes, and who came */

/** The team's next session, or the one on the day that is asked of */
type OfSession = (
  glance: Glance,
  found: NonNullable<ReturnType<typeof nextOfTeam>>,
  what: string,
  team: Team,
) => string[]
/**
 * Wraps an answer about one session so that it needn't care whether there is one. The inner
 * function is called only if a session was found for what was asked; else the reader hears that
 * none stands in the calendar, or which is the next.
 */
const ofSession = (tell: OfSession) => (glance: Glance, team: Team) => {
  const found = nextOfTeam(glance, team)
  if (!found) return [`${team.name}往后四周没有排团课。`]
  const what = `${dayText(found.day, glance.today)}的「${found.session.details?.name}」`
  // missed holds the time that was asked for but has no session. A single day is put as a day, a
  // longer time by its name, and the session that was found is offered as the next one.
  return found.missed
    ? [
        `${found.missed.of === 'day' ? dayText(found.missed.from, glance.today) : found.missed.name}没有团课，下一次是${what}。`,
      ]
    : tell(glance, found, what, team)
}

/**
 * Kept apart from its wrapped form because comesThen, which already has the session at hand, calls
 * it too.
 */
const away: OfSession = (glance, { session }, what) => {
  const out = namesOf(glance, session.declinedUsers ?? [])
  return [
    out.length ? `${what}说了不来的：${listed(out)}。` : `${what}还没有人说不来。`,
    `现在算来的有${session.engagedUsers?.length ?? 0}人。`,
  ]
}
const staysAway = ofSession(away)

const comesThen = ofSession((glance, found, what, team) => {
  // "Who doesn't come" has to be caught first, since the patterns below would take it for a
  // question about who comes.
  if (/不[来去参]|请假|缺/.test(glance.question)) return away(glance, found, what, team)
  const { session } = found
  // 有我 asks about oneself, but 有我认识的 and 有我们 don't, hence the words that may not follow.
  if (/有(没有)?我(?!认识|熟|[们的])|我报/.test(glance.question))
    return [
      session.engagedUsers?.includes(glance.userId)
        ? `有你，${what}你报了名。`
        : `没有你，${what}你还没报名。`,
    ]
  // Both lists are cut down to the members that the question is about, so the numbers below are of
  // these and not of all who signed up.
  const asked = new Set(membersAsked(glance, team))
  const [coming, out] = [session.engagedUsers, session.declinedUsers].map((ids) =>
    namesOf(
      glance,
      (ids ?? []).filter((id) => asked.has(id)),
    ),
  )
  // Who asks for the whole list gets every name joined, without going through listed. A single
  // name is left to the plain sentence below.
  if (coming!.length > 1 && /有谁|都是谁|哪些|名单|全部/.test(glance.question))
    return [`${coming!.join('、')}。`, `${what}一共${coming!.length}人参加。`]
  return [
    coming!.length ? `${what}有${coming!.length}人参加：${listed(coming!)}。` : `${what}还没有人报名。`,
    ...(out!.length ? [`说了不来的：${listed(out!)}。`] : []),
    // 周日去哪跑 几个人来
    ...(ASKS_PLACE.test(glance.question) || /去哪|几点/.test(glance.question)
      ? [`${whereText(found, glance.question)}。`]
      : []),
  ]
})

/** 上周日几个人来, 周三去了几个人; 周三晚上几个人来 is of the next one. */
const IS_OVER = /上(?=一?个?[周次回堂节])|昨|前天|[来去到]了|没[来去到]|出勤/
/**
 * Only together with a weekday, and without a word for the past, does this make a question one
 * about a coming session; see isAhead.
 */
const ASKS_WHO_COMES = /谁(都|会|要|能|想)?[来去]|[几多少]+个?人(会|要|能)?[来去]|[来去](几|多少)个?人/
const WEEKDAY = /周[一二三四五六日天]/

/** 周三几个人来 on the Wednesday itself is of this evening. */
function onThisDay(glance: Glance): Glance {
  // On a Wednesday 周三几个人来 becomes 今天几个人来, while 下周三 and 下个周三 stay as they are. 周天 is made 周日
  // first, so that the name of the day is found on a Sunday too.
  const today = weekdayName(glance.today)
  return {
    ...glance,
    question: glance.question.replace('周天', '周日').replace(new RegExp(`(?<!下个?)${today}`), '今天'),
  }
}

/**
 * A word for the past sends the question to lastSession. That one may send it on to comesAhead,
 * but never back here, so the two can't call each other without end.
 */
const comes: Told = (glance, team) => (IS_OVER.test(glance.question) ? lastSession : comesAhead)(glance, team)

const comesAhead: Told = (glance, team) => comesThen(onThisDay(glance), team)

/** 周三跑团谁去 */
const isAhead = ({ question }: Glance) =>
  WEEKDAY.test(question) && ASKS_WHO_COMES.test(question) && !IS_OVER.test(question)

/** How many will eat or drink */
const meals = ofSession((_, { session }, what) => {
  // One portion for each who signed up. Nobody having signed up gives 0, and the advice for two
  // more still stands.
  const count = session.engagedUsers?.length ?? 0
  return [`${count}份，${what}报了${count}人。`, '多备两份，总有没报名就来的。']
})

const unanswered: Told = (glance, team) =>
  ofSession((_, { session }, what) => {
    // Yes and no both count as an answer. Whoever of the members is in neither list is still open.
    const known = new Set([...(session.engagedUsers ?? []), ...(session.declinedUsers ?? [])])
    const open = namesOf(
      glance,
      [...team.members.keys()].filter((id) => !known.has(id)),
    )
    return [
      open.length ? `${what}还没说来不来的有${open.length}人：${listed(open)}。` : `${what}人人都说过了。`,
    ]
  })(glance, team)

const groups: Told = (glance, team) => {
  const { question, userId } = glance
  const all = groupsOf(glance, team)
  if (!all.length) return [`${team.name}没有分组，大家练一样的。`]
  const [wanted] = /[快慢中]组/.exec(question) ?? []
  // 跟我 or 同组 asks for one's own group and wins over a group that is named. If the asking one is in
  // none, or no name fits, group stays empty and all groups are listed.
  const group = /[跟和]我|我[跟和]谁|同组/.test(question)
    ? all.find(({ userIds }) => userIds.includes(userId))
    : wanted && all.find(({ name }) => name.includes(wanted))
  return group
    ? [`${group.name}有${group.names.length}人：${listed(group.names)}。`]
    : [
        `分${all.length}组：${all.map(({ name, names }) => `${name}${names.length}人`).join('，')}。`,
        ...all.map(({ name, names }) => `${name}：${listed(names)}。`),
      ]
}

/** Only who looks after the team sees who asks to join. */
const asksToJoin: Told = ({ world, userId }, team) => {
  // Has to stand before the requests are read, so that a plain member learns neither names nor how
  // many they are.
  if (!looksAfter(team, userId)) return ['入队申请只有群主和管理员看得到。']
  // Requests without a name drop out here, and so the number told is that of the names.
  const names = requestsTo(world, team.id).flatMap(({ requesterName }) => requesterName ?? [])
  return names.length
    ? [
        `有${names.length}个人申请加入${team.name}：${listed(names)}。`,
        '[做：在「群组」里打开你的队，点「成员」]，同意或者婉拒。',
      ]
    : [`现在没有人申请加入${team.name}。`]
}

/** Seconds over 10 km from what somebody writes of themselves: 5 公里 23 分 */
function tenKmTold(intro: string): { text: string; seconds: number } | null {
  // Needs 3, 5 or 10 公里 followed by minutes of two digits. Anything else gives null, which the
  // caller reads as "didn't write how fast".
  const [text, km, minutes] = /(3|5|10) ?公里 ?(\d\d) ?分/.exec(intro) ?? []
  // 5 公里 23 分 is 1380 seconds. Twice the distance makes 1380 × 2 to the power of 1.06, about 2877
  // seconds or nearly 48 minutes over 10 km. Seconds behind the minutes aren't read.
  return text ? { text, seconds: Number(minutes) * 60 * (10 / Number(km)) ** FATIGUE } : null
}
/** Twice as far takes so much more than twice as long. */
const FATIGUE = 1.06
/**
 * The position in this list is the position among the requests: 第一 is 0 and 第四 is 3.
 */
const PLACES = ['一', '二', '三', '四']

/** How fast those run who ask to join, as they say themselves, and into which group they would go */
const joiners: Told = (glance, team) => {
  const { world, userId, question } = glance
  if (!looksAfter(team, userId)) return ['入队申请只有群主和管理员看得到。']
  const all = requestsTo(world, team.id)
  if (!all.length) return [`现在没有人申请加入${team.name}。`]
  const [, place = ''] = /第([一二三四])/.exec(question) ?? []
  const named = all.filter(({ requesterName }) => requesterName && question.includes(requesterName))
  // A name in the question wins, then 第几个, then all. Without a place indexOf gives -1, there is no
  // request at that position, and the whole list is taken; a place beyond the end does the same.
  // The result is one request or a list, which is why it is wrapped and flattened below.
  const meant = named.length ? named : (all[PLACES.indexOf(place)] ?? all)
  const told = [meant].flat().map(({ requesterName, intro }) => {
    const level = tenKmTold(intro ?? '')
    const group = level && nearestGroup(glance, team, level.seconds)
    // Who only asks for the group gets just that, without the time it was worked out from.
    if (group && /[哪放].{0,3}组/.test(question)) return `${requesterName}放${group}`
    return level
      ? `${requesterName}${level.text}${group ? `，放${group}` : ''}`
      : `${requesterName}没写多快，先放慢组`
  })
  // The words of those who ask are quoted in full, so that the reader can judge the estimate for
  // himself.
  const intros = [meant].flat().map(({ requesterName, intro }) => `${requesterName}写的：${intro}`)
  return [`${told.join('；')}。`, ...intros, '成绩是自己写的，第一次先跟慢一组，看一堂再定。']
}

/** Who can lead in the place of the asking one */
const standIn: Told = (glance, team) => {
  const { world, userId } = glance
  const others = keepersOf(world, team).filter((keeper) => keeper.userId !== userId)
  const next = nextOfTeam(glance, team)
  const coming = next?.session.engagedUsers ?? []
  // Another keeper who has signed up for that session is best, as he will be there anyway; failing
  // that, the first other keeper is named.
  const helper = others.find((keeper) => coming.includes(keeper.userId)) ?? others[0]
  // Who leads nobody only stays away.
  if (!looksAfter(team, userId)) return null
  // With no other keeper it can't be handed over in the app, so only advice for finding somebody
  // remains.
  if (!helper)
    return ['找一个跑得稳、每次都来的人带，路线走熟的那条。', '[做：今晚就把时间、地点和折返点发给他]。']
  return [
    `交给${helper.name}，${helper.role === 'OWNER' ? '队长' : '管理员'}也改得了团课。`,
    '你病着或者有伤就别跑，也别去站着吹风。少你一次，队散不了。',
    '[做：现在就发一句，把路线和折返点说清楚]。',
  ]
}

type Injury = ReturnType<typeof injuriesOf>[number]
/** Who mustn't run comes first, then who hurts more. */
const weightOf = ({ status, painScore }: Injury) => (status === 'STOPPED' ? 100 : 0) + (painScore ?? 0)
/**
 * The site is written in parts with ' · ' between them; only the first part is said.
 */
const inWords = ({ bodySite, status }: Injury) => `${bodySite.split(' · ')[0]}，${injuryStatusLabel(status)}`

const inSite = ({ name, bodySite }: { name: string; bodySite: string }) =>
  `${name}（${bodySite.split(' · ')[0]}）`
/**
 * The sites that a question can name. The first one found is compared with the whole site of each
 * injury, its later parts included.
 */
const SITES = /膝|小腿|跟腱|脚踝|足底|大腿|髋|腰/
const isHurt: Told = (glance, team) => {
  const { world, userId, today } = glance
  // Only a question about those who come, or who are "in there", is narrowed to the next session.
  // All others are about the whole team.
  const next = /要来|来的|去的|会[来去]|报了?名的|参加的|^(那|这)?里面/.test(glance.question)
    ? nextOfTeam(glance, team)
    : undefined
  // An empty list of sign-ups is treated like none, and the answer is then about all members
  // instead of about nobody.
  const coming = next?.session.engagedUsers?.length ? next.session.engagedUsers : null
  // The asking one is left out, and so is everybody whose injuries he may not see. The sentences
  // below therefore speak of those who can be seen, not of the team.
  const others = [...team.members.keys()].filter(
    (id) => id !== userId && (!coming || coming.includes(id)) && sightOf(world, userId, id).injuries,
  )
  const hurt = others
    .flatMap((id) => {
      // Each person is in the list once, with the first injury that isn't RECOVERED. Whoever has
      // none drops out.
      const [worst] = injuriesOf(world, id).filter(({ status }) => status !== 'RECOVERED')
      return worst ? { name: people(world).get(id)!.nickname, ...worst } : []
    })
    .sort((one, other) => weightOf(other) - weightOf(one))
  // The list is sorted with the heaviest first. STOPPED adds 100 to the pain score, so somebody
  // stopped with pain 2 weighs 102 and comes before somebody who still runs with pain 8.
  const [worst] = hurt
  // 有几个人在停练
  const stopped = hurt.filter(({ status }) => status === 'STOPPED')
  // Those who have stopped are told first; the rest of the hurt follow only if there are any.
  if (/停练|停跑/.test(glance.question))
    return [
      stopped.length
        ? `看得到的有${stopped.length}人在停练：${listed(stopped.map(inSite))}。`
        : `看得到的队友里没有人在停练。`,
      ...(hurt.length > stopped.length
        ? [`减着量练的：${listed(hurt.filter((one) => !stopped.includes(one)).map(inSite))}。`]
        : []),
    ]
  // Without anybody hurt worst is undefined, and the question falls through to the last answer,
  // which says so.
  if (worst && /最(重|严重|厉害)|(严重|厉害)[吗么不]/.test(glance.question))
    return [`看得到的人里${worst.name}最重，${inWords(worst)}。`]
  // 有没有跟我一样小腿伤的
  const [site] = SITES.exec(glance.question) ?? []
  // Answers only the "no". If somebody is hurt at that site, the lists below name the sites
  // anyway.
  if (site && !hurt.some(({ bodySite }) => bodySite.includes(site)))
    return [
      `没有，看得到的人里没人伤在${site}。`,
      ...(hurt.length
        ? [`带着伤的有：${hurt.map((one) => `${one.name}（${inWords(one)}）`).join('、')}。`]
        : []),
    ]
  // 都伤哪了
  if (worst && /伤(在|到)?了?哪|哪里|哪儿|什么伤|啥伤/.test(glance.question))
    return [`${hurt.map((one) => `${one.name}${inWords(one)}`).join('；')}。`]
  return [
    hurt.length
      ? `看得到的有${hurt.length}人带着伤：${hurt.map((one) => `${one.name}（${inWords(one)}）`).join('、')}。`
      : `${coming ? `${dayText(next!.day, today)}报了名的` : '看得到的队员'}里，没有人带着伤。`,
    '不愿意给队里看的，我也看不到。[做：团课前问一圈哪里不舒服]。',
  ]
}

/** The longest run lately that a race asks for, by its metres */
const LONG_ENOUGH = [
  [42_195, 28, '全马'],
  [0, 14, '半马'],
] as const

/** 谁适合跑三月的半马 */
const readyFor: Told = (glance, team) => {
  // 马拉松 counts as the full distance unless 半 stands somewhere in the question. A question that
  // names no distance is taken for a half.
  const metres = /全马|全程|马拉松/.test(glance.question) && !/半/.test(glance.question) ? 42_195 : 21_097
  // The rows go from long to short and the last begins at 0, so one is always found: 42195 gives
  // 28 km, 21097 gives 14 km.
  const [, least, race] = LONG_ENOUGH.find(([from]) => metres >= from)!
  // 56 days are the eight weeks that the sentences speak of.
  const from = shiftDateKey(glance.today, -56)
  const ready = membersAsked(glance, team).flatMap((userId) => {
    const [name = ''] = namesOf(glance, [userId])
    const runs = ownOrSeen(glance, { userId, name }).activities.filter(
      (one) => isRun(one) && dayOf(one) >= from,
    )
    const isHurt = userId !== glance.userId && openInjuries(glance, { userId, name })?.length
    // Without any run the longest is 0, which is below both limits, so somebody whose runs can't
    // be seen is never called ready.
    return !isHurt && Math.max(0, ...runs.map(kilometresOf)) >= least ? [name] : []
  })
  return [
    ready.length
      ? `最近八周长跑过${least}公里、又没伤的有${ready.length}人，够跑${race}：${listed(ready)}。`
      : `看得到的人里，最近八周还没有谁长跑过${least}公里。`,
    '差一点的，每周长跑加一两公里，六到八周也够得着。',
  ]
}

/** By how much more than lately somebody gets through, if they take it slowly */
const REACH = 1.5

/** Whom of those who come the session is too long for, or who is hurt */
const tooFar = ofSession((glance, { session }, what) => {
  // A distance in the question goes before the one in the session's description. Neither need be
  // there, and km is then empty.
  const km = distanceIn(glance.question) ?? distanceIn(session.details?.description ?? '')
  const from = shiftDateKey(glance.today, -56)
  const coming = (session.engagedUsers ?? []).map((userId) => {
    const [name = ''] = namesOf(glance, [userId])
    const records = ownOrSeen(glance, { userId, name })
    const runs = records.activities.filter((one) => isRun(one) && dayOf(one) >= from)
    const [worst] = openInjuries(glance, { userId, name }) ?? []
    // Keeps the longest single run of the eight weeks, not their sum, and 0 where no run can be
    // seen.
    return { name, worst, km: Math.max(0, ...runs.map(kilometresOf)) }
  })
  // Whoever has an open injury is named whatever the distance, and is then kept out of the list of
  // those who run too short.
  const hurt = coming.flatMap(({ name, worst }) => (worst ? `${name}（${siteOf(worst)}还没好）` : []))
  // Longest run times 1.5 is what is trusted to somebody. With 10 km behind him 15 still passes
  // and 16 doesn't. A longest run of 0 tells nothing about the runner, so he isn't listed. The
  // shortest comes first.
  const short = coming
    .filter((one) => km && !one.worst && one.km && one.km * REACH < km)
    .sort((one, other) => one.km - other.km)
    .map((one) => `${one.name}（最长${shortNumber(one.km)}）`)
  const all = [...hurt, ...short]
  // Without a distance only injuries can be judged, and with none of these either there is nothing
  // to say.
  if (!km && !all.length) return [`${what}多长没写，看不出谁吃力。`]
  // In the second answer km is certain to be there, since its absence together with an empty list
  // has returned above. For 15 km it says that all have lately run more than 10.
  return all.length
    ? [
        `有${all.length}人会吃力：${listed(all)}。`,
        `${what}${km ? `${shortNumber(km)}公里，` : '，'}[做：让他们半路折返]，有伤的疼过3分就停。`,
      ]
    : [`都跟得下来，报了名的人最近都跑过${shortNumber(km! / REACH)}公里以上。`, '慢组按能聊天的速度跑。']
})

/** Of those whose run the asking one sees */
const quickestOn = (glance: Glance, ids: readonly number[], day: string) =>
  ids
    .flatMap((userId) => {
      // Only the first run found on that day counts for each. Who has none, or one without a pace,
      // drops out; if all do, the result is undefined.
      const [name = ''] = namesOf(glance, [userId])
      const records = ownOrSeen(glance, { userId, name })
      const run = records.activities.find((one) => isRun(one) && dayOf(one) === day)
      const pace = run && runOf(run).entry.paceSecondsPerKm
      return pace ? { name, pace } : []
    })
    .sort((one, other) => one.pace - other.pace)[0]

/** 这周谁没来 on a Monday: the week's first session is still to come, and the last one was before it. */
function noneYet(glance: Glance, team: Team, { name }: Period): string[] {
  // The time asked for is taken out of the question, so that lastSession looks back over its usual
  // four weeks instead of finding the same empty week again. Of its answer only the first sentence
  // is kept.
  const question = withoutPeriods(glance.question, glance.today)
  const next = nextOfTeam({ ...glance, question: '' }, team)
  const ahead = next ? `，下一次是${dayText(next.day, glance.today)}的「${next.session.details?.name}」` : ''
  return [`${name}还没有团课${ahead}。`, ...(lastSession({ ...glance, question }, team) ?? []).slice(0, 1)]
}

/**
 * 上上次 and its like take the last session but one.
 */
const BEFORE_LAST = /上上一?[次回堂节]|再[上前]一?[次回堂节]/

/** How the last session went */
const lastSession: Told = (glance, team) => {
  // The question reached the past by mistake: a weekday and "who comes" without any word for the
  // past is about the session ahead.
  if (isAhead(glance)) return comesAhead(glance, team)
  const { world, today, question } = glance
  // Of the times named only one that has begun can hold a past session. Without any the last 28
  // days are searched.
  const [period] = periodsIn(question, today).filter(({ from }) => from <= today)
  const { from, to } = period ?? { from: shiftDateKey(today, -28), to: today }
  // This evening's session has been missed by nobody yet.
  const clock = zonedTimeOfDay(glance.now, zoneOf(world, glance.userId))
  // The end is cut to today, and a session of today counts only if its time is before the clock
  // where the asking one lives. One without a time counts as over, because an empty text sorts
  // before any clock. For 上上次 the last but one is taken, which is undefined if there is just one.
  const last = sessionsOfTeam(world, team, from, to < today ? to : today)
    .filter(({ date, details }) => date.slice(0, 10) < today || (details?.scheduledTime ?? '') < clock)
    .sort((one, other) => one.date.localeCompare(other.date))
    .at(BEFORE_LAST.test(question) ? -2 : -1)
  // 周三去了几个人 on the Wednesday, before they meet
  const isOfWeekBefore = !last && period?.from === today && WEEKDAY.test(question) && !/上周/.test(question)
  // 周三去了几个人 is asked again as 上周三去了几个人. The second round has 上周 in it, so this can happen only
  // once.
  if (isOfWeekBefore) return lastSession({ ...glance, question: question.replace(WEEKDAY, '上$&') }, team)
  // If the time asked for still goes on, "not yet" is the right word and the next session is
  // named; a time that is over simply has no record.
  if (!last)
    return period && to >= today
      ? noneYet(glance, team, period)
      : [`${period?.name ?? '最近四周'}没有团课的记录。`]
  const day = last.date.slice(0, 10)
  // 上次团课我跑得咋样
  const own =
    /我(?!们)/.test(question) && !question.includes('谁')
      ? ownRecords(glance).activities.find((one) => isRun(one) && dayOf(one) === day)
      : undefined
  // Set only if he asks about himself, without 谁, and has a run on that day. Otherwise the answer
  // is about all.
  if (own) {
    // Pace and heart rate may be missing; the filter below drops them, so no empty piece gets into
    // the sentence.
    const { paceSecondsPerKm, heartRate } = runOf(own).entry
    const facts = [
      kmText(kilometresOf(own)),
      paceSecondsPerKm && `平均${paceText(paceSecondsPerKm)}`,
      heartRate && `心率${Math.round(heartRate)}`,
    ].filter(Boolean)
    // Who hadn't signed up ran by himself.
    if (!last.engagedUsers?.includes(glance.userId))
      return [`${dayText(day, today)}的「${last.details?.name}」你没报名，那天自己跑了${facts.join('，')}。`]
    return [
      `你${dayText(day, today)}的「${last.details?.name}」跑了${facts.join('，')}。`,
      '跟上一次同样的课比，[做：打开那次跑步看分段]。',
    ]
  }
  const ids = last.engagedUsers ?? []
  // Out of those who signed up, these have a run on that day that the asking one can see.
  const names = ids.flatMap((id) => {
    const own = ownOrSeen(glance, { userId: id, name: '' })
    return amountIn(own, { from: day, to: day }).runs ? namesOf(glance, [id]) : []
  })
  // Signed up, but no run to be seen. That may also be somebody who doesn't show his runs, so the
  // sentence says 没看到跑的 and not that they stayed away.
  const missing = namesOf(glance, ids).filter((name) => !names.includes(name))
  // 上次团课谁跑得最快
  const fastest = /谁.*(快|好)|(快|好)的(是|有)?谁/.test(question) ? quickestOn(glance, ids, day) : undefined
  // If nobody's pace can be seen there is no fastest, and the question goes on to the general
  // answer.
  if (fastest)
    return [
      `${dayText(day, today)}的「${last.details?.name}」，${fastest.name}平均最快，${paceText(fastest.pace)}。`,
      '稳不稳要看每组，[做：打开那次跑步看分段]。',
    ]
  if (/没来|没跑|没到|缺/.test(question))
    return [
      missing.length
        ? `${dayText(day, today)}的「${last.details?.name}」报了名没看到跑的：${listed(missing)}。`
        : `${dayText(day, today)}的「${last.details?.name}」报了名的都跑了。`,
    ]
  return [
    `${dayText(day, today)}的「${last.details?.name}」报名${ids.length}人，看得到${names.length}人跑了。`,
    ...(names.length ? [`${listed(names)}。`] : []),
    '每个人跑成什么样，[做：在「群组」里打开你的队，点「计划」里的那堂课]。',
  ]
}

/** How often somebody was there */
function attendance(glance: Glance, team: Team, { userId, name: who }: Mate): string[] {
  const { world, today } = glance
  const [asked, other] = periodsIn(glance.question, today)
  // From 27 days back up to today makes 28 days, the four weeks of the name.
  const { from, to, name } = asked ?? { from: shiftDateKey(today, -27), to: today, name: '最近四周' }
  const past = sessionsOfTeam(world, team, from, to < today ? to : today)
    .map(({ date, engagedUsers }) => ({ day: date.slice(0, 10), isIn: engagedUsers?.includes(userId) }))
    .sort((one, other) => one.day.localeCompare(other.day))
  if (!past.length) return [`${name}没有团课的记录。`]
  const records = ownOrSeen(glance, { userId, name: who })
  // Signing up isn't enough, nor is a run on that day alone: both are needed for a session to
  // count.
  const there = past.filter(({ day, isIn }) => isIn && amountIn(records, { from: day, to: day }).runs)
  // past is sorted by day, so the last entry is the latest one. It exists wherever the sentence
  // below uses it.
  const last = there.at(-1)
  if (other && glance.question.includes('比')) {
    // For a comparison of two times the function calls itself with just the name of the second as
    // the question, and puts that first sentence behind its own number. The new question has no 比
    // in it, so it ends there.
    const [before = ''] = attendance({ ...glance, question: other.name }, team, { userId, name: who })
    return [`${name}${there.length}次，${before}`]
  }
  return [
    there.length
      ? `${name}${past.length}次团课${who}去了${there.length}次，上次是${dayText(last!.day, today)}。`
      : `${name}的${past.length}次团课，没有${who}跑完的记录。`,
  ]
}
/** How often each was there */
function countedIn(glance: Glance, team: Team) {
  // Shared by counts and most, so that both go by the same time, the same sessions and the same
  // people.
  const { world, userId: asking, today } = glance
  const { from, to, name } = periodsIn(glance.question, today)[0] ?? {
    from: shiftDateKey(today, -27),
    to: today,
    name: '最近四周',
  }
  const days = sessionsOfTeam(world, team, from, to < today ? to : today)
  // Members whose training the asking one can't see in full are left out. They would otherwise
  // stand there with 0 times, as if they had never come.
  const counted = membersAsked(glance, team)
    .filter((id) => id === asking || sightOf(world, asking, id).training === 'FULL')
    .map((userId) => {
      const [who = ''] = namesOf(glance, [userId])
      const records = ownOrSeen(glance, { userId, name: who })
      const times = days.filter(({ date, engagedUsers }) => {
        const day = date.slice(0, 10)
        return engagedUsers?.includes(userId) && amountIn(records, { from: day, to: day }).runs
      }).length
      return { who, times }
    })
  return { name, days, counted }
}

/** 大家这个月各来了几次 */
const counts: Told = (glance, team) => {
  const { name, days, counted } = countedIn(glance, team)
  // Sorting here also orders the groups below, as a Set keeps the order in which its values first
  // came.
  const came = counted.filter(({ times }) => times).sort((one, other) => other.times - one.times)
  if (!days.length || !came.length) return [`${name}还没有看得到的出勤。`]
  // Puts all with the same number together: 3, 3 and 1 times become 「3次：…、…；1次：…」.
  const byTimes = [...new Set(came.map(({ times }) => times))].map((times) => {
    const names = came.flatMap((one) => (one.times === times ? one.who : []))
    return `${times}次：${names.join('、')}`
  })
  // Only members whose training is visible can be in this list, because countedIn has dropped the
  // others.
  const missing = counted.flatMap(({ who, times }) => (times ? [] : who))
  return [
    `${name}${days.length}次团课，${byTimes.join('；')}。`,
    ...(missing.length ? [`一次没来的：${listed(missing)}。`] : []),
  ]
}

/** Who was there most often, or least */
const most: Told = (glance, team) => {
  const isLeast = /最少|最不/.test(glance.question)
  const { name, days, counted: all } = countedIn(glance, team)
  if (/出勤率|平均/.test(glance.question) && days.length && all.length) {
    // With 2, 1, 1 and 0 times over 2 sessions the sum is 4, so 2 people came on average, which is
    // 50% of the 4. The check above keeps both divisors from being 0.
    const came = sumOf(all.map(({ times }) => times)) / days.length
    return [
      `${name}平均一次来${Math.round(came)}人，看得到的${all.length}人里占${Math.round((100 * came) / all.length)}%。`,
      `一共办了${days.length}次团课。`,
    ]
  }
  const counted = all.sort((one, other) => (isLeast ? one.times - other.times : other.times - one.times))
  const [first] = counted
  // All who share the first place are named, not just the one who happens to be sorted first.
  const named = counted.filter(({ times }) => times === first?.times).map(({ who }) => who)
  // 0 times is a fair answer to "who least", but not to "who most", where it means that nothing
  // was seen.
  return first && days.length && (first.times || isLeast)
    ? [
        `${name}来得最${isLeast ? '少' : '多'}的是${listed(named)}，${first.times}次。`,
        `一共办了${days.length}次团课。`,
      ]
    : [`${name}还没有看得到的出勤。`]
}

/** 谁一直不来团课 */
const neverCame: Told = (glance, team) => {
  const { from, to, name } = periodsIn(glance.question, glance.today)[0] ?? {
    from: shiftDateKey(glance.today, -27),
    to: glance.today,
    name: '最近四周',
  }
  // Today's session is left out, as one can still sign up for it.
  const days = sessionsOfTeam(glance.world, team, from, to < glance.today ? to : glance.today).filter(
    ({ date }) => date.slice(0, 10) < glance.today,
  )
  if (!days.length) return [`${name}没有团课的记录。`]
  // Goes by sign-ups and not by runs, unlike the counts above. It needs no sight of anybody's
  // training and therefore covers every member asked about.
  const missing = membersAsked(glance, team).filter(
    (id) => !days.some(({ engagedUsers }) => engagedUsers?.includes(id)),
  )
  return missing.length
    ? [
        `${name}${days.length}次团课一次没报的有${missing.length}人：${listed(namesOf(glance, missing))}。`,
        '有的是伤了，[做：私下问一句最近怎么样]，别催。',
      ]
    : [`没有，${name}${days.length}次团课，人人都报过名。`]
}

/**
 * 你 is put where a mate's name would stand, so one function writes both sentences.
 */
const ownAttendance: Told = (glance, team) => attendance(glance, team, { userId: glance.userId, name: '你' })
const mateAttendance: Told = (glance, team) => {
  const [mate] = matesNamed(glance)
  // Without a name that is known there is nobody to count for, hence null.
  return mate ? attendance(glance, team, mate) : null
}

const mayEdit: Told = (glance, team) => {
  // Without 我能 or the like it is asked in general who may edit, and the answer doesn't depend on
  // who asks.
  if (!/我(自己)?(能|可以|有|改|是)/.test(glance.question))
    return [
      '管理员能改，普通队员改不了。',
      '谁是管理员，打开你的队，在「成员」里看得到；要加一个，也在那里设。',
    ]
  return looksAfter(team, glance.userId)
    ? ['能，打开那堂团课点「编辑」就行。', '存了以后，报了名的人会一起看到。']
    : ['不能，群主和管理员才能改。', '[做：在「讨论」里说一声想改到几点]，去不了就点「不参加」。']
}

const size: Told = (glance, team) => {
  // If the question narrows the members down, their number is told beside that of the whole team;
  // else sizeOf gives the number.
  const known = membersAsked(glance, team).length
  return known < team.members.size
    ? [`${known}个，看得到的${team.members.size}个人里。`]
    : [`${team.name}现在有${sizeOf(team)}个人。`]
}

/** Only of who is hurt and shows it is the next race seen. */
const races: Told = ({ world, userId }, team) => {
  // The key is the person, so somebody with several injuries is counted once, and the text of the
  // last one stays. Injuries without a race are skipped.
  const ahead = new Map(
    teamInjuries(world, team, userId).items.flatMap(({ injury, raceName, raceInDays }) =>
      raceName
        ? [[injury.userId, `${people(world).get(injury.userId)!.nickname}（${raceName}，${raceInDays}天后）`]]
        : [],
    ),
  )
  return ahead.size
    ? [
        `我看得到的有${ahead.size}人：${listed([...ahead.values()])}。`,
        '都带着伤，报的比赛才给队里看。别人的，[做：在队里的「讨论」里问一声]。',
      ]
    : null
}

/** 程远山是我们团的吗: whoever isn't in it may have any name. */
const isMember: Told = (glance, team) => {
  const [mate] = matesNamed(glance)
  if (!mate)
    return [`不在，${team.name}的名单里没有这个名字。`, '[做：在队里的「成员」里看一眼]，有人改过群昵称。']
  // A known mate may still be outside this team, and is then told apart from a name that nobody
  // knows.
  return team.members.has(mate.userId)
    ? [`在，${mate.name}是${team.name}的人。`]
    : [`不在，${mate.name}是你的好友，不在${team.name}里。`]
}

/** Of all that the asking one is in */
const called: Told = ({ world, userId }) => {
  const names = teamsOf(world, userId).map(({ name }) => name)
  return [names.length > 1 ? `你在${names.length}个队里：${names.join('、')}。` : `你的队叫${names[0]}。`]
}

const keepers: Told = ({ world, userId }, team) => {
  // The first of the keepers is told as captain and the rest as admins, so this rests on the order
  // in which keepersOf gives them.
  const [captain, ...admins] = keepersOf(world, team).map((one) =>
    one.userId === userId ? { ...one, name: '你' } : one,
  )
  return [
    `${team.name}的队长是${captain?.name}。`,
    ...(admins.length ? [`管理员：${listed(admins.map(({ name }) => name))}。`] : []),
  ]
}

const ofOwnTeam = ofTeam({
  teamComes: comes,
  teamStaysAway: staysAway,
  teamUnanswered: unanswered,
  teamGroups: groups,
  teamJoining: asksToJoin,
  teamJoiners: joiners,
  teamStandIn: standIn,
  teamHurt: isHurt,
  teamLastSession: lastSession,
  ownAttendance,
  mateAttendance,
  teamAttendance: most,
  teamSize: size,
  teamReach: tooFar,
  teamKeepers: keepers,
  teamCalled: called,
  teamHas: isMember,
  teamRaces: races,
  teamCounts: counts,
  teamReadyFor: readyFor,
  teamMeals: meals,
  teamNeverCame: neverCame,
  teamMayEdit: mayEdit,
})

/**
 * The own teamSize must stand after the spread, or the one from ofOwnTeam would replace it.
 */
export const teamPeopleTellers: Tellers = {
  ...ofOwnTeam,
  /** Everybody sees how large any team is. */
  teamSize(glance) {
    // Looks through all teams, not only those of the asking one, and takes the first whose name is
    // in the question. Without such a name his own team is meant.
    const named = teams(glance.world).find(({ name }) => glance.question.includes(name))
    return named ? size(glance, named) : ofOwnTeam.teamSize!(glance)
  },
}
