import type { PaceGroupFields, SignupPaceGroup } from '@/lib/api/team-discussion'
import { isSame, mergeFields } from '@/lib/form'

/** A pace group of a sign-up while somebody edits it */
export interface PaceGroupDraft {
  /** Absent until it is saved */
  id?: number
  name: string
  pace: string
  /** A group with people in it can't be removed. */
  goingCount?: number
}

export const MAX_GROUPS = 6
export const LONGEST_NAME = 12
export const LONGEST_PACE_TEXT = 16

export const defaultPaceGroups = (): PaceGroupDraft[] =>
  ['快组', '中组', '慢组'].map((name) => ({ name, pace: '' }))

export function nextPaceGroupName(groups: readonly PaceGroupDraft[]): string {
  const taken = new Set(groups.map(({ name }) => name.trim()))
  let number = groups.length + 1
  while (taken.has(`第 ${number} 组`)) number += 1
  return `第 ${number} 组`
}

export const paceGroupsFromSignup = (groups: readonly SignupPaceGroup[] | null | undefined) =>
  (groups ?? []).map(({ id, name, pace, goingCount, expectedCount }): PaceGroupDraft => ({
    id,
    name,
    pace: pace ?? '',
    goingCount: expectedCount ?? goingCount ?? 0,
  }))

export const paceGroupsPayload = (groups: readonly PaceGroupDraft[]): PaceGroupFields[] =>
  groups.map(({ id, name, pace }) => ({
    ...(id && { id }),
    name: name.trim(),
    pace: pace.trim() || null,
  }))

/**
 * Somebody else may change the groups at the same time: what was changed here stays, everything else is as they left
 * it.
 */
export function mergePaceGroups(
  typed: readonly PaceGroupDraft[],
  before: readonly PaceGroupDraft[],
  now: readonly PaceGroupDraft[],
): PaceGroupDraft[] {
  const here = typed.flatMap((group): PaceGroupDraft | [] => {
    const was = before.find(({ id }) => id === group.id)
    if (!was) return group
    const is = now.find(({ id }) => id === group.id)
    if (is) return { ...mergeFields(group, was, is), goingCount: is.goingCount }
    return isSame(group, was) ? [] : { name: group.name, pace: group.pace }
  })
  return [...here, ...now.filter(({ id }) => !before.some((group) => group.id === id))]
}

/** The first problem; empty if there is none. Having no groups at all is fine. */
export function validatePaceGroups(groups: readonly PaceGroupDraft[]): string {
  if (groups.length === 1) return '至少两个组，只有一个就不用分组'
  if (groups.length > MAX_GROUPS) return `最多 ${MAX_GROUPS} 个组`
  const names = new Set<string>()
  for (const group of groups) {
    const name = group.name.trim()
    if (!name) return '每个组起个名字'
    if (name.length > LONGEST_NAME) return `组名最多 ${LONGEST_NAME} 个字`
    if (names.has(name)) return `有两个组都叫「${name}」`
    if (group.pace.trim().length > LONGEST_PACE_TEXT) return `配速最多 ${LONGEST_PACE_TEXT} 个字`
    names.add(name)
  }
  return ''
}
