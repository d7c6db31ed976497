/*
 * Answers questions about the runner's team and about runs arranged with friends. Most team
 * answers start from teamMeant, which settles on one of the runner's own teams, and those about
 * sessions go through sessionMeant, which adds the next suitable session. Rankings, best times and
 * injuries then go through the members one by one and use only what each of them shares, which is
 * why the texts say that some may be missing. invitedAnswer stands apart and needs no team.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { sumOf, trimmedText } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, toDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { sessionTimePlaceText } from '../../../src/training/workout/time-place.ts'
import { agreedRuns } from '../../agreed-runs.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { mayRun } from '../../figures/limits.ts'
import { dayText, shortNumber, tableOf } from '../../figures/words.ts'
import { people, timeZoneOf } from '../../people.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { managesTeam, teams, teamsOf, type Team } from '../../teams/teams.ts'
import { normalizeQuestion } from '../parsing/plain.ts'
import { bestEffortMetres } from './bests.ts'
import { ASK_MATE_DIRECTLY, injuryShown, mateOf } from './mates.ts'
import { kmText } from './records.ts'
import { isWithinPeriod, sharedBests, sharedRecords } from './runs-meant.ts'

/** What the coach says about the runner's team, and about runs arranged with friends */

const nameOf = ({ world, userId }: Glance, id: number) =>
  id === userId ? '你' : (people(world).get(id)?.nickname ?? '一位队友')

const MAX_NAMED = 8
/**
 * The number at the end is the whole count, not the rest: ten people give eight names and 等10人.
 */
const listed = (glance: Glance, ids: readonly number[]) =>
  ids
    .slice(0, MAX_NAMED)
    .map((id) => nameOf(glance, id))
    .join('、') + (ids.length > MAX_NAMED ? `等${ids.length}人` : '')

/**
 * The team that the question names first, else the one that the conversation is about; undefined without either. It may
 * be a team that the runner has left, because 江湾跑团二队 never means 江湾跑团, and is null if it no longer exists.
 * 队里 means an own team, so 给队里加一节周三夜跑 doesn't name somebody else's team 周三夜跑.
 */
export function teamNamed({ world, userId, teamId, parsed: { text } }: Glance): Team | null | undefined {
  // All teams, not just the runner's, because the question may name one that the runner has left.
  const all = teams(world)
  const ofConversation = all.find(({ id }) => id === teamId)
  // The client writes 团队课表（江湾跑团二队）. If that team was renamed, a part of its old name isn't another team.
  const isInBrackets = text.includes('团队课表（')
  // Gives the position of the team's name in the question, or -1. In a client's text the brackets
  // are part of the search, so only the full name matches and not a part of it.
  const placeOf = ({ name }: Team) => {
    const words = normalizeQuestion(name)
    return text.indexOf(isInBrackets ? `（${words}）` : words)
  }
  const own = teamsOf(world, userId)
  const meansOwn = !isInBrackets && /(^|[给在帮为把们到])[队团群]里/.test(text)
  // When 队里 means an own team, other teams stay only if their name contains that of an own one.
  // For a member of 江湾跑团, 江湾跑团二队 can still be found, while 周三夜跑 is ruled out.
  const others = all.filter((team) => !meansOwn || own.some(({ name }) => team.name.includes(name)))
  // The earliest name wins, and at the same position the longest: 江湾跑团二队 also contains 江湾跑团 at its
  // start. The sort is stable, so among equal names the conversation's team comes first, then own
  // teams. A team may be in the list twice, which doesn't change the winner.
  const [named] = [...(ofConversation ? [ofConversation] : []), ...own, ...others]
    .filter((team) => placeOf(team) >= 0)
    .sort((one, other) => placeOf(one) - placeOf(other) || other.name.length - one.name.length)
  // Null means that a team was meant but can't be found, either the one in brackets or the one
  // with the conversation's id. Undefined means that nothing points to a team.
  return named ?? ofConversation ?? (isInBrackets || teamId !== null ? null : undefined)
}

/** In a team's discussion that team, otherwise the one that the question names, one that the runner manages, or the first */
function teamMeant(glance: Glance): Team | undefined {
  // Each way out picks from the runner's own teams, so the answers below never speak about a team
  // the runner isn't in. In a discussion there is no fallback: a runner outside that team gets
  // undefined.
  const { world, userId, readers } = glance
  const own = teamsOf(world, userId)
  if (readers) return own.find(({ id }) => id === readers.teamId)
  const named = teamNamed(glance)
  // If the question names a team that isn't the runner's own, the search goes on with a managed
  // team and then the first.
  return own.find((team) => team === named) ?? own.find((team) => managesTeam(team, userId)) ?? own[0]
}

// ---- The next session ----

const DAYS_AHEAD = 28
const NO_TEAM = ['你还没有加入跑团。', '[做：在「群组」里找一个，或者自己建一个]。']

