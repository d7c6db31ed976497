import type { DirectMessageAccess } from '../../src/lib/api/friends.ts'
import { areFriends, isBlockedBetween } from '../friendships.ts'
import { commonTeams } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { messagesBetween } from './messages.ts'

/**
 * Friends may send anything, teammates only text and questions to the coach, unless one has blocked the other. A
 * teammate who hasn't written anything yet gets only one message.
 */
export function messageAccessOf(world: World, userId: number, other: number): DirectMessageAccess {
  if (areFriends(world, userId, other))
    return { level: 'FRIEND', canSend: true, canSendRich: true, waitingForReply: false }
  const areTeammates = commonTeams(world, userId, other).length > 0 && !isBlockedBetween(world, userId, other)
  if (!areTeammates) return { level: 'NONE', canSend: false, canSendRich: false, waitingForReply: false }
  const said = messagesBetween(world, userId, other)
  const waitingForReply = said.length > 0 && said.every(({ from }) => from === userId)
  return { level: 'TEAMMATE', canSend: !waitingForReply, canSendRich: false, waitingForReply }
}
