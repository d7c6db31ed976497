/*
 * Answers a runner who wants a session of the team moved, eased, swapped, cancelled, added or
 * skipped. Nothing here changes a session: the lines say which session to open and what to press
 * there, or whom to ask. toldOf tries the narrower answers one after another and the first that
 * isn't null wins, so their order decides which text is given. Null from toldOf means that the
 * wish isn't one for the team's calendar, and it is passed on to the caller. teamChangeTold takes
 * a kind of change that is already read, while the teller reads it from the question.
 */
import { type DateKey, shiftDateKey } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { ahead, isOfTeam, ownAhead, plansOn, type Due } from '../../figures/plan.ts'
import { amountNamed, clockIn } from '../../figures/question.ts'
import { dateText, dayText, spaced } from '../../figures/words.ts'
import { looksAfter, teamsOf } from '../../teams/teams.ts'
import { changeAsked, type Does } from '../reading/change.ts'
import type { Tellers } from './tellers.ts'
import { matesNamed } from './who.ts'
import { daysMeant, sessionsMeant, teamSessionMeant } from '../which-session.ts'
import { nextOfTeam, whereText } from './next-of-team.ts'
import { goalOf, laterClock, PLACE, wanted } from './session-wishes.ts'
import { teamLedBy } from './team.ts'
import { whereOfTeam } from './planned/in-words.ts'

/** What the coach says to who wants a team's session changed */

const NAMES_TEAM =
  /团课|队内|跟团|[我咱]们?[队团]|团训|团练|团跑|团队|队里|群里|团里|跑团|全队|队员|大家|[快中慢]组|谁[会能想]来/
/**
 * Words for a kind of session, or for "this one" and "that one". They let a question without a
 * single day still count as being about one session, and they keep a wish to clear days from being
 * answered as a bare one.
 */
const NAMES_SESSION = /间歇|重复跑|长距离|长跑|慢跑|节奏跑|这[节堂]|那[节堂]/
export const isAboutTeam = ({ world, userId, question }: Glance) =>
  NAMES_TEAM.test(question) || teamsOf(world, userId).some(({ name }) => question.includes(name))

/** On the day that it names stands a session of the team, signed up for or not, and none of the runner's own. */
export function isOnlyOfTeam(glance: Glance): boolean {
  // Exactly one day has to be meant. With two days, or none, it can't be said that only the team
  // has something there, so the answer is false.
  const [day, ...more] = daysMeant(glance)
  const isFree = day !== undefined && !more.length && !sessionsMeant(glance).length
  return isFree && (teamSessionMeant(glance) !== undefined || nextOfTeam(glance)?.day === day)
}

/**
 * One such word makes the sentence a request, and heardOf then leaves it alone. 明天队里晚半小时集合 has
 * none of them and passes as news; with 可以吗 behind it, it would not.
 */
const ASKS_FOR_IT = /能|可以|帮|改|想|行|吗|么|[？?]/
/** 明天队里晚半小时集合: whoever only takes part tells what he has heard. */
function heardOf(glance: Glance): string[] | null {
  // Who leads the team is left out, since for him the same words are a change that he can make
  // himself, which toLeader answers.
  const next = teamLedBy(glance) || !isAboutTeam(glance) ? undefined : nextOfTeam(glance)
  if (!next || next.missed || ASKS_FOR_IT.test(glance.question)) return null
  // The clock that the calendar shows is the first one in the text of whereText. laterClock gets
  // it beside the question, because "half an hour later" means nothing without a time to start
  // from.
  const [old] = /\d{1,2}:\d{2}/.exec(whereText(next, '')) ?? []
  const clock = laterClock(glance.question, old ?? null)
  return clock ? [`那就是${clock}集合。`, `课表上还写着${old}，出门前在队里的「讨论」看一眼。`] : null
}

/**
 * A session with 长 in its name is shortened as a whole, any other loses a third of its sets. A
 * session without a name counts as one with sets.
 */
const lighter = ({ session }: NonNullable<ReturnType<typeof nextOfTeam>>) =>
  /长/.test(session.details?.name ?? '') ? '全程缩短三分之一' : '组数减三分之一'

