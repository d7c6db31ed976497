import type { TeamMember } from '@/lib/api/team'

/** A team member, with the name that the runner uses for them */
export interface Member extends Pick<TeamMember, 'userId' | 'username' | 'avatarUrl'> {
  shownName: string
}
