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

const nameFrom = (person: Named | null | undefined, fields: readonly (keyof Named)[]): string =>
  fields.map((field) => person?.[field]?.trim()).find(Boolean) ?? ''

/** What somebody is called on the runner's own screen, everywhere; empty where nothing is known */
export const personName = (person: Named | null | undefined) => nameFrom(person, FIRST_TO_LAST)

/** The same for whatever leaves the screen, copied, sent or captured: the runner's own name for them stays here. */
export const nameForOthers = (person: Named | null | undefined) => nameFrom(person, FIRST_TO_LAST.slice(1))