/** Who looks after the team is told where, and what to write. */
function toLeader(glance: Glance, does: Does): string[] | null {
  // For who leads no team this is undefined, next stays undefined too, and the null below lets
  // toldOf go on to the answers for those who only take part.
  const team = teamLedBy(glance)
  const isMeant = isAboutTeam(glance) || teamSessionMeant(glance) !== undefined
  const goal = goalOf(glance)
  // What lies between goal.at and goal.end is cut out before nextOfTeam reads the question.
  // Otherwise words that say where the session shall go could be taken for words that say which
  // session is meant.
  const asked = goal ? glance.question.slice(0, goal.at) + glance.question.slice(goal.end) : glance.question
  const next = team && isMeant ? nextOfTeam({ ...glance, question: asked }, team) : undefined
  if (!next || next.missed) return null
  const which = `打开${dayText(next.day, glance.today)}的「${next.session.details?.name}」`
  // Cancelling it for all is told only if the question names the team and doesn't say that he
  // himself stays away. Else null, so that a later answer can speak of 「不参加」 instead of 「删除」.
  if (does === 'free')
    return isAboutTeam(glance) && !/我不|[去来到跑]不了|不能[去来]|请假/.test(glance.question)
      ? [`这个要你点：${which}，点右上角的「删除」，整堂取消。`, '只是你自己不去，就点「不参加」。']
      : null
  const [old] = /\d{1,2}:\d{2}/.exec(whereText(next, '')) ?? []
  const named = wanted(glance, old ?? null)
  const isLess = does === 'less' || does === 'ease' || /轻松|简单|容易/.test(asked)
  // Changes that he names himself win. Only without them does a wish for something easier get a
  // proposal: 10 seconds per kilometre slower if he speaks of pace or of not keeping up, else a
  // third less. With neither the list is empty and the answer null.
  const changes =
    named.length || !isLess ? named : [/配速|跟不上/.test(asked) ? '配速每公里放慢10秒' : lighter(next)]
  return changes.length
    ? [
        `这个要你改：${which}点「编辑」，${changes.join('，')}。`,
        '存了以后，参加的人会一起看到。队里的课我动不了。',
      ]
    : null
}

/** Null where the coach drafts it: for who looks after the team, on a day that is free */
function added(glance: Glance): string[] | null {
  const { question } = glance
  const team = teamLedBy(glance)
  if (!team) return ['队里的课，群主和管理员才能加。', '[做：把想练的发到队里]，请他们加进去。']
  const [day] = daysMeant(glance)
  // Only a single day is looked up. With several days next stays undefined, and the null below
  // leaves the session to be drafted.
  const next = day && daysMeant(glance).length === 1 ? nextOfTeam(glance, team) : undefined
  // A clock, a place or an amount shows that he has a session of his own in mind. He then isn't
  // told of the one that already stands there.
  const isMoreNamed = clockIn(question) ?? PLACE.exec(question) ?? amountNamed(question)
  // 给全队发个周日长距离的约跑
  return next && !next.missed && !isMoreNamed
    ? [
        `${dayText(next.day, glance.today)}已经有「${next.session.details?.name}」了，${whereText(next, '')}。`,
        `要另加一堂，打开「${team.name}」，点「计划」，选${dateText(next.day)}。`,
      ]
    : null
}

/**
 * The pattern is tried on the question and on the session's name; the word beside it is what the
 * answer says. So 拉练 in a question finds a session called 长跑, and both are told as 长距离.
 */
const KINDS = [
  [/间歇|重复/, '间歇'],
  [/长距离|长跑|拉练/, '长距离'],
] as const

/**
 * The kinds of change which, over several days without a kind of session, are taken as a wish
 * about one's own running.
 */
const EASIER: readonly Does[] = ['ease', 'less']
/** 明天陪老婆泡温泉，不跑了, from who has no plan of his own: nobody has to be asked. */
const OWN_INSTEAD: Partial<Record<Does, string>> = {
  free: '歇着就好',
  ease: '想轻松就只慢跑，一次 40 分钟以内',
  less: '想轻松就只慢跑，一次 40 分钟以内',
}

/** The free one of the days around it, the later first */
const dayBeside = (glance: Glance, day: DateKey): DateKey | null =>
  [1, -1]
    .map((by) => shiftDateKey(day, by))
    .find((one) => one > glance.today && !plansOn(glance, one).length) ?? null