/** The team's next session, if possible in the period that the question names */
const sessionMeant = memoize((glance) => {
  // Null has two causes, no team or no session in the next four weeks; noSession tells them apart
  // afterwards.
  const { world, today, parsed } = glance
  const team = teamMeant(glance)
  if (!team) return null
  const sessions = sessionsOfTeam(world, team, today, shiftDateKey(today, DAYS_AHEAD)).sort((one, other) =>
    one.date.localeCompare(other.date),
  )
  // Only the first period counts. If it holds no session, the next one after today is used instead
  // and missed keeps the period, so that the answers can say so.
  const [period] = parsed.ahead
  const session =
    sessions.find(({ date }) => !period || isWithinPeriod(period)(date.slice(0, 10))) ?? sessions[0]
  if (!session) return null
  // Cuts the session's date to its first ten characters so that it compares with date keys.
  const day = session.date.slice(0, 10)
  const missed = period && !isWithinPeriod(period)(day) ? period : null
  return { team, session, day, missed, title: `${dayText(day, today)}的「${session.details?.name}」` }
})

/** Says that the period in the question has no session; otherwise empty */
const missedText = ({ missed }: NonNullable<ReturnType<typeof sessionMeant>>) =>
  missed ? `${missed.name}没有团课，下一次是` : ''

const noSession = (glance: Glance) => (teamMeant(glance) ? ['往后四周没有排团课。'] : NO_TEAM)

export function teamNextAnswer(glance: Glance): string[] {
  const next = sessionMeant(glance)
  if (!next) return noSession(glance)
  const { session, title } = next
  // Turns the separator between time and place into 在 to make a sentence. If there is no text, the
  // whole clause about meeting is left out.
  const where = sessionTimePlaceText(session.details).replace(' · ', '在')
  const what = `${title}${where && `，${where}集合`}。`
  const more = trimmedText(session.details?.description)
  return [`${missedText(next)}${what}`, ...(more ? [more] : [])]
}

export function teamAttendanceAnswer(glance: Glance): string[] {
  const next = sessionMeant(glance)
  if (!next) return noSession(glance)
  const { engagedUsers: coming, declinedUsers: out } = next.session
  // missedText ends in 下一次是, so the title has to follow it and a comma closes that part before the
  // attendance.
  const session = next.missed ? `${missedText(next)}${next.title}，` : next.title
  // Whoever is in neither list hasn't replied. Either list may be absent, and then nobody is taken
  // to be in it.
  const open = [...next.team.members.keys()].filter((id) => !coming?.includes(id) && !out?.includes(id))
  return [
    coming?.length
      ? `${session}有${coming.length}人参加：${listed(glance, coming)}。`
      : `${session}还没有人报名。`,
    ...(out?.length ? [`说了不来的：${listed(glance, out)}。`] : []),
    ...(open.length ? [`还没回复的有${open.length}人：${listed(glance, open)}。`] : []),
  ]
}

export function mateAttendanceAnswer(glance: Glance): string[] | null {
  const mate = mateOf(glance)
  const next = sessionMeant(glance)
  if (!mate) return null
  // The session found for another day says nothing about the day in the question, so the mate's
  // reply to it isn't used.
  if (!next || next.missed) return [`那天没有团课，${mate.name}来不来我不知道。`, ASK_MATE_DIRECTLY]
  if (next.session.engagedUsers?.includes(mate.id)) return [`来，${next.title}${mate.name}报了名。`]
  const hasDeclined = next.session.declinedUsers?.includes(mate.id)
  return [`${next.title}${mate.name}${hasDeclined ? '说了不来' : '还没有报名'}。`]
}

// ---- The team's training and injuries ----

export function teamRankingAnswer(glance: Glance): string[] {
  const { parsed, today } = glance
  const team = teamMeant(glance)
  if (!team) return NO_TEAM
  const period = parsed.past.find(({ from }) => from <= today) ?? {
    from: mondayOf(today),
    to: today,
    name: '这周',
  }
  // sharedRecords leaves out what a member doesn't show, so 0 runs can mean hidden as well as
  // idle. Members without runs stay in the list, as the question about the least needs them.
  const ranked = [...team.members.keys()]
    .map((id) => {
      const { activities } = sharedRecords(glance, id)
      const runs = activities.filter((one) => isRun(one) && isWithinPeriod(period)(dayOf(one)))
      return { id, runs: runs.length, km: sumOf(runs.map(kilometresOf)) }
    })
    .sort((one, other) => other.km - one.km)
  if (parsed.isLeast) {
    const idle = ranked.filter(({ runs }) => !runs).map(({ id }) => id)
    // Members who show an injury with status STOPPED remain among those without runs but are also
    // named separately, so that nobody urges them on.
    const resting = idle.filter((id) => injuryShown(glance, id)?.status === 'STOPPED')
    // The list runs from most to least, so the last member with a run has the least. It is read
    // only if nobody is idle, and then it exists.
    const least = ranked.filter(({ runs }) => runs).at(-1)
    return [
      idle.length
        ? `${period.name}还没有记录的有${idle.length}人：${listed(glance, idle)}。`
        : `${period.name}人人都跑了，最少的是${nameOf(glance, least!.id)}，${kmText(least!.km)}。`,
      ...(resting.length ? [`${listed(glance, resting)}带着伤在停练，不用催。`] : []),
      '也可能只是表没同步，或者不给队里看。',
    ]
  }
  const [top] = ranked
  // Also applies when the runs that can be seen have no distance at all.
  if (!top?.km) return [`${period.name}队里还没有看得到的跑步。`]
  // The number of people and the team's total cover everybody who ran, while the table stops at
  // five rows.
  const active = ranked.filter(({ runs }) => runs)
  return [
    `${period.name}跑得最多的是${nameOf(glance, top.id)}，${kmText(top.km)}；全队${kmText(sumOf(ranked.map(({ km }) => km)))}，${active.length}个人跑了。`,
    tableOf(
      ['谁', '公里', '次'],
      active.slice(0, 5).map(({ id, km, runs }) => [nameOf(glance, id), Math.round(km), runs]),
    ),
    '藏起来的和没同步的，我数不到。',
  ]
}

