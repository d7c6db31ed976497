import {
  friendsApi,
  friendsKey,
  type FriendPerson,
  type RunInvite,
  type RunTogether,
} from '@/lib/api/friends'
import { personName } from '@/lib/person-name'
import { useRead } from '@/lib/requests/read'
import { toDateKey, zonedTimeOfDay, type DateKey } from '@/lib/time'

/** Invitations to run with friends, and the runs that were done together */

export const runInvitesKey = [...friendsKey, 'run-invites']
export const useRunInvites = () => useRead(runInvitesKey, friendsApi.runInvites)
export const useRunsTogether = () => useRead([...friendsKey, 'run-together'], friendsApi.runTogether)

/** The runner's own name for a friend, or else the name that the friend uses */
export const friendName = (person: FriendPerson | null | undefined): string =>
  person ? personName({ ...person.user, remark: person.remark }) || '跑者' : ''

const HOUR_MS = 3_600_000
/** Invitations expire an hour after the time of the run, because people may be late. */
export const isInviteOver = ({ inviteAt }: { inviteAt?: string | null }, now = Date.now()) =>
  Boolean(inviteAt) && Date.parse(inviteAt!) <= now - HOUR_MS

/** The invitation waits for the runner's answer. */
export const awaitsAnswer = (invite: RunInvite): boolean =>
  !(invite.inviteResponse || invite.mine || isInviteOver(invite))

export interface InvitedRun {
  key: string
  date: DateKey
  time: string
  name: string
  userId: number
  place: string
  /** The runner hasn't answered yet. */
  isOpen: boolean
}

/** Received invitations that the runner accepted or can still answer, and sent ones that were accepted */
export const invitedRuns = (invites: readonly RunInvite[]): InvitedRun[] =>
  invites
    .filter((invite) => invite.inviteResponse === 'GOING' || awaitsAnswer(invite))
    .map((invite) => ({
      key: `run-invite:${invite.messageId}`,
      date: toDateKey(invite.inviteAt),
      time: zonedTimeOfDay(invite.inviteAt).slice(0, 5),
      name: friendName(invite.person),
      userId: invite.person.user.id,
      place: invite.invitePlace?.trim() ?? '',
      isOpen: invite.inviteResponse !== 'GOING',
    }))
    .filter(({ date }) => date)
    .sort((a, b) => `${a.date}${a.time}`.localeCompare(`${b.date}${b.time}`))

/** 和 许漫 一起跑, 和 许漫 等 3 人一起跑; null for a day without friends */
export function runTogetherOn(date: DateKey, runs: readonly RunTogether[]) {
  const people = new Map(
    runs.flatMap(({ startedAt, person }) =>
      person && toDateKey(startedAt) === date ? [[person.user.id, person] as const] : [],
    ),
  )
  const [first] = people.values()
  if (!first) return null
  const name = friendName(first)
  return {
    userId: first.user.id,
    text: people.size > 1 ? `和 ${name} 等 ${people.size} 人一起跑` : `和 ${name} 一起跑`,
  }
}