/** 把下周的长距离缩短, where the team has none that week: what it has, and who may change it */
function elsewhere(glance: Glance, does: Does): { isMissed: boolean; say: string[] } | null {
  // One session of his own ahead is enough for null, as the wish may then be about that one. Past
  // this line dues holds at least one session, and all are the team's.
  const dues = ahead(glance)
  if (!dues.length || !dues.every(isOfTeam)) return null
  const { question, today } = glance
  // 赛前一周减半 is about one's own.
  if (/赛前|比赛前/.test(question)) return null
  const days = daysMeant(glance)
  const [, kind] = KINDS.find(([asked]) => asked.test(question)) ?? []
  // Without a kind in the question no name equals undefined, so nothing is of the kind and ofKind
  // stays empty.
  const isOfKind = ({ session }: Due) =>
    KINDS.some(([named, name]) => name === kind && named.test(session.name))
  const onDays = dues.filter(({ day }) => days.includes(day))
  const meant = kind ? onDays.filter(isOfKind) : onDays
  const ofKind = dues.filter(isOfKind)
  // Sessions on the days that are meant come first and are all shown. Failing these it shows the
  // first two of the kind, or the first two of all. 把下周的长距离缩短, with only 间歇 next week: onDays has
  // one, meant none, so the long runs of other weeks are listed.
  const shown = meant.length ? meant : (ofKind.length ? ofKind : dues).slice(0, 2)
  const list = shown.map(({ day, session }) => `${dayText(day, today)}的「${session.name}」`).join('和')
  const [day] = days
  const named =
    days.length === 1 ? dayText(day!, today) : /下个?周|下个?礼拜/.test(question) ? '下周' : '那几天'
  // Without a day in the question nothing can be missed, however little was found.
  const isMissed = days.length > 0 && !meant.length
  // 明天的长跑别超过 15 公里, on an empty day, says what it shall be.
  if (days.length === 1 && !onDays.length && /\d(公里|分钟)|小时/.test(question)) return null
  const isStretch = days.length > 1 && !kind
  // 下周我出差，都空出来: there is nothing of his own to clear.
  const clearsOwn = does === 'free' && days.length !== 1 && !isAboutTeam(glance)
  // Here and in the next two answers isMissed is set to true by hand. It makes toldOf say the
  // lines at once, before toLeader and the answers after it get their turn.
  if (clearsOwn && !NAMES_SESSION.test(question))
    return {
      isMissed: true,
      say: [`${named}你自己没有课，不用清。`, `队里有${list}，不去就打开那堂课点「不参加」。`],
    }
  // Not about the team by its words, and either nothing fits on the days named or he wants a whole
  // stretch easier. Both are answered as a matter of his own days.
  const isOwnWish = !isAboutTeam(glance) && (isMissed || (EASIER.includes(does) && isStretch))
  // 周六要陪家里人，长跑挪哪天
  const beside = days.length === 1 ? dayBeside(glance, day!) : null
  // beside is null if several days are meant, or if the days before and after are taken or not
  // later than today. The question then falls to the plainer answer below.
  if (isOwnWish && beside && /[挪改换放]到?(哪天|周几|什么时候)/.test(question))
    return {
      isMissed: true,
      say: [`挪到${dayText(beside, today)}，那天空着。`, `${named}你自己也没有排课，不用改什么。`],
    }
  if (isOwnWish)
    return {
      isMissed: true,
      say: [`${named}你自己没有课，${OWN_INSTEAD[does] ?? '想怎么跑你说了算'}。`, `最近的团课是${list}。`],
    }
  // Three shapes come out of this: 「周六没有间歇，最近的是…。」 where it is missed, 「下周只有…，是团课，我不替你动。」 for a
  // stretch of days, and 「…是团课，我不替你动。」 for the rest.
  const first = isMissed
    ? `${named}没有${kind ?? '课'}，最近的是${list}。`
    : `${isStretch ? `${named}只有` : ''}${list}${isStretch ? '，' : ''}是团课，我不替你动。`
  // shown is never empty here, because its last resort is dues, which was checked at the top.
  return { isMissed, say: [first, whereOfTeam(glance, shown[0]!)] }
}

/**
 * The kinds of change that may touch a session of the team. toldOf gives null for any other; 'add'
 * is dealt with before this list is asked.
 */
const SPARES_TEAM: readonly Does[] = [
  'free',
  'only',
  'move',
  'swap',
  'less',
  'more',
  'replace',
  'time',
  'ease',
]

