/*
 * Stores named groups of members for the teams of a world, starting with one sample group. Tags of
 * all teams share a list and a counter, and teamId stays inside the store: readers get copies
 * without it.
 */
import type { ParticipantTag } from '../../src/lib/api/team.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** Named groups of members who often train together */

const tags = worldPart('participant-tags', () => ({
  all: [
    {
      id: 1,
      teamId: 501,
      name: '竞速组',
      userIds: [sampleId.captain, sampleId.member, sampleId.gaoming, sampleId.liangdong, sampleId.qinchuan],
    },
  ] as (ParticipantTag & { teamId: number })[],
  nextId: 2,
}))

export const tagsOf = (world: World, teamId: number): ParticipantTag[] =>
  tags(world)
    .all.filter((tag) => tag.teamId === teamId)
    .map(({ id, name, userIds }) => ({ id, name, userIds }))

/** The new tag, or an error code */
export function addTag(world: World, teamId: number, body: unknown): ParticipantTag | string {
  const { name, userIds } = isRecord(body) ? body : {}
  if (typeof name !== 'string' || !name.trim() || !Array.isArray(userIds) || !userIds.length)
    return 'invalid-request'
  // Compared without surrounding spaces but with regard to case, and only within the team, so two
  // teams can use the same name.
  if (tagsOf(world, teamId).some((tag) => tag.name === name.trim())) return 'participant-tag-duplicated'
  const store = tags(world)
  const tag = { id: store.nextId++, name: name.trim(), userIds: userIds.map(Number) }
  store.all.push({ ...tag, teamId })
  return tag
}

export function removeTag(world: World, teamId: number, id: number) {
  const store = tags(world)
  // A tag stays if either its team or its id differs, so the id of another team's tag removes
  // nothing.
  store.all = store.all.filter((tag) => tag.teamId !== teamId || tag.id !== id)
}
