/*
 * Keeps one card for each segment in a world, with the tags people chose, the names teams proposed
 * and the comments they wrote. `cardOf` makes a card from the written texts when it is first
 * needed, and after that each change is made in the stored card itself. Names and comments carry a
 * team's id, and those of other teams are filtered out on reading and left alone on voting or
 * deleting. People appear under the name that `nameFor` gives the viewer.
 */
import type { SegmentComment, SegmentNameProposal, SegmentTag } from '../../src/lib/api/segments.ts'
import { trimmedText } from '../../src/lib/checks.ts'
import written from '../data/segments.json'
import { people, sampleId, type SampleName } from '../people.ts'
import { seededRandom } from '../random.ts'
import { managesTeam, type Team } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { nameFor, viewerOf } from './members.ts'
import { sampleDetailsOf, type Segment } from './segments.ts'

/** Tags that describe a segment, and each team's own names for it and comments on it */

const TEAM_OF_THE_TEXTS = 501

interface Card {
  /** The people who chose each tag: those in `by` are known, `others` are only counted. */
  tags: Map<string, { others: number; by: Set<number> }>
  names: { id: number; teamId: number; name: string; by: number; votes: Set<number> }[]
  comments: { id: number; teamId: number; from: number; text: string; at: number }[]
}

const DAY = 86_400_000

function cardWritten(world: World, segment: Segment): Card {
  const card = sampleDetailsOf(segment)
  const idOf = (name: string) => sampleId[name as SampleName]
  const now = world.now().getTime()
  const daysAgo = seededRandom(segment.id)
  return {
    tags: new Map(
      Object.entries<number | undefined>(card?.tags ?? {}).map(([tag, others = 0]) => [
        tag,
        { others, by: new Set<number>() },
      ]),
    ),
    names: (card?.names ?? []).map(({ name, by, votes }, place) => ({
      id: segment.id * 1000 + place,
      teamId: TEAM_OF_THE_TEXTS,
      name,
      by: idOf(by),
      votes: new Set(votes.map(idOf)),
    })),
    comments: (card?.comments ?? []).map(({ from, text }, place) => ({
      id: segment.id * 1000 + place,
      teamId: TEAM_OF_THE_TEXTS,
      from: idOf(from),
      text,
      at: now - daysAgo.between(1, 90) * DAY,
    })),
  }
}

const cards = worldPart('segment-cards', () => new Map<number, Card>())

function cardOf(world: World, segment: Segment): Card {
  let card = cards(world).get(segment.id)
  // The card must be stored before it is returned, because callers change it in place.
  if (!card) cards(world).set(segment.id, (card = cardWritten(world, segment)))
  return card
}

/**
 * Names and comments share this counter. Written ones have ids made from the segment's id, such as
 * 15000 and 15001 for segment 15, and stay below the counter's start for segment ids up to 999.
 */
const nextId = worldPart('segment-word-id', () => ({ id: 1_000_001 }))

// ---- What it is like there ----

const ENOUGH = 5

export const tagsOf = (world: World, segment: Segment, userId: number): SegmentTag[] =>
  written.tags.map((tag) => {
    const said = cardOf(world, segment).tags.get(tag)
    // With `others` at 4, one known person makes 5, and the tag is shown; if they take it back, it
    // is hidden again.
    const count = (said?.others ?? 0) + (said?.by.size ?? 0)
    return { tag, count, shown: count >= ENOUGH, mine: said?.by.has(userId) ?? false }
  })

export function setSegmentTag(world: World, segment: Segment, userId: number, tag: string, on: boolean) {
  const { tags } = cardOf(world, segment)
  const said = tags.get(tag) ?? { others: 0, by: new Set<number>() }
  tags.set(tag, said)
  if (on) said.by.add(userId)
  else said.by.delete(userId)
}

export const isTag = (tag: unknown): tag is string => (written.tags as unknown[]).includes(tag)

// ---- What a team calls it ----

const LONGEST_NAME = 12
const MAX_NAMES = 3
const ENOUGH_VOTES = 2

/**
 * Filtering makes a new array, so sorting leaves the card's order alone, but the proposals in it
 * are the card's own, so votes added to them last. Equal votes put the lower id first.
 */