export function teamFastestAnswer(glance: Glance): string[] {
  const { userId, parsed } = glance
  const team = teamMeant(glance)
  if (!team) return NO_TEAM
  // Without a distance that bestEffortMetres recognizes, the question is taken to be about 10 km.
  const metres = bestEffortMetres(parsed.km) ?? 10_000
  const label = bestEffortDistanceLabel(metres)
  // Members who don't share their best times, or have none at this distance, drop out here. Ranks
  // and counts below therefore refer to the visible times only.
  const best = [...team.members.keys()]
    .flatMap((id) => {
      const found = sharedBests(glance, id).find(({ distanceM }) => distanceM === metres)
      return found?.best ? [{ id, seconds: found.best.elapsedSeconds }] : []
    })
    .sort((one, other) => one.seconds - other.seconds)
  const [first] = best
  if (!first) return [`${label}队里还没有看得到的成绩。`]
  // findIndex gives -1 if the runner has no time here, so own becomes 0, and 1 means the fastest.
  // The rank is told only from second place on, as the sentence before already names the first.
  const own = best.findIndex(({ id }) => id === userId) + 1
  return [
    `${label}最快的是${nameOf(glance, first.id)}，${formatClockDuration(first.seconds)}。`,
    ...(own > 1 ? [`你排第${own}，看得到的有${best.length}人。`] : []),
    tableOf(
      ['谁', '成绩'],
      best.slice(0, 5).map(({ id, seconds }) => [nameOf(glance, id), formatClockDuration(seconds)]),
    ),
  ]
}

export function teamInjuriesAnswer(glance: Glance): string[] {
  const team = teamMeant(glance)
  if (!team) return NO_TEAM
  // Leaves out the runner who asks, and shows of each injury only the first part of the body site
  // and the status.
  const hurt = [...team.members.keys()].flatMap((id) => {
    const worst = id === glance.userId ? null : injuryShown(glance, id)
    return worst
      ? `${nameOf(glance, id)}（${worst.bodySite.split(' · ')[0]}，${injuryStatusLabel(worst.status)}）`
      : []
  })
  return [
    hurt.length
      ? `看得到的有${hurt.length}人带着伤：${hurt.join('、')}。`
      : '看得到的队员里，现在没有人带着伤。',
    '不愿意给队里看的，我也看不到。[做：团课前问一圈哪里不舒服]。',
  ]
}

// ---- Friends ----

/** The next run to which the runner or a friend has invited the other, leaving out declined ones */
export function invitedAnswer(glance: Glance): string[] {
  const { world, userId, today, now, parsed } = glance
  const zone = timeZoneOf(world, userId)
  const [mateId] = parsed.mates
  // find takes the first match, so the order in which agreedRuns lists the invitations decides
  // which one is told. One without a reply still counts; only declined and past ones are skipped,
  // and a named mate narrows the search.
  const invite = agreedRuns(world, userId).find(
    ({ inviteAt, inviteResponse, person }) =>
      inviteResponse !== 'DECLINED' &&
      Date.parse(inviteAt) >= now.getTime() &&
      (!mateId || person.user.id === mateId),
  )
  // The suggestion to arrange a run is given only if mayRun allows running.
  if (!invite)
    return ['往后几天没有人约你跑步。', ...(mayRun(glance) ? ['[做：打开好友的聊天，点加号约一次]。'] : [])]
  const { inviteAt, invitePlace, inviteDistanceKm, inviteResponse, mine, person } = invite
  const name = person.user.nickname ?? ''
  // Day and time must both come from the runner's time zone: 23:30 UTC on 1 May is 07:30 on 2 May
  // in Shanghai. The time is cut to hours and minutes.
  const when = `${dayText(toDateKey(inviteAt, zone), today)}${zonedTimeOfDay(inviteAt, zone).slice(0, 5)}`
  // Place and distance are optional and disappear from the sentence if they aren't set. The
  // reminder to reply comes only when the friend did the inviting and there is no response yet.
  const facts = [when, invitePlace, inviteDistanceKm && `${shortNumber(inviteDistanceKm)}公里`]
  return [
    `${mine ? `你约了${name}` : `${name}约你`}：${facts.filter(Boolean).join('，')}。`,
    ...(mine || inviteResponse ? [] : [`还没回复，[做：打开和${name}的聊天，点一下去不去]。`]),
  ]
}
