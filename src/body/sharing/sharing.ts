import { computed } from 'vue'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { HEALTH_SHARING_KEY, injuryApi, injurySharingKey, type InjurySharingTeam } from '@/lib/api/injuries'
import { memberStatusSharingApi, rawRecoverySharingApi, type RawRecoverySharing } from '@/lib/api/preferences'
import { useRead } from '@/lib/requests/read'
import { isAdminsOnlySharing } from './sharing-texts'

/** How often sharing is read again: settings change on other devices, and teams get new members. */
const FRESH_MS = 10 * 60_000

export const summarySharingKey = [HEALTH_SHARING_KEY, 'summary'] as const
/** The summary has one switch for all teams. */
export function useSummarySharing() {
  const read = useRead(summarySharingKey, memberStatusSharingApi.get, { every: FRESH_MS })
  return {
    ...read,
    /** Undefined until it has been read */
    isShared: computed(() => read.data.value && read.data.value.memberStatusShared !== false),
  }
}

interface SharedTeam {
  teamId: number
  teamName: string
  shared: boolean
}

/** Something that the runner shares with each team separately */
export interface TeamSharing<Team extends SharedTeam> {
  key: readonly string[]
  /** Whether the team's switch is on */
  isOpen: (team: Team) => boolean
  load: () => Promise<ApiEnvelope<{ teams: Team[] }>>
  decide: (teamId: number, isShared: boolean) => Promise<ApiEnvelope<{ teams: Team[] }>>
}

/** Sleep, HRV and resting heart rate of every night */
export const nightSharing: TeamSharing<RawRecoverySharing['teams'][number]> = {
  key: [HEALTH_SHARING_KEY, 'nights'],
  isOpen: ({ shared }) => shared,
  load: rawRecoverySharingApi.get,
  decide: rawRecoverySharingApi.set,
}
export const injurySharing: TeamSharing<InjurySharingTeam> = {
  key: injurySharingKey,
  isOpen: ({ shared }) => shared,
  load: injuryApi.sharing,
  decide: injuryApi.setSharing,
}
/** Like `injurySharing`, but the switch is only on if the whole team sees the injuries, not just its managers */
export const wholeTeamSharing: TeamSharing<InjurySharingTeam> = {
  ...injurySharing,
  isOpen: (team) => team.shared && !isAdminsOnlySharing(team),
}

export const useTeamSharing = <Team extends SharedTeam>({ key, load }: TeamSharing<Team>) =>
  useRead(key, load, { every: FRESH_MS })
export const useInjurySharing = () => useTeamSharing(injurySharing)