/** 明天的课和周三的对调, where both are the team's */
function swapOfTeam(glance: Glance): string[] | null {
  const { today, world, userId } = glance
  const days = daysMeant(glance)
  const meant = ahead(glance).filter((due) => isOfTeam(due) && days.includes(due.day))
  // A swap needs two sessions of the team on the days named. If he has anything of his own ahead,
  // it is left to the answers that follow.
  if (meant.length < 2 || ownAhead(glance).length) return null
  const both = meant.map(({ day, session }) => `${dayText(day, today)}的「${session.name}」`).join('和')
  return teamsOf(world, userId).some((team) => looksAfter(team, userId))
    ? [
        `这两堂是团课，要你来换：打开${both}，点「编辑」改日期。`,
        '换之前在「讨论」里说一声，报了名的人才来得及改。',
      ]
    : [`${both}是团课，我换不了。`, '[做：在队里的「讨论」里问一声]。']
}

/** 跟队里跑，自己的不要了 */
const IS_OWN = /我(自己|个人)(的|周|明天|后天)|自己(的|那)[^，。\s]{0,4}(不要|不跑|[删清]|[去拿]掉|[挪改换])/

/**
 * A change of any kind that ends in 跟团 or 跟队, as in 换成跟团的. The session stays as it is and only he
 * signs up, so it has to be caught before the answers that speak of changing it.
 */
const JOINS = /(改成?|换成?|变成|[挪放]到)(去)?跟(着)?(团|队)/
/** 周日长跑换成跟团的: whoever leads or not signs up for himself. */
function joining(glance: Glance): string[] | null {
  const next = JOINS.test(glance.question) ? nextOfTeam(glance) : undefined
  if (!next || next.missed) return null
  const day = dayText(next.day, glance.today)
  return [
    `能，打开${day}的「${next.session.details?.name}」，点「加入计划」。`,
    sessionsMeant(glance).length
      ? '那天自己的课就不用跑了，说一句「把那天的课删掉」；有伤就跟慢组，疼就停。'
      : '有伤就跟慢组，疼就停。',
  ]
}

/** 明天我自己的课换成轻松跑, where only the team has one that day */
function ofOwn(glance: Glance): string[] | null {
  // With a session of his own meant there is nothing to explain here, and the result is null.
  const due = sessionsMeant(glance).length ? undefined : teamSessionMeant(glance)
  const isThatDay = due && daysMeant(glance).includes(due.day)
  return isThatDay
    ? [
        `${dayText(due.day, glance.today)}你自己没有课，只有团课「${due.session.name}」。`,
        '想轻松点，跟着慢组，或者半路折返，队里的课不用动。',
      ]
    : null
}

/**
 * A mate's name alone isn't enough: 的课, 的计划 or the like must follow 的, or the question may only
 * mention that person.
 */
const OWN_PLAN = /的(课|计划|训练|课表|量|间歇|长距离|强度)/

/** 把程哥的课调轻一点: nobody's plan is changed but the asking one's. */
function ofMate(glance: Glance): string[] | null {
  const [mate] = matesNamed(glance)
  if (!mate || isAboutTeam(glance) || !OWN_PLAN.test(glance.question)) return null
  return [
    `${mate.name}自己的课我改不了，得本人改。`,
    `复制这句发：「${mate.name}，下一堂只慢跑，或者组数减一半，腿轻了再加。」`,
  ]
}

/**
 * Words for staying away oneself. absentTold also asks that the question names the team and that a
 * session he is in is found.
 */
const ONLY_ONESELF = /我?([去来到]不了|不能去|请假)|我不去/
/** 下周三在北京培训，团课去不了 takes out nobody else's. */
function absentTold(glance: Glance): string[] | null {
  const due = teamSessionMeant(glance)
  if (!due || !isAboutTeam(glance) || !ONLY_ONESELF.test(glance.question)) return null
  const isLeader = teamLedBy(glance) !== undefined
  return [
    `打开${dayText(due.day, glance.today)}的「${due.session.name}」，点「不参加」就行。`,
    isLeader ? '要你带的话，在「讨论」里请另一位管理员替一次。' : '队里看得到谁来，不用另外解释。',
  ]
}

/**
 * Walks through the answers from the narrowest to the widest. Moving one up or down changes what
 * people are told: the mate's plan must come before all that speak of the team, and staying away
 * before toLeader, which would otherwise offer buttons that act on the whole session.
 */
