import type { TeamMember } from '@/lib/api/team'

/** One of the team, as whoever reads calls them */
export interface Member extends Pick<TeamMember, 'userId' | 'username' | 'avatarUrl'> {
  shownName: string
}
