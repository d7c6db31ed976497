/*
 * Fills the sample people's inboxes from written notices whose fields may hold placeholders such
 * as a name, a run or a date. `contentOf` replaces the placeholders with what the world holds, and
 * a notice that refers to something absent is dropped. `connect` then ties invitations and join
 * requests to the book of `doors`, so that they can be answered. Being a part of the world, the
 * filling happens once in each.
 */
import { injuriesOf } from './body/injuries.ts'
import { inboxOf } from './notices.ts'
import written from './data/notices.json'
import { people, sampleId, type SampleName } from './people.ts'
import { dayOf } from './runs/activity.ts'
import { doors } from './teams/joining.ts'
import { teamSessionsOf } from './teams/sessions.ts'
import { teams } from './teams/teams.ts'
import { diaryOf } from './training/diary.ts'
import { worldPart, type World } from './world.ts'
import { dayAt, momentOf } from './written-days.ts'

/** What the sample people's inboxes hold from the last weeks. Call it before an inbox is read. */
export const fillInboxes = worldPart('written-notices', (world) => {
  written.notices.forEach(({ to, at, type, title, read, content }, place) => {
    if (type.includes('GROWTH')) return
    const userId = sampleId[to as SampleName]
    const told = contentOf(world, content)
    // Has to come before `connect`, which would otherwise add an invitation to the book for a
    // notice that is never shown.
    if (!told) return
    const createdAt = momentOf(world, at)
    // A notice written as read skips `connect`, so it creates no invitation and gets no request
    // id. One that can no longer be answered is shown as read.
    const isRead = read || !connect(world, userId, type, told)
    // The id follows the place in the written list, so skipped notices leave gaps and the other
    // ids stay the same.
    const notice = { id: place + 1, type, title, content: told, isRead, createdAt, sortAt: createdAt }
    inboxOf(world, userId).notices.push(notice)
  })
  return true
})

type Content = Record<string, unknown>

/** An invitation or a request is one that can be answered; false when it no longer can. */
function connect(world: World, userId: number, type: string, content: Content): boolean {
  const book = doors(world)
  const { teamId, invitor, requesterId, trainSetId } = content as Record<string, number>
  if (type === 'TEAM_JOIN_REQUEST') {
    const request = book.requests.find((one) => one.teamId === teamId && one.requesterId === requesterId)
    // Written into the notice's own content, even when the request is no longer pending; undefined
    // if there is none.
    content.requestId = request?.id
    return request?.status === 'PENDING'
  }
  if (type === 'TEAM_INVITATION' && !trainSetId) {
    // The book and the notice share this id. An invitation that has a `trainSetId` isn't entered
    // in the book and counts as answerable.
    const id = book.nextId++
    book.invitations.push({ id, teamId: teamId!, invitor: invitor!, invitee: userId, status: 'SEND' })
    content.id = id
  }
  return true
}

// ---- Placeholders, as the texts have them ----

function longestRun(world: World, who: string, day: string) {
  const date = dayAt(world, day)
  // `filter` makes a new array, so the sorting below leaves the diary's order alone.
  const runs = diaryOf(world, sampleId[who as SampleName]).activities.filter(
    (activity) => dayOf(activity) === date,
  )
  return runs.sort((one, other) => (other.item.summary?.distance ?? 0) - (one.item.summary?.distance ?? 0))[0]
    ?.item.trainResult
}

function teamSession(world: World, teamId: number, day: string) {
  const date = dayAt(world, day)
  const members =
    teams(world)
      .find(({ id }) => id === teamId)
      ?.members.keys() ?? []
  // Goes through the sessions of all members, since any of them may have one, and takes the first
  // that belongs to this team. An unknown team has no members and so no session.
  return [...members]
    .flatMap((userId) => teamSessionsOf(world, userId, date, date))
    .find((session) => session.teamId === teamId)
}

/** Null where there is no such thing (any more), and so nothing to tell */
const PLACEHOLDERS: Record<string, (world: World, ...words: string[]) => unknown> = {
  id: (_, who) => sampleId[who as SampleName],
  name: (world, who) => people(world).get(sampleId[who as SampleName])!.nickname,
  run: (world, who, day) => longestRun(world, who!, day!)?.id ?? null,
  runName: (world, who, day) => longestRun(world, who!, day!)?.name ?? null,
  // The day is always the last word. The team's number may stand before it; with the day alone,
  // team 501 is meant.
  session: (world, ...words) =>
    teamSession(world, words.length > 1 ? Number(words[0]) : 501, words.at(-1)!)?.id ?? null,
  date: (world, day) => dayAt(world, day!),
  // The words were split at spaces, so a moment made of several words is put together again.
  at: (world, ...words) => momentOf(world, words.join(' ')),
  injury: (world, who) => injuriesOf(world, sampleId[who as SampleName])[0]?.id ?? null,
  // Rooms to come
  message: () => undefined,
  thought: () => undefined,
}

function contentOf(world: World, content: object): Content | null {
  const valueOf = (inside: string) => {
    const [word, ...words] = inside.split(' ')
    return PLACEHOLDERS[word!]!(world, ...words)
  }
  const told = Object.entries(content).map(([field, value]) => {
    if (typeof value !== 'string') return [field, value]
    // A placeholder that fills the whole field keeps the type of its value, so an id stays a
    // number. Inside a longer text it becomes part of the string.
    const whole = /^\{([^}]*)\}$/.exec(value)
    return [
      field,
      whole
        ? valueOf(whole[1]!)
        : value.replaceAll(/\{([^}]*)\}/g, (_, inside: string) => String(valueOf(inside))),
    ]
  })
  // Only null drops the notice; undefined, as `message` and `thought` give, doesn't.
  return told.some(([, value]) => value === null) ? null : Object.fromEntries(told)
}