function toldOf(glance: Glance, does: Does): string[] | null {
  const { world, userId, today } = glance
  const other = ofMate(glance)
  if (other) return other
  if (does === 'add' && isAboutTeam(glance)) return added(glance)
  if (!SPARES_TEAM.includes(does)) return null
  // 明天想跑个半马, where nothing stands
  const [day, another] = daysMeant(glance)
  const isFree = day !== undefined && !another && !plansOn(glance, day).length
  // Wanting more, or less with a distance such as 半马, on a day without any plan is a wish for a
  // run of one's own. Null keeps the team out of it.
  const namesMore = does === 'more' || (does === 'less' && /半马|\d公里/.test(glance.question))
  if (namesMore && isFree && !isAboutTeam(glance)) return null
  const joined = joining(glance)
  if (joined) return joined
  const heard = heardOf(glance)
  if (heard) return heard
  // Returned even if it is null: who says that he means his own session must not be told about the
  // team's further down.
  if (IS_OWN.test(glance.question)) return ofOwn(glance)
  const away = does === 'free' ? absentTold(glance) : null
  if (away) return away
  const swapped = does === 'swap' ? swapOfTeam(glance) : null
  if (swapped) return swapped
  const there = elsewhere(glance, does)
  // Only a miss is said right away. Sessions that were found wait until toLeader has had its turn,
  // since a leader can change them himself.
  if (there?.isMissed) return there.say
  const leader = toLeader(glance, does)
  if (leader) return leader
  // 下周少练一天 is about one's own days, 周三的间歇不去了 may be about the team's.
  const isOneNamed =
    isAboutTeam(glance) || daysMeant(glance).length === 1 || NAMES_SESSION.test(glance.question)
  // Here the held back answer is used: where neither the team, one day nor a kind of session is
  // named, or where several days are meant. Without one the result is null.
  if (!isOneNamed || (there && daysMeant(glance).length > 1)) return there?.say ?? null
  const due = teamSessionMeant(glance)
  if (!due) {
    // He is in no session that fits, but the team may have one that he hasn't signed up for. It is
    // told only if it is on the day named and he has nothing else there, or if he speaks of the
    // team.
    const other = nextOfTeam(glance)
    const isOnlyOne = day !== undefined && !plansOn(glance, day).length
    if (other && other.day === day && (isOnlyOne || isAboutTeam(glance)))
      return does === 'free'
        ? [`${dayText(day, today)}的「${other.session.details?.name}」你没有报名，不去不用跟谁说。`]
        : [`${dayText(day, today)}只有团课「${other.session.details?.name}」，你没有报名，我也动不了。`]
    return /团[课训跑练]/.test(glance.question)
      ? [`${day ? dayText(day, today) : '往后四周'}没有团课。`, '要动你自己的课，说一声是哪天、哪一堂。']
      : null
  }
  // The team is looked up by the session's own plan, so that somebody in several teams gets the
  // buttons of a leader only where he is one.
  const team = teamsOf(world, userId).find(({ id }) => id === due.session.plan.teamId)
  const isLeader = team && looksAfter(team, userId)
  return [
    `${dayText(due.day, today)}的「${due.session.name}」是团课，我不替你动。`,
    does === 'free' && isLeader
      ? '你自己不去，打开那堂课点「不参加」；整堂要改点「编辑」，要取消点「删除」。'
      : whereOfTeam(glance, due),
  ]
}

/**
 * Reads the change where changeAsked finds none. Cancelling is tried before adding, and what fits
 * neither counts as a change of time. 组织的 is spared, as it tells who arranged something and
 * doesn't ask for a new session.
 */
const doesToTeam = (text: string): Does =>
  /取消|撤|删|停一次|不练了/.test(text)
    ? 'free'
    : /加[一个节堂场次]|新增|发个|发一|发起|约个|组织(?!的)/.test(text)
      ? 'add'
      : 'time'

/** His drafts change only the runner's own plan; null where it is that which shall be changed. */
export const teamChangeTold = (glance: Glance, does: Does) => toldOf(glance, does)?.map(spaced) ?? null

/**
 * Gives the lines of toldOf as they are; only teamChangeTold runs them through spaced.
 */
export const teamChangeTellers: Tellers = {
  teamChange: (glance) => toldOf(glance, changeAsked(glance.question) ?? doesToTeam(glance.question)),
}
