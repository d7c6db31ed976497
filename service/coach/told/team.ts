import type { Glance } from '../../figures/glance.ts'
import { people } from '../../people.ts'
import { looksAfter, teamsOf, type Team } from '../../teams/teams.ts'
import { groupsSeen } from '../../teams/training-groups.ts'
import type { Tellers } from './tellers.ts'

/** The asking one's team, as all that is told of it needs it */

export type Told = (glance: Glance, team: Team) => string[] | null

const named = (teams: readonly Team[], { question }: Glance) =>
  teams.find(({ name }) => question.includes(name))

/** Of those that the asking one looks after the one it names, else the first */
export function teamLedBy(glance: Glance): Team | undefined {
  const led = teamsOf(glance.world, glance.userId).filter((team) => looksAfter(team, glance.userId))
  return named(led, glance) ?? led[0]
}

/** The one it names, else the one that the asking one looks after */
function teamMeant(glance: Glance): Team | undefined {
  const own = teamsOf(glance.world, glance.userId)
  return named(own, glance) ?? teamLedBy(glance) ?? own[0]
}

const SEXES = [
  [/女(生|的|队员|跑者)/, 'FEMALE', '女生'],
  [/男(生|的|队员|跑者)/, 'MALE', '男生'],
] as const
const sexAsked = ({ question }: Glance) => {
  const asked = SEXES.filter(([named]) => named.test(question))
  return asked.length === 1 ? asked[0] : undefined
}

/** All in the team, or only the women or the men where the question is about them */
export function membersAsked(glance: Glance, team: Team): number[] {
  const [, gender] = sexAsked(glance) ?? []
  return [...team.members.keys()].filter((id) => !gender || people(glance.world).get(id)?.gender === gender)
}
export const amongWhom = (glance: Glance) => {
  const [, , name] = sexAsked(glance) ?? []
  return name ? `队里的${name}中` : '队里'
}

const MOST_NAMED = 8
export const listed = (names: readonly string[]) =>
  names.slice(0, MOST_NAMED).join('、') + (names.length > MOST_NAMED ? ` 等${names.length}人` : '')

export const namesOf = ({ world, userId }: Glance, ids: readonly number[] = []) =>
  ids.flatMap((id) => (id === userId ? '你' : (people(world).get(id)?.nickname ?? [])))

/** Most have run it. */
export const FALLBACK_METRES = 10_000
/** Over that: hardly any team's fast group is too fast for them. */
export const QUICK_SECONDS = 42 * 60

export const groupsOf = (glance: Glance, team: Team) =>
  groupsSeen(glance.world, team, glance.userId).groups.map(({ name, userIds }) => ({
    name,
    userIds,
    names: namesOf(glance, userIds),
  }))

/** Each with the team that is meant */
export const ofTeam = (tellers: Record<string, Told>): Tellers =>
  Object.fromEntries(
    Object.entries(tellers).map(([name, tell]) => [
      name,
      (glance) => {
        const team = teamMeant(glance)
        return team
          ? tell(glance, team)
          : ['你还没有加入跑团。', '[做：在下面的「群组」里找一个离你近的]，慢组最好进。']
      },
    ]),
  )
