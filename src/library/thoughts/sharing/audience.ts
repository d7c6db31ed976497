/*
 * Words the messages about a thought's recipients, before and after it is sent.
 */
import { canShareToFriends, type LibraryShareTarget } from '../share'

/** The recipients of a thought, and how they are named */

export interface Recipient {
  id: number
  name: string
}
export interface Audience {
  teams: readonly Recipient[]
  friends: readonly Recipient[]
  isPublic: boolean
}

export const missingAudienceText = (target: LibraryShareTarget) =>
  canShareToFriends(target) ? '请选择跑团、好友或勾选全站公开' : '请选择已分享的跑团'

const NAMED = 3
/** 已发到全站公开、江湾跑团、沈南星 等 5 处 */
export function sentText({ teams, friends, isPublic }: Audience): string {
  // Public comes first, then teams, then friends. Of five recipients the first three in that order
  // are named, and 等 5 处 counts all five.
  const names = [...(isPublic ? ['全站公开'] : []), ...[...teams, ...friends].map(({ name }) => name)]
  return `已发到${names.slice(0, NAMED).join('、')}${names.length > NAMED ? ` 等 ${names.length} 处` : ''}`
}
