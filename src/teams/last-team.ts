/*
 * Each stored value is checked when it is read, so a missing or outdated one falls back: to null
 * for the team, `teams` for the tab and the first of `TEAM_PAGES` for a page.
 */
import { isWholeNumber } from '@/lib/checks'
import { runnerId } from '@/lib/session'
import { readStored, useStored, writeStored } from '@/lib/storage'
import { TEAM_PAGES } from './pages'

/**
 * Remembers whether friends or teams were shown, which team was open and, until the browser tab is closed, which page
 * of each team.
 */

export const useLastTeam = () =>
  useStored(
    () => `klvr.team-workspace.${runnerId.value}.last-team-id`,
    (stored) => (isWholeNumber(stored) ? stored : null),
  )

export type GroupsTab = 'teams' | 'friends'
const SIDE = 'groups.segment'
export const lastGroupsTab = (): GroupsTab => (readStored(SIDE) === 'friends' ? 'friends' : 'teams')
export const saveGroupsTab = (side: GroupsTab) => writeStored(SIDE, side)

const pageKey = (teamId: number) => `klvr.team-workspace.${teamId}.section` as const
const isPage = (key: string | null) => TEAM_PAGES.some((page) => page.key === key)

export function lastTeamPage(teamId: number): string {
  // The `session` argument has to match the one in `saveLastTeamPage`, or the saved page would not
  // be found.
  const stored = readStored(pageKey(teamId), 'session')
  return stored !== null && isPage(stored) ? stored : TEAM_PAGES[0]!.key
}
export const saveLastTeamPage = (teamId: number, page: string) =>
  writeStored(pageKey(teamId), page, 'session')
/**
 * A requested page wins if it exists. An unknown one is treated like none, so the team's last page
 * opens instead.
 */
export const pageToOpen = (teamId: number, page: string | undefined) =>
  page !== undefined && isPage(page) ? page : lastTeamPage(teamId)
