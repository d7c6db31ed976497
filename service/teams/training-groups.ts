/*
 * Keeps each team's training groups in a world, works out what one viewer sees of them and changes
 * them on request. The exported functions reach the groups through `groupsIn` and write into the
 * record it returns, so nothing has to be saved afterwards. Changes answer null on success and an
 * error code otherwise, and they check before they write, so a refused request leaves the groups
 * as they were. Membership is stored only in the groups' `userIds`: whoever is in none of them is
 * ungrouped.
 */
import type { TrainingGroups } from '../../src/lib/api/training-groups.ts'
import { listOrEmpty } from '../../src/lib/checks.ts'
import writtenTeams from '../data/teams.json'
import { sampleId, type SampleName } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { managesTeam, type Team } from './teams.ts'

/** A team's training groups, such as 快组; every member belongs to one at most. */

interface Groups {
  all: { id: number; name: string; userIds: number[] }[]
  isOpen: boolean
}

/**
 * Per team. `createGroup` compares before it adds, so the 20th group still succeeds and the 21st
 * is refused.
 */
const MAX = 20
const LONGEST_NAME = 20

const everyTeams = worldPart('training-groups', () => {
  let nextId = 1
  const byTeam = new Map(
    writtenTeams.teams.map(({ id, groups = [] }): [number, Groups] => [
      id,
      {
        all: groups.map(({ name, members }) => ({
          id: nextId++,
          name,
          userIds: members.map((member) => sampleId[member as SampleName]),
        })),
        isOpen: true,
      },
    ]),
  )
  // By now `nextId` is past the written groups: after three of them it is 4. All teams share the
  // one counter, so an id never occurs in two teams.
  return { byTeam, nextId }
})

function groupsIn(world: World, teamId: number): Groups {
  const { byTeam } = everyTeams(world)
  // A team without written data begins with no groups, visible to all. Unless this new record is
  // stored, the next call would make another and lose the changes.
  const own = byTeam.get(teamId) ?? { all: [], isOpen: true }
  byTeam.set(teamId, own)
  return own
}

/** If the groups are hidden, ordinary members only see their own, with nobody else in it. */
export function visibleGroups(world: World, team: Team, viewerId: number): TrainingGroups {
  const { all, isOpen } = groupsIn(world, team.id)
  const canManage = managesTeam(team, viewerId)
  const own = all.find(({ userIds }) => userIds.includes(viewerId))
  // For a viewer without a group, `own` is undefined and equals no group, so hidden groups give an
  // empty list.
  const seen = canManage || isOpen ? all : all.filter((group) => group === own)
  const grouped = new Set(all.flatMap(({ userIds }) => userIds))
  return {
    groups: seen.map(({ id, name, userIds }) => ({
      id,
      name,
      userIds: userIds.filter(
        (userId) => team.members.has(userId) && (canManage || isOpen || userId === viewerId),
      ),
    })),
    ungroupedUserIds: canManage || isOpen ? [...team.members.keys()].filter((id) => !grouped.has(id)) : [],
    canManage,
    visibleToMembers: isOpen,
    myGroupId: own?.id ?? null,
  }
}

/**
 * `createGroup` passes no `id`, so every group with the same name counts as a clash. `renameGroup`
 * passes its own, so that a group may keep its name.
 */
const nameFault = ({ all }: Groups, name: unknown, id?: number): string | null => {
  if (typeof name !== 'string' || !name.trim() || name.trim().length > LONGEST_NAME)
    return 'training-group-name-invalid'
  return all.some((group) => group.name === name.trim() && group.id !== id)
    ? 'training-group-name-taken'
    : null
}

/** Returns an error code, or null */
export function assignToGroup(world: World, team: Team, groupId: unknown, userIds: unknown): string | null {
  const { all } = groupsIn(world, team.id)
  const wanted = listOrEmpty(userIds).map(Number)
  const group = all.find(({ id }) => id === groupId)
  if (groupId !== null && !group) return 'training-group-not-found'
  if (!wanted.every((id) => team.members.has(id))) return 'member-not-in-team'
  // Removing them everywhere first, even from the target, keeps everybody in one group at most.
  // Moving 7 from [7, 8] to [9] leaves [8] and [9, 7]. With `groupId` null nothing is added
  // afterwards, so they end up ungrouped.
  for (const other of all) other.userIds = other.userIds.filter((id) => !wanted.includes(id))
  group?.userIds.push(...wanted)
  return null
}

export function createGroup(world: World, team: Team, name: unknown, userIds: unknown): string | null {
  const groups = groupsIn(world, team.id)
  const fault = nameFault(groups, name)
  if (fault) return fault
  if (groups.all.length >= MAX) return 'training-group-limit-reached'
  // `assignToGroup` checks this too, but only once the group exists; a stranger among the ids
  // would then leave an empty group behind.
  if (!listOrEmpty(userIds).every((id) => team.members.has(Number(id)))) return 'member-not-in-team'
  const id = everyTeams(world).nextId++
  groups.all.push({ id, name: String(name).trim(), userIds: [] })
  return assignToGroup(world, team, id, userIds)
}

export function renameGroup(world: World, team: Team, id: number, name: unknown): string | null {
  const groups = groupsIn(world, team.id)
  const group = groups.all.find((one) => one.id === id)
  if (!group) return 'training-group-not-found'
  const fault = nameFault(groups, name, id)
  if (!fault) group.name = String(name).trim()
  return fault
}

export function removeGroup(world: World, team: Team, id: number): string | null {
  const groups = groupsIn(world, team.id)
  if (!groups.all.some((one) => one.id === id)) return 'training-group-not-found'
  groups.all = groups.all.filter((one) => one.id !== id)
  return null
}

export function setGroupsVisible(world: World, team: Team, isOpen: unknown): string | null {
  if (typeof isOpen !== 'boolean') return 'invalid-request'
  groupsIn(world, team.id).isOpen = isOpen
  return null
}
