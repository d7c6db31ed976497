/*
 * Turns the written sample conversations into stored messages. Each line's relative time becomes a
 * moment of this world, and one line can give several messages. Lines whose time has passed are
 * saved at once in order of time, and later ones are scheduled. Placeholders are filled in from
 * the runner's goals and from recorded activities when a line is actually saved, so a scheduled
 * line uses the data of that later time.
 */
import type { InviteResponse, SharedActivitySummary } from '../../src/lib/api/talk.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { raceGoalsFromProfile, raceGoalStatusGroup } from '../../src/training/races/race-goals.ts'
import samples from '../data/direct.json'
import { sampleId, todayOf, type SampleName } from '../people.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { isSignedIn } from '../sign-in-sessions.ts'
import { scheduleReply } from '../talk/answering.ts'
import { activityCard } from '../talk/cards.ts'
import { samplePhotoOf } from '../talk/pictures.ts'
import { placeName } from '../talk/places.ts'
import { voiceNote } from '../talk/voices.ts'
import { worldPart, type World } from '../world.ts'
import { momentOf } from '../sample-time.ts'
import { longestRun } from '../sample-placeholders.ts'
import { saveMessage, type NewMessage } from './messages.ts'

/** The sample messages between the runner and her friends */

interface Line {
  /**
   * A relative moment that `momentOf` can read, in the manner of `READ_UNTIL`.
   */
  at: string
  from: SampleName
  text?: string
  reactions?: Record<string, SampleName[]>
  /** A name and a day: that person's longest activity of the day */
  run?: string
  photo?: string
  sticker?: string
  /** The length of a voice note in seconds; `text` is then what it says. */
  voice?: number
  /**
   * Applies to the text message only, not to a photo, sticker or invitation that follows it.
   */
  recalled?: boolean
  invite?: { at: string; place: string; km: number; answer: 'going' | 'declined' | 'open' }
}

/**
 * Messages up to this moment count as read when they were written. Later ones start unread: a line
 * at '-1d 17:00' is read, one at '-1d 19:00' isn't.
 */
const READ_UNTIL = '-1d 18:00'

const ANSWERS: Record<string, InviteResponse | null> = { going: 'GOING', declined: 'DECLINED', open: null }

/** `{time}` has no hours: 89:08. */
const withFigures = (text: string, { durationSeconds, distanceKm }: SharedActivitySummary) =>
  text.replace('{time}', formatClock(durationSeconds)).replace('{km}', String(distanceKm?.toFixed(1)))

/**
 * The fallback also serves a goal that has no race name.
 */
function nextRaceOf(world: World, userId: number): string {
  const today = todayOf(world, userId)
  const goal = raceGoalsFromProfile(profileOf(world, userId).raceGoals, today).find(
    (one) => raceGoalStatusGroup(one, today) === 0,
  )
  return goal?.targetRaceName || '明年的马拉松'
}

/** A run, photo, sticker or invitation is a separate message after the text. */
function messagesFor(world: World, line: Line): Omit<NewMessage, 'from' | 'to'>[] {
  const { text, run, photo, sticker, voice, invite, recalled = false } = line
  // The function is called only if the placeholder occurs, so other lines don't read the profile.
  // It also keeps a `$` in a race name from being taken as a replacement pattern.
  const body = text?.replace('{nextRace}', () => nextRaceOf(world, sampleId.runner)) ?? null
  if (run) {
    const [who, day] = run.split(' ')
    const found = longestRun(world, who!, day!)
    // A text with a placeholder makes no sense without the run's figures, so the whole line is
    // dropped. Other text is sent without the card.
    if (!found) return /\{/.test(text ?? '') ? [] : [{ kind: 'TEXT', body }]
    const activity = activityCard(world, found)
    return [
      { kind: 'TEXT', body: withFigures(text ?? '', activity) },
      { kind: 'ACTIVITY', activity },
    ]
  }
  // The order of these checks matters: a voice note uses up the text as its transcript, and a line
  // with both a photo and a sticker gives only the photo.
  if (voice) return [{ kind: 'VOICE', attachments: [voiceNote(world, voice, text ?? '')] }]
  const words: Omit<NewMessage, 'from' | 'to'>[] = body ? [{ kind: 'TEXT', body, isRecalled: recalled }] : []
  if (photo) return [...words, { kind: 'MEDIA', attachments: [samplePhotoOf(world, photo)] }]
  if (sticker) return [...words, { kind: 'STICKER', sticker: { builtin: sticker } }]
  if (!invite) return words
  const invitation = {
    kind: 'RUN_INVITE' as const,
    inviteAt: momentOf(world, invite.at),
    invitePlace: placeName(invite.place),
    inviteDistanceKm: invite.km,
    inviteResponse: ANSWERS[invite.answer],
  }
  return [...words, invitation]
}

/**
 * Call this before a conversation or the list of conversations is read. Messages with a future date are sent when their
 * time comes, unless their writer is signed in.
 */
export const startSampleTalks = worldPart('written-direct-messages', (world) => {
  const now = world.now().toISOString()
  const readUntil = momentOf(world, READ_UNTIL)
  const lines = samples.friendships.flatMap(({ between, messages }) =>
    (messages as Line[]).map((line) => {
      const createdAt = momentOf(world, line.at)
      const from = sampleId[line.from]
      // A line names only its writer, so the receiver is the other name of the pair.
      const to = sampleId[between.find((name) => name !== line.from) as SampleName]
      const reactions = new Map(
        Object.entries(line.reactions ?? {}).map(([emoji, who]) => [
          emoji,
          new Set(who.map((name) => sampleId[name])),
        ]),
      )
      // All messages of a line share one time, and the reactions go to the last: for a text with a
      // photo, that is the photo. If the line gives no message, nothing is saved.
      const say = (readAt: string | null) => {
        const messages = messagesFor(world, line)
        messages.forEach((message, index) =>
          saveMessage(world, {
            ...message,
            from,
            to,
            createdAt,
            readAt,
            ...(index === messages.length - 1 && { reactions }),
          }),
        )
      }
      return { createdAt, from, say }
    }),
  )
  // Sorting across all friendships saves the messages in the order in which they were written, not
  // one conversation after the other.
  for (const { createdAt, from, say } of lines.sort((a, b) => a.createdAt.localeCompare(b.createdAt))) {
    // The sign-in check runs when the message is due, so signing in later still stops it.
    if (createdAt <= now) say(createdAt <= readUntil ? createdAt : null)
    else scheduleReply(world, Date.parse(createdAt), () => isSignedIn(world, from) || say(null))
  }
  return true
})
