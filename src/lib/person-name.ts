/** What records tell of how somebody is called; each knows some of it. */
export interface Named {
  /** By the runner, who alone sees it */
  remark?: string | null
  /** In the team */
  groupNickname?: string | null
  nickname?: string | null
  /** What the service has made of these */
  username?: string | null
  displayName?: string | null
  /** The account's */
  name?: string | null
}

const FIRST_TO_LAST = ['remark', 'groupNickname', 'nickname', 'username', 'displayName', 'name'] as const

/** What somebody is called, everywhere; empty where nothing is known */
export const personName = (person: Named | null | undefined): string =>
  FIRST_TO_LAST.map((field) => person?.[field]?.trim()).find(Boolean) ?? ''
