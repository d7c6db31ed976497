/*
 * Answers when, where and with whom the runner can run: the team's sessions, each group's share
 * and pace, clashes with the runner's own plan, invitations and friends. Most tellers start from
 * `nextOfTeam`, whose `missed` is set when the time asked for has no session and a later one
 * stands in. Injuries are weighed before paces and plans, so that a stopped runner isn't sent out.
 * `meetingTellers` at the end ties each teller to the name it is called by; a null from one means
 * that it has no answer.
 */
import { type DateKey, shiftDateKey, toDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { expandPlanVariants } from '../../../src/training/entries/team-plans.ts'
import { quantityText } from '../../../src/training/quantities.ts'
import { sessionFacts } from '../../../src/training/session/facts.ts'
import { repsText } from '../../../src/training/session/reps.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { trimmedText } from '../../../src/lib/checks.ts'
import { agreedRuns } from '../../agreed-runs.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { inWords, isHard, ownAhead } from '../../figures/plan.ts'
import { dayText, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { friendIdsOf } from '../../friendships.ts'
import { people, zoneOf } from '../../people.ts'
import { sightOf } from '../../sight/sight.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { teamsOf } from '../../teams/teams.ts'
import { groupsSeen } from '../../teams/training-groups.ts'
import { figure, situations } from '../figures.ts'
import { isLong } from '../other-day.ts'
import { kmText } from './records.ts'
import { ownRecords } from './runs.ts'
import { QUICK_SECONDS } from './team.ts'
import { amountIn, bestOf, recordsOf, thisWeek, timeAsked } from './seen.ts'
import { ASKS_PLACE, nextOfTeam, whereText, type Next } from './next-of-team.ts'
import type { Tellers } from './tellers.ts'
import { matesNamed } from './who.ts'

/** Whom the runner can meet, when and where: the team, also where they haven't signed up, and friends */

/** Whoever mustn't run may come and help. */
const notForNow = (glance: Glance) =>
  situations.stopped!(glance)
    ? [`你先不下场，${figure(glance, 'injury.site')}还在停练；想见大家，就去计时、吃早饭。`]
    : []

/** 元旦 stays what it was called. */
const missedText = (missed: Period, { question, today }: Glance) =>
  missed.of !== 'day' || question.includes(missed.name) ? missed.name : dayText(missed.from, today)

/**
 * Wraps a teller of the next session with the answers for having no team or no session. The first
 * sentence that `tell` returns is put behind 下一次是 when the time asked for was missed, so there
 * must be one, and it should read on from there.
 */
const ofNext = (tell: (next: Next, day: string, glance: Glance) => string[]) => (glance: Glance) => {
  const next = nextOfTeam(glance)
  if (!next)
    return teamsOf(glance.world, glance.userId).length
      ? ['往后四周没有排团课。']
      : ['你还没有加入跑团。', '[做：在下面的「群组」里找一个离你近的]，慢组最好进。']
  const { missed, day } = next
  const told = [...tell(next, dayText(day, glance.today), glance), ...notForNow(glance)]
  return missed ? [`${missedText(missed, glance)}没有团课，下一次是${told[0]}`, ...told.slice(1)] : told
}

const ASKS_CHANGED =
  /真的|真假|准不准|是不是(改|换|提前|推迟|取消)|有没有[改变换]|[改变换]了(没|吗)|[改变换](时间|地[方点]|期)?了?[没吗]/

const when = ofNext((next, day, { question, said }) => {
  const where = whereText(next, question)
  const name = next.session.details?.name
  // 明天有活动吗 and then 几点啊
  const [clock] = /\d{1,2}:\d{2}/.exec(where) ?? []
  // The short answer is given only if the coach's last words began with this very day and place.
  // Spaces are dropped on both sides, because they may differ between the two texts.
  const asksClock = /几点|时间|[啥什]么?时候/.test(question)
  if (clock && asksClock && said?.replaceAll(' ', '').startsWith(`${day}${where}`.replaceAll(' ', '')))
    return [`${clock}集合。`, '早到十分钟，先活动开。']
  // 听说改到六点了 真的吗
  const still = ASKS_CHANGED.test(question) ? '课表上没有改，还是' : ''
  // Without a place or time the name of the session is still told, with a word that the rest isn't
  // written yet.
  return [where ? `${still}${day}${where}，跑「${name}」。` : `${day}跑「${name}」，几点在哪里集合还没写。`]
})

/**
 * The sentence for an empty result says 两周, so the two belong together.
 */
const DAYS_AHEAD = 14

/** 周三去不了 还有哪次: what comes beside the one that is named, else after the next */
function elseTold(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  if (!next) return null
  // The sessions of all the runner's teams, by date. If the day asked for was missed, the next
  // session is itself an alternative and stays in; otherwise its day is left out.
  const others = teamsOf(glance.world, glance.userId)
    .flatMap((team) =>
      sessionsOfTeam(glance.world, team, glance.today, shiftDateKey(glance.today, DAYS_AHEAD)),
    )
    .map((session) => ({ session, day: session.date.slice(0, 10), missed: undefined }))
    .filter(({ day }) => next.missed !== undefined || day !== next.day)
    .sort((one, other) => one.day.localeCompare(other.day))
  const [first, second] = others.map(
    (one) => `${dayText(one.day, glance.today)}${whereText(one, '')}，跑「${one.session.details?.name}」`,
  )
  return first
    ? [`有，${first}。`, ...(second ? [`再下一次：${second}。`] : [])]
    : ['往后两周没有别的团课了。']
}

/** 只要时间地点, to be passed on */
function whereTold(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  return next ? [`${dayText(next.day, glance.today)}${whereText(next, '')}。`] : null
}

/** Minutes from meeting to the last stretch */
const LASTS = [
  [/长距离|长跑|拉练/, 130],
  [/./, 75],
] as const

/** 周三几点结束 */
function endsTold(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  // The clock is read out of the finished text about place and time, so its form there, as in
  // 19:30, matters here.
  const [clock, hours, minutes] = /(\d{1,2}):(\d{2})/.exec(next ? whereText(next, '') : '') ?? []
  const name = next?.session.details?.name ?? ''
  // With `missed` set, the end would be that of another day than the one asked about.
  if (!next || next.missed || !clock) return null
  // The fallback is for an empty name, since /./ needs at least one character to match.
  const [, lasts] = LASTS.find(([kind]) => kind.test(name)) ?? LASTS[1]
  // To the nearest five minutes: nobody ends on the dot.
  const at = Math.round((Number(hours) * 60 + Number(minutes) + lasts) / 5) * 5
  return [
    `${dayText(next.day, glance.today)}大约${Math.floor(at / 60)}:${String(at % 60).padStart(2, '0')}结束，${clock}集合，热身和拉伸都算在里面。`,
    '[做：赶时间就半路折返]，出发前跟领队说一声。',
  ]
}

const WEEKS_BACK = 4

/** 这周团里都练了啥, 团里平时周几跑: all of a time, or the days that come back */
function programTold(glance: Glance): string[] {
  const { world, userId, today, question } = glance
  // The programme is that of the first team.
  const [team] = teamsOf(world, userId)
  if (!team) return ['你还没有加入跑团。', '[做：在下面的「群组」里找一个离你近的]，慢组最好进。']
  const [ahead, behind] = [periodsIn(question, today, 'future'), periodsIn(question, today)]
  // Words such as 练了 or 过 allow only a reading in the past. Without them the future is tried first
  // and the past after it.
  const [period] = /[办搞练跑开组织]了|过/.test(question) ? behind : [...ahead, ...behind]
  // With no time named, four weeks back and one ahead are looked through, to find the days that
  // come back.
  const { from, to } = period ?? { from: shiftDateKey(today, -7 * WEEKS_BACK), to: shiftDateKey(today, 7) }
  const sessions = sessionsOfTeam(world, team, from, to).sort((one, other) =>
    one.date.localeCompare(other.date),
  )
  if (!sessions.length) return [`${period?.name ?? '最近'}${from > today ? '还没排团课' : '没有团课'}。`]
  if (period)
    return [
      `${period.name}${sessions.length}次团课：${sessions.map(({ date, details }) => `${dayText(date.slice(0, 10), today)}「${details?.name}」`).join('，')}。`,
    ]
  const days = new Map<string, number>()
  for (const { date } of sessions) {
    const day = weekdayName(date.slice(0, 10))
    days.set(day, (days.get(day) ?? 0) + 1)
  }
  // A weekday that comes up once may be an exception, so it takes two to count as usual.
  const usual = [...days].filter(([, times]) => times > 1).map(([day]) => day)
  return [`平时${usual.join('和')}跑。`, '每次几点、在哪，打开那堂团课就有。']
}

const ONE_A_DAY = [
  '同一天只跑一堂，不叠着跑。',
  '都是快的，就跟团课，自己那堂拿掉；你那天该慢跑，就去跟慢组。',
  '[做：说一声哪天撞了]，我把你自己的那堂挪开。',
]

/** Whether the team's session stands on a day of the runner's own */
function clashTold(glance: Glance): string[] {
  const next = nextOfTeam(glance)
  // Asks whether there is a clash. Questions with 怎么 or 听谁 want to know what to do about one, and
  // are kept out.
  const asksOwn =
    /冲突|撞|有没有|打架|对得上|重了|一天了/.test(glance.question) &&
    !/怎么|咋|听谁|哪个/.test(glance.question)
  // 选哪个, of a day on which both stand
  const asksWhich = /[选跟去].{0,3}哪|还是|听谁/.test(glance.question)
  // Where `togetherOrAlone` has no answer or isn't wanted, the general rule is told.
  if (!next || !asksOwn) return (asksWhich && togetherOrAlone(glance)) || ONE_A_DAY
  const { missed, session } = next
  const what = `${dayText(next.day, glance.today)}的「${session.details?.name}」`
  if (missed)
    return [
      `不冲突，${missed.of === 'day' ? dayText(missed.from, glance.today) : missed.name}没有团课，下一次是${what}。`,
    ]
  // Any session of the runner's own on that day counts as a clash here, whether it is a run or
  // not.
  const own = ownAhead(glance).find(({ day }) => day === next.day)
  return own
    ? [
        `撞了，${what}那天你自己还有「${own.session.name}」，只跑一堂。`,
        '[做：跟团跑，就说一句「把那天我自己的课删掉」]，我拟好给你看。',
      ]
    : [`不冲突，${what}那天你自己没有课。`]
}

/** What each group runs of it */
export const groupsIn = ({ session }: Next) =>
  expandPlanVariants(session).flatMap(({ details }) => {
    // A variant without a group name is dropped. The amount is taken from the repeats, else from
    // the whole, and stays empty if neither is given; `what` leaves such groups out.
    const name = trimmedText(details?.trainingGroupName)
    const { reps, whole, pace, recovery } = sessionFacts(details)
    return name
      ? { name, reps, amount: reps ? repsText(reps) : whole ? quantityText(whole) : '', pace, recovery }
      : []
  })
type Group = ReturnType<typeof groupsIn>[number]

/** Of the group that is asked of, else of the asking one's own */
function groupMeant(glance: Glance, groups: readonly Group[]): Group | undefined {
  const [asked] = /[快中慢]组/.exec(glance.question) ?? []
  // The runner's own group is the first one that lists them, looked up team by team. If its name
  // isn't among the groups of the session, the result is undefined.
  const own = teamsOf(glance.world, glance.userId)
    .flatMap((team) => groupsSeen(glance.world, team, glance.userId).groups)
    .find(({ userIds }) => userIds.includes(glance.userId))?.name
  return groups.find(({ name }) => name === (asked ?? own))
}

/** 86–88 秒, for each repeat of so many metres */
const repSeconds = (pace: string, metres: number) =>
  [...pace.matchAll(/(\d+)[':](\d\d)/g)]
    .map(([, minutes, seconds]) => Math.round(((Number(minutes) * 60 + Number(seconds)) * metres) / 1000))
    .join('–')

/** How fast a group runs the team's session */
function groupPaceTold(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  if (!next) return null
  const group = groupMeant(glance, groupsIn(next))
  const what = `${dayText(next.day, glance.today)}的「${next.session.details?.name}」`
  // Asked before the pace is looked at, so the rest is told even when no pace is written.
  if (/歇|休息|间隔/.test(glance.question) && group?.recovery)
    return [`${group.name}每个之间歇${quantityText(group.recovery)}。`, `${what}写的是${group.amount}。`]
  // Both 4'30 and 4:30 count as a pace. Anything else is answered with how it should feel.
  if (!group?.pace || !/\d[':]\d\d/.test(group.pace.value))
    return [`${what}没写配速，${group?.reps ? '第一个收着跑，后面一个比一个稳就对' : '能整句说话就对'}。`]
  const [step] = group.reps?.[0]?.steps ?? []
  // Only the first step of the first repeat is looked at. Without a length in metres, the answer
  // is for a whole kilometre.
  const length = step?.unit === '米' ? Number(step.value) : 1000
  const metres = /圈/.test(glance.question) ? 400 : length
  // A pace of 3:35–3:40 is 215 to 220 seconds for a kilometre, so a lap of 400 metres gives 86–88.
  const seconds = repSeconds(group.pace.value, metres)
  return [
    metres < 1000
      ? `${group.name}${metres === 400 ? '一圈' : `${metres}米`}跑${seconds}秒。`
      : `${group.name}跑${group.pace.value.replaceAll("'", ':')}/公里。`,
    `${what}写的是${group.amount}，${group.pace.value.replaceAll("'", ':')}/公里。`,
  ]
}

/** Seconds for a kilometre by which repeats may be faster than the best 10 km */
const QUICKER = [
  [400, 25],
  [1000, 12],
  [Infinity, 0],
] as const

/** Whether the asking one keeps up with a group */
function keepsUpTold(glance: Glance): string[] | null {
  // However fast somebody once was, an injury settles the question before any times are compared.
  if (situations.stopped!(glance) || situations.injured!(glance))
    return [
      `这次先别跟，${figure(glance, 'injury.site')}还没好。`,
      '走路、单腿跳都不疼，慢跑连着两周没事，再从慢组的间歇跟起。',
    ]
  const next = nextOfTeam(glance)
  const group = next && groupMeant(glance, groupsIn(next))
  const best = bestOf(glance, glance.userId, 10_000)
  // Of a range such as 4:00–4:10 this takes the first value.
  const [clock] = /\d+[':]\d\d/.exec(group?.pace?.value ?? '') ?? []
  // With no pace to compare, a best 10 km under `QUICK_SECONDS` is enough to say yes. Anyone
  // slower gets null below.
  if (best && best < QUICK_SECONDS && !clock)
    return [
      `跟得上，你10公里最好是${paceText(best / 10)}。`,
      '[做：到场问一句今天跑什么配速]，腿沉就退一组。',
    ]
  if (!next || !group || !best || !clock) return null
  const [step] = group.reps?.[0]?.steps ?? []
  // Without repeats in metres the length is Infinity, which finds the last row and allows nothing
  // off the 10 km pace.
  const metres = step?.unit === '米' ? Number(step.value) : Infinity
  const [, quicker] = QUICKER.find(([length]) => metres <= length)!
  const [minutes, seconds] = clock.split(/[':]/).map(Number) as [number, number]
  const own = best / 10
  const facts = `${group.name}${dayText(next.day, glance.today)}跑${group.amount}，${group.pace!.value.replaceAll("'", ':')}/公里，你10公里最好是${paceText(own)}。`
  // A 45-minute 10 km is 270 seconds a kilometre. For 400 metre repeats 25 come off, so 245 keeps
  // up with a pace of 4:05. For 1000 metres only 12 come off, and 258 is too slow even with the 5
  // seconds of leeway.
  return own - quicker <= minutes * 60 + seconds + 5
    ? [`跟得上。`, facts, '[做：前两个收着]，后面一个比一个稳就对了。']
    : [`跟着吃力，去慢一组更练得到。`, facts]
}

/** 下个团课是间歇吗 */
const KINDS = [/间歇|重复跑/, /长距离|长跑/, /慢跑/]
/**
 * The word asked for and the name of the session are tested by the same pattern, so a session
 * called 重复跑 counts as 间歇. If no kind is asked for, nothing is put before the answer.
 */
function isAskedKind(question: string, name?: string | null): string {
  const [, asked] = /是(?:不是)?(间歇|长距离|长跑|慢跑)/.exec(question) ?? []
  const kind = asked && KINDS.find((one) => one.test(asked))
  return kind ? `${kind.test(name ?? '') ? '是' : '不是'}，` : ''
}

const what = ofNext((next, day, { question }) => {
  const begin = isAskedKind(question, next.session.details?.name)
  const more = trimmedText(next.session.details?.description)
  const where = whereText(next, question)
  const groups = groupsIn(next).filter(({ amount }) => amount)
  const [asked] = /[快中慢]组/.exec(question) ?? []
  const own = asked && groups.find(({ name }) => name === asked)
  // Whoever names a group gets that group's share alone.
  if (own) return [`${day}${own.name}跑${own.amount}。`, ...(where ? [`${where}。`] : [])]
  if (groups.length)
    return [
      `${begin}${day}跑「${next.session.details?.name}」：${groups.map(({ name, amount }) => `${name}${amount}`).join('，')}。`,
      ...(where ? [`${where}。`] : []),
    ]
  // Reached when no group has an amount; the description then has to say what is run.
  return [
    `${begin}${day}跑「${next.session.details?.name}」${more ? `：${more}` : '。'}`,
    ...(where ? [`${where}。`] : []),
  ]
})

/** 周三晚上 is no past one. */
const SAYS_PAST = /上(?=[上个一次回周星礼堂节])|昨|前/

/** 上周日团课跑了多远, else what comes next */
function whatOf(glance: Glance): string[] {
  const [then] = periodsIn(glance.question, glance.today)
  // The period must be over and the words must point back; either alone isn't enough to look into
  // the past.
  const isPast = then !== undefined && then.to < glance.today && SAYS_PAST.test(glance.question)
  const past = isPast
    ? teamsOf(glance.world, glance.userId).flatMap((team) =>
        sessionsOfTeam(glance.world, team, then.from, then.to),
      )
    : []
  // If that time had no session, the answer falls back to what comes next.
  const last = past.at(-1)?.details
  return last
    ? [
        `${then!.name}跑的是「${last.name}」${trimmedText(last.description) ? `：${trimmedText(last.description)}` : '。'}`,
      ]
    : what(glance)
}

const ASKS_WHETHER =
  /去不去|[该能敢要].{0,8}(去|答应)|去[吗嘛么吧]|去(行|合适)|(行|合适|答应)[吗不]|[该要]不[该要]/

/**
 * The lookbehind keeps 多快跑, which asks for a pace, from counting as a fast run.
 */
const IS_HARD = /[跑爬上]坡|坡跑|间歇|节奏|冲刺|越野|爬山|比赛|(?<!多)快跑/

/** So far nobody goes with something that hurts. */
const FAR_KM = 10

/** 去不去: hangs on what hurts and on the runner's own session of that day */
function whetherToGo(glance: Glance, day: DateKey): string {
  const site = figure(glance, 'injury.site')
  // The order goes from the strictest to the mildest: stopped, then hard running while hurt, then
  // a long way while hurt, then the runner's own session of that day.
  if (situations.stopped!(glance)) return `先别去，${site}还在停练。`
  // 周遥约我跑坡
  if (situations.injured!(glance) && IS_HARD.test(glance.question))
    return `先别答应，${site}还没好，坡和快的都等连着两周慢跑不疼再说。`
  const own = ownAhead(glance).find((due) => due.day === day && due.session.isRun)
  const when = dayText(day, glance.today)
  // 约我周六跑 20k
  const km = Number(/(\d+)\s*(?:公里|k)/i.exec(glance.question)?.[1] ?? 0)
  // Half of what was asked, but no more than 10: from 14 km 7 are left, and from 30 km 10.
  if (situations.injured!(glance) && km >= FAR_KM)
    return `别跑满，${site}还没好，最多跑${Math.min(Math.round(km / 2), FAR_KM)}公里就折返。`
  if (!own)
    return situations.injured!(glance) ? `可以去，${site}疼过3分就停。` : `去吧，${when}你没有别的课。`
  const what = inWords(own.session)
  if (situations.injured!(glance)) return `只跑一个：${site}还没好，去了，${when}的${what}就别跑。`
  // A hard or long session of one's own is worth a choice; an easy run simply gives way to the
  // invitation.
  return isHard(own.session) || isLong(own.session)
    ? `二选一，${when}你自己还有${what}，一天别跑两次。`
    : `去吧，${when}你自己的${what}就不用跑了。`
}

/** 明天跟团跑还是自己跑: one run a day, and which; null where that day has no team session */
function togetherOrAlone(glance: Glance): string[] | null {
  const next = nextOfTeam(glance)
  // Needs a time ahead in the question, and a session of the team at that time.
  if (!next || next.missed || !periodsIn(glance.question, glance.today, 'future').length) return null
  const [when, name = ''] = [dayText(next.day, glance.today), next.session.details?.name ?? undefined]
  const site = figure(glance, 'injury.site')
  if (situations.stopped!(glance)) return [`${when}都别跑，${site}还在停练。`, '想见大家，就去计时、吃早饭。']
  const own = ownAhead(glance).find((due) => due.day === next.day && due.session.isRun)
  const ownLeft = own
    ? `${when}你自己的${inWords(own.session)}就别跑了，一天只跑一堂。`
    : `${when}你自己没有课。`
  if (situations.injured!(glance)) return [`跟团，跟慢组，跑到一半折返，${site}还没好。`, ownLeft]
  // With nothing planned, or just an easy run, the team fits in any case. A hard session needs
  // intervals in the name of the team's session, and a long run needs a long one.
  const isSameKind =
    !own || (isHard(own.session) ? /间歇|重复/.test(name) : !isLong(own.session) || /长距离|长跑/.test(name))
  return isSameKind
    ? [`跟团，有人一起更稳。`, ownLeft]
    : [`自己跑，${when}你的${inWords(own.session)}更要紧。`, `「${name}」跟它不是一回事，下次再去。`]
}

const WEEKS = 4

/** 我想每周多休一天: whoever has a plan says which day, and it is drafted */
function moreRestTold(glance: Glance): string[] {
  // With a plan there is something to change, so the runner is asked for the day. Without one, the
  // advice comes from what they have run.
  if (ownAhead(glance).length)
    return [
      '行，哪天歇你定，说一句「以后周五都不跑」，我把课表改好给你看。',
      '拿掉一堂慢跑最不碍事，长的和快的留着。',
    ]
  // Today counts too, so 27 days back makes 28 days in all.
  const from = shiftDateKey(glance.today, 1 - 7 * WEEKS)
  const { runs } = amountIn(ownRecords(glance), { from, to: glance.today })
  // 14 runs in four weeks are 3.5 a week, told as 4 and cut to 3. Below 2 there is nothing to take
  // away.
  const times = Math.round(runs / WEEKS)
  if (times < 2) return ['行，你现在本来就跑得不多，想歇就歇。']
  return [
    `行，你平时一周跑${times}次，改成${times - 1}次，周一歇最合适。`,
    '周一是长跑的第二天，腿最该歇。团课照去，少的是自己那次慢跑。',
  ]
}

/** 下周只能在酒店跑步机上跑 */
function treadmillTold(glance: Glance): string[] {
  if (situations.stopped!(glance))
    return [
      `跑步机也先不上，${figure(glance, 'injury.site')}还在停练。`,
      '酒店里就练上半身和核心，一次20分钟。',
    ]
  return ownAhead(glance).length
    ? [
        '够用，课都照跑，坡度1%；坡跑和冲刺那堂换成同样长的慢跑。',
        '要我改课表，说一句「下周的都换成跑步机」。',
      ]
    : ['够用，平时怎么跑，就在跑步机上照着跑，坡度1%。', '屋里热，配速慢10到15秒正常，旁边放瓶水。']
}

/** What friends have asked the runner to, or the runner them */
export function inviteTold(glance: Glance, mateId?: number): string[] {
  const { world, userId, now, today, question } = glance
  const zone = zoneOf(world, userId)
  // The first run agreed on that isn't over yet, in the order `agreedRuns` gives; with a mate
  // named, one with that mate.
  const invite = agreedRuns(world, userId).find(
    ({ inviteAt, person }) => Date.parse(inviteAt) >= now.getTime() && (!mateId || person.user.id === mateId),
  )
  const [named] = periodsIn(question, today, 'future').filter(({ of }) => of === 'day')
  const asksWhether = ASKS_WHETHER.test(question)
  // An invitation that was only mentioned in the question is weighed by the words alone, provided
  // they name a day.
  if (!invite && asksWhether && named)
    return [whetherToGo(glance, named.from), '[做：问清几点、多远、多快]，比平时长的就半路折返。']
  if (!invite) return ['往后几天没有约好的跑步。', '[做：打开好友的聊天，点加号约一次]。']
  const { inviteAt, invitePlace, inviteDistanceKm, inviteResponse, mine, person } = invite
  const name = person.user.nickname ?? ''
  // The day depends on the runner's time zone: late in the evening, the same moment may already be
  // tomorrow elsewhere.
  const day = toDateKey(inviteAt, zone)
  const at = `${dayText(day, today)}${zonedTimeOfDay(inviteAt, zone).slice(0, 5)}`
  const distance = inviteDistanceKm && `${shortNumber(inviteDistanceKm)}公里`
  // 几点, when all of it has just been told
  const isTold = glance.said?.replaceAll(' ', '').includes(`${name}约你：`)
  // The first pattern that fits the question picks the one fact to tell. If that fact is missing,
  // as a place that wasn't given, the whole invitation is told again.
  const [, only] =
    (isTold &&
      (
        [
          [/几点|时间|时候/, at],
          [ASKS_PLACE, invitePlace && `在${invitePlace}`],
          [/多远|公里/, distance],
        ] as const
      ).find(([asked]) => asked.test(question))) ||
    []
  if (only) return [`${only}。`]
  // Whoever asks for the place hears it first. Missing facts are filtered out when the sentence is
  // joined.
  const when = ASKS_PLACE.test(question) ? [invitePlace && `在${invitePlace}`, at] : [at, invitePlace]
  const facts = [...when, distance]
  return [
    ...(asksWhether ? [whetherToGo(glance, day)] : []),
    `${mine ? `你约了${name}` : `${name}约你`}：${facts.filter(Boolean).join('，')}。`,
    ...(mine || inviteResponse ? [] : [`还没有回，[做：打开和${name}的聊天，点一下去不去]。`]),
  ]
}

/** Who of the friends ran most */
function friendsMost(glance: Glance): string[] {
  const { world, userId } = glance
  const period = timeAsked(glance)[0] ?? thisWeek(glance)
  // Friends who share only part of their training are left out, since their sums would look too
  // small in a ranking.
  const all = friendIdsOf(world, userId)
    .flatMap((id) => {
      const name = people(world).get(id)?.nickname
      return name && sightOf(world, userId, id).training === 'FULL'
        ? { name, ...amountIn(recordsOf(glance, { userId: id, name }), period) }
        : []
    })
    .concat({ name: '你', ...amountIn(ownRecords(glance), period) })
    .sort((a, b) => b.km - a.km)
  // Looked up in the whole list, because the table stops after five and the runner may stand
  // further down.
  const place = all.findIndex(({ name }) => name === '你') + 1
  const table = tableOf(
    ['谁', '公里', '次'],
    all.slice(0, 5).map(({ name, km, runs }) => [name, Math.round(km), runs]),
  )
  // The runner is in the list in any case, so fewer than two means that there is no friend to
  // compare with.
  if (all.length < 2) return ['还没有看得到训练的好友。', '[做：在「群组」的「好友」里加一个]。']
  return /第几|名次|我排/.test(glance.question)
    ? [`${period.name}你在好友里排第${place}，一共${all.length}人。`, table]
    : [`${period.name}跑得最多的是${all[0]!.name}，${kmText(all[0]!.km)}。`, table]
}

export const meetingTellers: Tellers = {
  teamWhen: when,
  teamWhat: whatOf,
  teamElse: elseTold,
  teamEnds: endsTold,
  teamWhere: whereTold,
  teamClash: clashTold,
  teamOrAlone: togetherOrAlone,
  teamProgram: programTold,
  moreRest: moreRestTold,
  treadmillAway: treadmillTold,
  teamSessionPace: groupPaceTold,
  teamKeepUp: keepsUpTold,
  friendsMost,
  // 周遥约我周日跑步 去不去 asks of no other one's invitation.
  invites: (glance) => inviteTold(glance, matesNamed(glance)[0]?.userId),
}
