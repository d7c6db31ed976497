import { shiftDateKey, toDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { sessionTimePlaceText } from '../../../src/training/workout/time-place.ts'
import { trimmedText } from '../../../src/lib/checks.ts'
import { agreedRuns } from '../../agreed-runs.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { dayText, shortNumber } from '../../figures/words.ts'
import { zoneOf } from '../../people.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { teamsOf } from '../../teams/teams.ts'

/** Whom the runner can meet, when and where: the team, also where they haven't signed up, and friends */

const ASKS_WHEN = /几点|哪里|在哪|集合|碰头|什么时候|哪天|周几|是不是|还在/
const ASKS_WHAT = /(跑|练|上)(的是)?什么|什么课|多少公里|几公里|多远|(有|没)(没有)?.{0,4}(课|活动|训练|约跑)/
/** 我能只跑一半不 asks, 改成一半 wants it. */
export const ASKS_LEAVE = /能不能|[能可].{0,12}[不吗没][?？]*$|[行可]不[行可]|行吗|可以.{0,10}吗/

const DAYS_AHEAD = 28

export function nextOfTeam({ world, userId, question, today }: Glance) {
  const [period] = periodsIn(question, today, 'future').filter(({ to }) => to >= today)
  const sessions = teamsOf(world, userId)
    .filter(
      ({ name }, _, all) => !all.some((team) => question.includes(team.name)) || question.includes(name),
    )
    .flatMap((team) => sessionsOfTeam(world, team, today, shiftDateKey(today, DAYS_AHEAD)))
    .sort((one, other) => one.date.localeCompare(other.date))
  const dayOf = ({ date }: { date: string }) => date.slice(0, 10)
  const onDays = sessions.find((one) => !period || (dayOf(one) >= period.from && dayOf(one) <= period.to))
  const session = onDays ?? sessions[0]
  return session && { session, day: dayOf(session), missed: onDays ? undefined : period }
}

/** Null where it asks neither when nor what; whether half of it is possible, the session itself says. */
export function teamSessionTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const isHalf =
    ASKS_LEAVE.test(question) && /一半|半程|短|少跑|提前(走|回|折)|早点?(走|回)|先(走|撤)|只跑/.test(question)
  if (/好[?？]*$|合适|建议|该|怎么/.test(question)) return null
  if (!isHalf && !ASKS_WHEN.test(question) && !ASKS_WHAT.test(question)) return null
  const next = nextOfTeam(glance)
  if (!next) return null
  const { session, day, missed } = next
  const where = sessionTimePlaceText(session.details).replace(' · ', '在')
  const what = `${dayText(day, today)}的「${session.details?.name}」${where && `，${where}集合`}。`
  const more = trimmedText(session.details?.description)
  if (isHalf)
    return ['可以，跑到一半折返就行，出发前跟领队说一声。', `${what}${more}`, '你自己的课表不用改。']
  return [
    ...(missed ? [`${dayText(missed.from, today)}队里没有排课。下一次是${what}`] : [what]),
    ...(more ? [more] : []),
  ]
}

const INVITES = /约(了|好)?(我|的|跑|一起)|邀请?我|约跑|叫我(一起)?跑/

/** What friends have asked the runner to, or the runner them */
export function inviteTold(glance: Glance, mateId?: number): string[] | null {
  const { world, userId, question, today, now } = glance
  if (
    !INVITES.test(question) ||
    !(/谁/.test(question) || ASKS_WHEN.test(question) || ASKS_WHAT.test(question))
  )
    return null
  const zone = zoneOf(world, userId)
  const invite = agreedRuns(world, userId).find(
    ({ inviteAt, person }) => Date.parse(inviteAt) >= now.getTime() && (!mateId || person.user.id === mateId),
  )
  if (!invite) return ['往后几天没有人约你跑步。', '[做：打开好友的聊天，点加号约一次]。']
  const { inviteAt, invitePlace, inviteDistanceKm, inviteResponse, mine, person } = invite
  const name = person.user.nickname ?? ''
  const when = `${dayText(toDateKey(inviteAt, zone), today)}${zonedTimeOfDay(inviteAt, zone).slice(0, 5)}`
  const facts = [when, invitePlace, inviteDistanceKm && `${shortNumber(inviteDistanceKm)}公里`]
  return [
    `${mine ? `你约了${name}` : `${name}约你`}：${facts.filter(Boolean).join('，')}。`,
    ...(mine || inviteResponse ? [] : [`还没有回，[做：打开和${name}的聊天，点一下去不去]。`]),
  ]
}
