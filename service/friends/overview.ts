/*
 * Gathers what one person may see of others: conversations, search results, suggestions, a
 * friend's training and agreed runs. Ids from the friendship, team and message records are
 * filtered by access first and then turned into persons by `friendPerson`, from the viewer's side.
 * `userId` is usually that viewer, but in `recentActivityCards` and `weekKilometres` it is the
 * runner whose activities are passed in, since their own calendar day sets the limits.
 */
import type { FriendEntry, FriendProfile, FriendsOverview, RunInvite } from '../../src/lib/api/friends.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import {
  areFriends,
  canFriendSeeTraining,
  friendIdsOf,
  friendPerson,
  friendRequestsOf,
  friendSettings,
  isFoundBy,
  relationOf,
} from '../friendships.ts'
import { people, todayOf } from '../people.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { canSeeActivity, visibilityFor, AS_FRIEND } from '../visibility/visibility.ts'
import { activityCard } from '../talk/cards.ts'
import { commonTeams, teammatesOf } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { messageAccessOf } from './access.ts'
import { chatPartnersOf, invitesOf, isUnreadBy, messageFor, messagesBetween } from './messages.ts'

/** Friends, conversations, what friends run, and invitations, as the app shows them */

function entryOf(world: World, userId: number, other: number): FriendEntry {
  // The last element counts as the newest message, so this depends on `messagesBetween` being in
  // order of time. `every` is true for an empty list, so `awaitingMyReply` also checks the length:
  // a friend who has never written isn't waiting for an answer.
  const said = messagesBetween(world, userId, other)
  const last = said.at(-1)
  return {
    person: friendPerson(world, userId, other),
    unread: said.filter(isUnreadBy(userId)).length,
    lastMessage: last ? messageFor(world, userId, last) : null,
    awaitingMyReply: said.length > 0 && said.every(({ from }) => from === other),
  }
}

const newestFirst = (one: FriendEntry, other: FriendEntry) =>
  (other.lastMessage?.createdAt ?? '').localeCompare(one.lastMessage?.createdAt ?? '')

export function friendsOverview(world: World, userId: number): FriendsOverview {
  const entriesOf = (ids: readonly number[]) =>
    ids.map((other) => entryOf(world, userId, other)).sort(newestFirst)
  const friends = entriesOf(friendIdsOf(world, userId))
  // People who have written to the runner without being friends. A partner whose level is 'NONE'
  // gets no entry here, and so their unread messages don't count in `unreadTotal` either.
  const others = entriesOf(
    [...chatPartnersOf(world, userId)].filter(
      (other) => messageAccessOf(world, userId, other).level === 'TEAMMATE',
    ),
  )
  const { incoming, outgoing } = friendRequestsOf(world, userId)
  const personsOf = (ids: readonly number[]) => ids.map((other) => friendPerson(world, userId, other))
  return {
    friends,
    others,
    incoming: personsOf(incoming),
    outgoing: personsOf(outgoing),
    unreadTotal: sumOf([...friends, ...others].map(({ unread }) => unread)),
  }
}

export function searchPeople(world: World, userId: number, words: string) {
  const wanted = words.trim().toLowerCase()
  // Every name contains the empty text, so a blank search would otherwise list the first 20 people
  // who can be found.
  if (!wanted) return []
  // The limit comes after `isFoundBy`, so people who can't be found don't use up any of the 20
  // places, and `friendPerson` runs for at most 20.
  return [...people(world).values()]
    .filter(({ name, nickname }) => [name, nickname].some((text) => text.toLowerCase().includes(wanted)))
    .filter(({ id }) => isFoundBy(world, id, userId))
    .slice(0, 20)
    .map(({ id }) => friendPerson(world, userId, id))
}

/**
 * Up to 12 teammates without a friendship, a request or a block between them and the runner. Those who share the most
 * teams with the runner come first.
 */
export const suggestedPeople = (world: World, userId: number) =>
  [...teammatesOf(world, userId)]
    .filter((other) => !relationOf(world, userId, other) && isFoundBy(world, other, userId))
    .sort((one, other) => commonTeams(world, userId, other).length - commonTeams(world, userId, one).length)
    .slice(0, 12)
    .map((other) => friendPerson(world, userId, other))

// ---- What friends run ----

const RECENT_DAYS = 30

/**
 * Expects the activities oldest first and returns them newest first. The first day still counts:
 * on the 31st of a month, runs from the 1st are included. `reverse` works on the new array from
 * `filter`, so the caller's list keeps its order.
 */
export const recentActivityCards = (world: World, userId: number, activities: readonly Activity[]) => {
  const since = shiftDateKey(todayOf(world, userId), -RECENT_DAYS)
  return activities
    .filter((activity) => dayOf(activity) >= since)
    .reverse()
    .map((activity) => ({ ...activityCard(world, activity), date: dayOf(activity) }))
}

/**
 * Counts from Monday of the runner's current week: on a Wednesday, that is Monday to Wednesday.
 * Activities that aren't runs add nothing. The caller decides which activities may count, as
 * visibility isn't checked here.
 */
function weekKilometres(world: World, userId: number, activities: readonly Activity[]): number {
  const monday = mondayOf(todayOf(world, userId))
  return sumOf(activities.filter((run) => isRun(run) && dayOf(run) >= monday).map(kilometresOf))
}

export function friendProfile(world: World, userId: number, other: number): FriendProfile {
  const person = friendPerson(world, userId, other)
  const trainingVisible = canFriendSeeTraining(world, other, userId)
  // To compare themselves with a friend, runners must share their own training, too.
  const comparisonAvailable = trainingVisible && friendSettings(world, userId).friendsCanSeeTraining
  // Without access the figures are left out altogether, and the friend's diary isn't even read.
  if (!trainingVisible) return { person, trainingVisible, comparisonAvailable }
  // Both the week's total and the cards come from this filtered list, so a run that the friend
  // hides can't be noticed from the sum. The runner's own total further down uses their whole
  // diary.
  const visibility = visibilityFor(world, userId, other, AS_FRIEND)
  const theirs = diaryOf(world, other).activities.filter((activity) => canSeeActivity(visibility, activity))
  return {
    person,
    trainingVisible,
    comparisonAvailable,
    theirWeekKm: weekKilometres(world, other, theirs),
    myWeekKm: comparisonAvailable
      ? weekKilometres(world, userId, diaryOf(world, userId).activities)
      : undefined,
    recentActivities: recentActivityCards(world, other, theirs).slice(0, 8),
  }
}

// ---- Invitations to run ----

/** Invitations to runs in the future or the last 24 hours, between people who are still friends */
export function runInvites(world: World, userId: number): RunInvite[] {
  // If it is Tuesday 10:00, an invitation for Monday 11:00 is still listed and one for Monday
  // 09:00 is gone. The response isn't checked, so declined invitations stay in the list, and the
  // earliest run comes first.
  const since = new Date(world.now().getTime() - 24 * 3_600_000).toISOString()
  return invitesOf(world, userId)
    .filter(({ inviteAt, from, to }) => (inviteAt ?? '') > since && areFriends(world, from, to))
    .sort((one, other) => one.inviteAt!.localeCompare(other.inviteAt!))
    .map(({ id, from, to, inviteAt, invitePlace, inviteDistanceKm, inviteResponse }) => ({
      messageId: id,
      inviteAt: inviteAt!,
      invitePlace,
      inviteDistanceKm,
      inviteResponse,
      mine: from === userId,
      person: friendPerson(world, userId, from === userId ? to : from),
    }))
}
