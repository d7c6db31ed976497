import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { sessionTimeAndPlace } from '../../../src/training/workout/time-place.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { teamsOf, type Team } from '../../teams/teams.ts'

/** The team's next session, also where the runner hasn't signed up: when and where */

const DAYS_AHEAD = 28

const KINDS = [
  [/长距离|拉练/, /长距离|拉练|长跑/],
  [/间歇/, /间歇|重复/],
] as const

/** On the day that is asked of, else the next one, and which day it missed */
export function nextOfTeam({ world, userId, question, today }: Glance, of?: Team) {
  const [period] = periodsIn(question, today, 'future').filter(
    ({ from, to }) => to >= today && from >= mondayOf(today),
  )
  const own = teamsOf(world, userId)
  const named = own.filter(({ name }) => question.includes(name))
  const sessions = (of ? [of] : named.length ? named : own)
    .flatMap((team) => sessionsOfTeam(world, team, today, shiftDateKey(today, DAYS_AHEAD)))
    .sort((one, other) => one.date.localeCompare(other.date))
  const dayOf = ({ date }: { date: string }) => date.slice(0, 10)
  // 给慢组减两个 400
  const [metres = ''] = /(?<!\d)\d{3,4}(?!\d|年)/.exec(question) ?? []
  const byName = sessions.find(
    ({ details }) =>
      details?.name &&
      (question.includes(details.name) || (!period && metres && details.name.includes(metres))),
  )
  // 下次长距离去哪跑, where the next session is another one
  const [, kind] = (!period && KINDS.find(([asked]) => asked.test(question))) || []
  const ofKind = kind && sessions.find(({ details }) => kind.test(details?.name ?? ''))
  const onDays =
    byName ??
    ofKind ??
    sessions.find((one) => !period || (dayOf(one) >= period.from && dayOf(one) <= period.to))
  const session = onDays ?? sessions[0]
  return session && { session, day: dayOf(session), missed: onDays ? undefined : period }
}

export type Next = NonNullable<ReturnType<typeof nextOfTeam>>

export const ASKS_PLACE = /在哪(?!天)|哪里|哪儿|哪个门|地点|地址|什么地方/

/** A time between the quarters stands in the text. */
export function whereText({ session: { details } }: Next, question: string): string {
  const { time, location } = sessionTimeAndPlace(details)
  const [clock = time] =
    /\d{1,2}:\d{2}/.exec(/\d/.test(time ?? '') ? time! : (details?.description ?? '')) ?? []
  const place = location && `在${location}集合`
  return (ASKS_PLACE.test(question) ? [place, clock] : [clock, place]).filter(Boolean).join('，')
}
