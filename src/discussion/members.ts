import type { TeamMember } from '@/lib/api/team'

/** A team member, with what they are called on the screen */
export interface Member extends Pick<TeamMember, 'userId' | 'username' | 'avatarUrl'> {
  shownName: string
}
