/*
 * Turns the short codes that sample texts put between braces into values from one world. The first
 * word of a code picks a resolver from a table, and the remaining words become its arguments,
 * often a person and a day. The resolvers turn day texts into dates first and then search diaries,
 * team sessions or people through the world they are given, so the same code can give another
 * value in another world.
 */
import { sumOf } from '../src/lib/checks.ts'
import { shiftDateKey } from '../src/lib/time.ts'
import { injuriesOf } from './body/injuries.ts'
import { firstThoughtBy } from './library/thoughts/thoughts.ts'
import { people, sampleId, type SampleName } from './people.ts'
import { dayOf, type Activity } from './runs/activity.ts'
import { teamSessionsOf } from './teams/sessions.ts'
import { teams } from './teams/teams.ts'
import { diaryOf } from './training/diary.ts'
import type { World } from './world.ts'
import { dayAt, momentOf } from './sample-time.ts'

/** Placeholders in the sample texts, such as `{run captain -1:6}` */

export function longestRun(world: World, who: string, day: string): Activity | undefined {
  const date = dayAt(world, day)
  const runs = diaryOf(world, sampleId[who as SampleName]).activities.filter(
    (activity) => dayOf(activity) === date,
  )
  // The filter above has already made a new array, so sorting leaves the diary's own order alone.
  // A run without a summary counts as 0, and a day without runs gives undefined.
  return runs.sort((one, other) => (other.item.summary?.distance ?? 0) - (one.item.summary?.distance ?? 0))[0]
}

const membersOf = (world: World, teamId: number) => [
  ...(teams(world)
    .find(({ id }) => id === teamId)
    ?.members.keys() ?? []),
]

/**
 * Sessions are looked up by member, so this asks every member and takes the first hit. The check
 * of `teamId` matters because a member's list may hold sessions of another team.
 */
export function teamSession(world: World, teamId: number, day: string) {
  const date = dayAt(world, day)
  return membersOf(world, teamId)
    .flatMap((userId) => teamSessionsOf(world, userId, date, date))
    .find((session) => session.teamId === teamId)
}

function teamKilometres(world: World, week: string): number {
  // Week `-1` becomes `-1:0`, last week's Monday, and six days later is its Sunday. Both ends
  // belong to the week, and date keys sort as text in the order of time.
  const [monday, sunday] = [dayAt(world, `${week}:0`), shiftDateKey(dayAt(world, `${week}:0`), 6)]
  const runs = membersOf(world, 501)
    .flatMap((userId) => diaryOf(world, userId).activities)
    .filter((activity) => dayOf(activity) >= monday && dayOf(activity) <= sunday)
  // Rounds once, after adding up: two runs of 5.4 give 11, whereas rounding each would give 10.
  return Math.round(sumOf(runs.map(({ item }) => item.summary?.distance ?? 0)))
}

/** Null if the record doesn't exist or was deleted */
const PLACEHOLDERS: Record<string, (world: World, ...words: string[]) => unknown> = {
  id: (_, who) => sampleId[who as SampleName],
  name: (world, who) => people(world).get(sampleId[who as SampleName])?.nickname ?? null,
  run: (world, who, day) => longestRun(world, who!, day!)?.item.trainResult.id ?? null,
  runName: (world, who, day) => longestRun(world, who!, day!)?.item.trainResult.name ?? null,
  // The day is the last word in both forms: `session -1:2` means team 501, `session 502 -1:2`
  // names the team.
  session: (world, ...words) =>
    teamSession(world, words.length > 1 ? Number(words[0]) : 501, words.at(-1)!)?.id ?? null,
  date: (world, day) => dayAt(world, day!),
  // The split at spaces has separated day and time, but `momentOf` expects them in one text.
  at: (world, ...words) => momentOf(world, words.join(' ')),
  injury: (world, who) => injuriesOf(world, sampleId[who as SampleName])[0]?.id ?? null,
  teamKm: teamKilometres,
  thought: (world, who) => firstThoughtBy(world, sampleId[who as SampleName])?.id ?? null,
}

/** The value of a placeholder; `inside` is the text between its braces. */
export function placeholderValue(world: World, inside: string): unknown {
  // `run captain -1:6` calls `run` with `captain` and `-1:6`. A first word that isn't in the table
  // throws here.
  const [word, ...words] = inside.split(' ')
  return PLACEHOLDERS[word!]!(world, ...words)
}
