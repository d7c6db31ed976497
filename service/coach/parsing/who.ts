import type { ParsedQuestion } from '../../figures/parsed-question.ts'
import { friendIdsOf, friendPerson } from '../../friendships.ts'
import { teamsOf } from '../../teams/teams.ts'
import type { World } from '../../world.ts'
import { mentionDirectory } from '../mentions.ts'

/** The people or the team that a question names */

/** 一鸣 for 陈一鸣, Alexander for Alexander 王; a name of two characters stays whole. */
const givenName = (name: string) =>
  /^\p{Script=Han}{3,4}$/u.test(name) ? name.slice(-2) : name.split(' ')[0]!

/** 老程 and 小程 for 程远山 */
const byFamily = (name: string) =>
  /^\p{Script=Han}{2,3}$/u.test(name) ? [`老${name[0]}`, `小${name[0]}`] : []

const namesOf = (name: string, remark: string | null | undefined) =>
  [name, remark, givenName(name), ...byFamily(name)].flatMap((one) => one ?? [])

export interface KnownPerson {
  id: number
  /** What the runner may call them, the nickname first */
  names: readonly string[]
}

export function knownPeople(world: World, userId: number): KnownPerson[] {
  const known = new Map<number, readonly string[]>()
  for (const { members } of mentionDirectory(world, userId))
    for (const { userId: id, self, displayName, remark } of members)
      if (!self) known.set(id, namesOf(displayName, remark))
  for (const id of friendIdsOf(world, userId)) {
    const { user, remark } = friendPerson(world, userId, id)
    known.set(id, [...(known.get(id) ?? []), ...namesOf(user.nickname!, remark)])
  }
  return Array.from(known, ([id, names]) => ({ id, names }))
}

const TEAM =
  /团队|队里|群里|团里|跑团|全队|全团|队友|队员|[咱我]们?队|大家|群友|团课|团[训练跑]|队伍|领队|[快慢中]组|谁(?!都)|[几多]少?个?人/

/** `mates` begins with the one who is named last. */
export function peopleNamedIn(
  text: string,
  known: readonly KnownPerson[],
  teams: readonly string[],
): Pick<ParsedQuestion, 'mates' | 'isOfTeam'> {
  const placeOf = ({ names }: KnownPerson) => Math.max(...names.map((name) => text.lastIndexOf(name)))
  const mates = known
    .map((one) => ({ id: one.id, place: placeOf(one) }))
    .filter(({ place }) => place >= 0)
    .sort((one, other) => other.place - one.place)
  const isOfTeam = TEAM.test(text) || teams.some((name) => text.includes(name))
  return { mates: mates.map(({ id }) => id), isOfTeam: isOfTeam || null }
}

export const teamNames = (world: World, userId: number) => teamsOf(world, userId).map(({ name }) => name)
