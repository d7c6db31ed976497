import { notify } from '../notices.ts'
import { people, sampleId } from '../people.ts'
import { commonTeams } from '../teams/teams.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { canSeeActivity, visibilityFor } from './visibility.ts'

/** Runners can follow teammates: they get a notice of each new activity that they may see. */

const lastIdOf = (world: World, userId: number) =>
  Math.max(0, ...diaryOf(world, userId).activities.map(({ item }) => item.trainResult.id))

/** By follower, then by followed teammate: activities up to this id need no notice any more */
const following = worldPart('following', (world) => {
  const { runner, captain, weilai, member, rentian } = sampleId
  const followed = [captain, weilai, member, rentian].map((id) => [id, lastIdOf(world, id)] as const)
  return new Map([[runner, new Map(followed)]])
})

export const follows = (world: World, userId: number, other: number): boolean =>
  Boolean(following(world).get(userId)?.has(other))

export function follow(world: World, userId: number, other: number) {
  const own = following(world).get(userId) ?? new Map<number, number>()
  following(world).set(userId, own.set(other, lastIdOf(world, other)))
}
export const unfollow = (world: World, userId: number, other: number) =>
  void following(world).get(userId)?.delete(other)

/** Adds the notices about activities that are new since the last call. */
export function notifyFollower(world: World, userId: number) {
  for (const [other, lastId] of following(world).get(userId) ?? []) {
    const [team] = commonTeams(world, userId, other)
    const visibility = visibilityFor(world, userId, other)
    const isNew = ({ item }: { item: { trainResult: { id: number } } }) => item.trainResult.id > lastId
    const runs = team
      ? diaryOf(world, other).activities.filter((run) => isNew(run) && canSeeActivity(visibility, run))
      : []
    for (const { item } of runs)
      notify(world, userId, {
        senderId: other,
        type: 'TEAM_ACTIVITY_UPLOADED',
        title: '新的训练动态',
        content: {
          teamId: team!.id,
          targetUserId: other,
          targetName: people(world).get(other)?.nickname,
          trainResultId: item.trainResult.id,
          activityName: item.trainResult.name,
        },
      })
    following(world).get(userId)!.set(other, lastIdOf(world, other))
  }
}

/** Notices of runs are only shown as long as the follower may see the run, and with its present name. */
export function isRunStillShared(world: World, userId: number, content: Record<string, unknown>): boolean {
  const owner = Number(content.targetUserId)
  const run = people(world).has(owner) && activityWithId(diaryOf(world, owner), Number(content.trainResultId))
  if (!run || !canSeeActivity(visibilityFor(world, userId, owner), run)) return false
  content.activityName = run.item.trainResult.name
  return true
}