const proposalsIn = (world: World, segment: Segment, { id }: Team) =>
  cardOf(world, segment)
    .names.filter(({ teamId }) => teamId === id)
    .sort((one, other) => other.votes.size - one.votes.size || one.id - other.id)

export const nameProposalsIn = (
  world: World,
  segment: Segment,
  team: Team,
  userId: number,
): SegmentNameProposal[] =>
  proposalsIn(world, segment, team).map(({ id, name, by, votes }) => ({
    id,
    name,
    votes: votes.size,
    mine: votes.has(userId),
    fromPlace: false,
    proposerName: nameFor(world, viewerOf(world, userId, team), by),
  }))

/**
 * As the proposals are sorted by votes, the first with enough is the leader: with 3, 2 and 1 votes
 * it is the one with 3. Null means that no name has two votes yet.
 */
export const nameIn = (world: World, segment: Segment, team: Team): string | null =>
  proposalsIn(world, segment, team).find(({ votes }) => votes.size >= ENOUGH_VOTES)?.name ?? null

/** Returns an error code if the name can't be proposed, else null. */
export function proposeSegmentName(
  world: World,
  segment: Segment,
  team: Team,
  userId: number,
  text: unknown,
) {
  const name = trimmedText(text)
  // Spreading counts code points, so an emoji that takes two UTF-16 units is one character here.
  if (!name || [...name].length > LONGEST_NAME) return 'segment-name-invalid'
  const proposals = proposalsIn(world, segment, team)
  const same = proposals.find((proposal) => proposal.name === name)
  // Proposing a name that the team already has counts as a vote for it, even for someone who has
  // reached `MAX_NAMES`.
  if (same) same.votes.add(userId)
  else if (proposals.filter(({ by }) => by === userId).length >= MAX_NAMES)
    return 'segment-name-proposal-limit'
  else {
    // The proposer's own vote counts, so one more person brings the name to `ENOUGH_VOTES`.
    const proposal = { id: nextId(world).id++, teamId: team.id, name, by: userId, votes: new Set([userId]) }
    cardOf(world, segment).names.push(proposal)
  }
  return null
}

export function setNameVote(
  world: World,
  segment: Segment,
  team: Team,
  userId: number,
  id: number,
  on: boolean,
) {
  const votes = proposalsIn(world, segment, team).find((proposal) => proposal.id === id)?.votes
  if (on) votes?.add(userId)
  else votes?.delete(userId)
  // True if the team has this proposal, whether or not the vote changed anything.
  return votes !== undefined
}

// ---- Comments ----

const LONGEST_COMMENT = 200

const mayDelete = (team: Team, userId: number, from: number) => from === userId || managesTeam(team, userId)

/** The newest first */
export const commentsIn = (world: World, segment: Segment, team: Team, userId: number): SegmentComment[] =>
  cardOf(world, segment)
    .comments.filter(({ teamId, from }) => teamId === team.id && people(world).has(from))
    .sort((one, other) => other.at - one.at)
    .map(({ id, from, text, at }) => ({
      id,
      body: text,
      mine: from === userId,
      displayName: nameFor(world, viewerOf(world, userId, team), from),
      createdAt: new Date(at).toISOString(),
      canDelete: mayDelete(team, userId, from),
    }))

export function addSegmentComment(
  world: World,
  segment: Segment,
  team: Team,
  from: number,
  body: unknown,
): boolean {
  const text = trimmedText(body)
  if (!text || [...text].length > LONGEST_COMMENT) return false
  const at = world.now().getTime()
  cardOf(world, segment).comments.push({ id: nextId(world).id++, teamId: team.id, from, text, at })
  return true
}

export function deleteComment(world: World, segment: Segment, team: Team, userId: number, id: number) {
  const { comments } = cardOf(world, segment)
  // The id alone isn't enough: a comment of another team is treated as not found.
  const place = comments.findIndex((one) => one.id === id && one.teamId === team.id)
  if (place < 0 || !mayDelete(team, userId, comments[place]!.from)) return false
  comments.splice(place, 1)
  return true
}
