/** The names of a person; each kind of record has some of them. */
export interface PersonNames {
  /** A private name for them: the runner's own, or one that a team's managers share */
  remark?: string | null
  /** Their name in the team */
  groupNickname?: string | null
  nickname?: string | null
  username?: string | null
  displayName?: string | null
  /** The name of their account */
  name?: string | null
}

const BY_PRIORITY = ['remark', 'groupNickname', 'nickname', 'username', 'displayName', 'name'] as const

const nameFrom = (person: PersonNames | null | undefined, fields: readonly (keyof PersonNames)[]): string =>
  fields.map((field) => person?.[field]?.trim()).find(Boolean) ?? ''

/** What somebody is called on the runner's own screen; empty if no name is known */
export const personName = (person: PersonNames | null | undefined) => nameFrom(person, BY_PRIORITY)

/**
 * The name for anything that leaves the screen: copied, sent or captured. It is never the runner's private `remark`.
 */
export const nameForOthers = (person: PersonNames | null | undefined) =>
  nameFrom(person, BY_PRIORITY.slice(1))
