/*
 * Keeps the injuries of runners in the world, from the first report to recovery, and prepares them
 * for whoever looks at them. Changes to an injury are recorded as events, and adding an event also
 * notifies the people concerned. Rest periods and the recovery day are worked out from those
 * events and not from the current status, so a change of status needs its event. The events must
 * stay in the order in which they happened. Pain on runs isn't stored here but looked up in the
 * runner's diary and feedback when a record is put together.
 */
import { isDeepStrictEqual } from 'node:util'
import type {
  InjuryEvent,
  InjuryPainReport,
  InjuryProfile,
  InjuryRecord,
  InjuryStatus,
} from '../../src/lib/api/injuries.ts'
import { injurySpots } from '../../src/training/body/sites.ts'
import { daysBetween, mondayOf, shiftDateKey, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { injuryChoices, injuryStatusLabel, mayRunWith } from '../../src/training/body/injury.ts'
import { notify } from '../notices.ts'
import { people, sampleId, timeZoneOf, todayOf } from '../people.ts'
import { isHiddenFrom, visibilityFor, type Visibility } from '../visibility/visibility.ts'
import { teamsOf } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { feedbackByActivity } from '../training/feedback.ts'

export interface Injury extends InjuryProfile {
  id: number
  userId: number
  status: InjuryStatus
  /**
   * May be earlier than the first event, because an injury can be reported days after it began.
   */
  startedOn: DateKey
  /**
   * Worked out again from the events at each change of status; null while the injury isn't healed.
   */
  recoveredOn: DateKey | null
  events: InjuryEvent[]
}

const EMPTY_PROFILE: Omit<InjuryProfile, 'bodySite'> = {
  bodyRegion: null,
  bodyPart: null,
  side: null,
  painScore: null,
  diagnosis: null,
  note: null,
  ...injuryChoices({}),
}

/**
 * The input parser copies exactly these fields, so a key added to the empty profile is also
 * accepted from clients.
 */
export const INJURY_PROFILE_FIELDS = ['bodySite', ...Object.keys(EMPTY_PROFILE)]

// ---- The sample people's injuries ----

type Happened = [day: number, event: Omit<InjuryEvent, 'id' | 'createdAt'>]

const checkin = (day: number, painScore: number, trend: InjuryEvent['trend'], text?: string): Happened => [
  day,
  { kind: 'CHECKIN', painScore, trend, text },
]
const status = (day: number, fromStatus: InjuryStatus, toStatus: InjuryStatus): Happened => [
  day,
  { kind: 'STATUS', fromStatus, toStatus },
]

/** Each event has its day, counted from the start of the injury. Future events are left out. */
const SAMPLES: (Partial<Injury> & {
  userId: number
  bodySite: string
  /**
   * A function, because the samples move along with today's date.
   */
  start: (today: DateKey) => DateKey
  /**
   * Days from the start to the recovery; has to agree with the day of the `RECOVERED` event below.
   */
  healedAfter?: number
  happened: Happened[]
})[] = [
  {
    userId: sampleId.runner,
    bodySite: '右膝 · 膝外侧（髂胫束）',
    bodyRegion: 'KNEE',
    bodyPart: '膝外侧（髂胫束）',
    side: 'RIGHT',
    // Wednesday of last week, when the session was cut short
    start: (today) => shiftDateKey(mondayOf(today), -5),
    status: 'REDUCED',
    injuryType: 'FASCIA',
    painKinds: ['STABBING'],
    impact: 'DURING',
    painTiming: ['DURING', 'STAIRS'],
    onset: 'GRADUAL',
    treatments: ['ICE', 'STRETCH'],
    note: '下坡和下楼时外侧刺一下',
    happened: [
      [0, { kind: 'OPENED', toStatus: 'STOPPED', painScore: 5, text: '下坡和下楼时外侧刺一下' }],
      [0, { kind: 'ACK', authorId: sampleId.captain }],
      checkin(1, 5, 'SAME', '上下楼还是疼'),
      checkin(2, 4, 'BETTER'),
      status(2, 'STOPPED', 'REDUCED'),
      [2, { kind: 'NOTE', authorId: sampleId.captain, text: '周末的长距离先减到 12 公里，选平路。' }],
      checkin(4, 3, 'BETTER', '平路跑 8 公里没有疼'),
      checkin(6, 3, 'SAME'),
      checkin(8, 2, 'BETTER'),
    ],
  },
  {
    userId: sampleId.runner,
    bodySite: '左踝 · 跟腱',
    bodyRegion: 'ANKLE',
    bodyPart: '跟腱',
    side: 'LEFT',
    start: (today) => shiftDateKey(today, -118),
    healedAfter: 31,
    status: 'RECOVERED',
    injuryType: 'TENDON',
    painKinds: ['STIFF', 'DULL'],
    impact: 'AFTER',
    painTiming: ['MORNING'],
    onset: 'GRADUAL',
    medical: 'SEEN',
    diagnosis: '跟腱炎，离心提踵 6 周',
    treatments: ['PHYSIO'],
    note: '早上下床头几步发紧',
    happened: [
      [0, { kind: 'OPENED', toStatus: 'REDUCED', painScore: 4, text: '早上下床头几步发紧' }],
      checkin(3, 5, 'WORSE'),
      checkin(9, 4, 'BETTER', '提踵做了一周'),
      checkin(16, 2, 'BETTER'),
      status(18, 'REDUCED', 'NORMAL'),
      checkin(25, 1, 'BETTER'),
      status(31, 'NORMAL', 'RECOVERED'),
    ],
  },
  {
    userId: sampleId.member,
    bodySite: '右小腿',
    bodyRegion: 'SHIN',
    side: 'RIGHT',
    start: (today) => shiftDateKey(today, -4),
    status: 'STOPPED',
    happened: [[0, { kind: 'OPENED', toStatus: 'STOPPED', painScore: 6 }], checkin(2, 6, 'SAME')],
  },
]

const injuries = worldPart('injuries', (world) => {
  // The counters only go up, so the id of a removed injury isn't given out again.
  const records = { nextId: 1, nextEventId: 1, all: [] as Injury[] }
  for (const { start, healedAfter, happened, ...sample } of SAMPLES) {
    const startedOn = start(todayOf(world, sample.userId))
    // Events are four minutes apart by their position, so that those of one day keep their order:
    // the first two on day 0 get 12:10 and 12:14 UTC. An event without an author is the runner's
    // own. Ids are given before future events are dropped, so they can have gaps.
    const events = happened
      .map(([day, event], index) => ({
        authorId: sample.userId,
        ...event,
        id: records.nextEventId++,
        createdAt: new Date(
          Date.parse(`${shiftDateKey(startedOn, day)}T12:10:00Z`) + index * 240_000,
        ).toISOString(),
      }))
      .filter(({ createdAt }) => Date.parse(createdAt) <= world.now().getTime())
    // The order of the spreads matters: a sample's values replace the defaults, and the last score
    // among the events so far replaces both. On a Monday the knee injury is in its day 5, so the
    // check-in of day 4 counts and the score is 3.
    records.all.push({
      ...EMPTY_PROFILE,
      status: 'REDUCED',
      ...sample,
      painScore: events.filter(({ painScore }) => painScore != null).at(-1)?.painScore ?? null,
      id: records.nextId++,
      startedOn,
      recoveredOn: healedAfter ? shiftDateKey(startedOn, healedAfter) : null,
      events,
    })
  }
  return records
})

// ---- Reading and writing ----

export const isPainScore = (value: unknown): boolean =>
  value === null || (Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 10)

/** All injuries of a runner, including healed ones, the newest first */
export const injuriesOf = (world: World, userId: number): Injury[] =>
  injuries(world)
    .all.filter((injury) => injury.userId === userId)
    .sort((a, b) => (a.startedOn === b.startedOn ? b.id - a.id : a.startedOn < b.startedOn ? 1 : -1))

/** The periods in which an injury didn't let somebody run; no `to` means that it still doesn't. */
export const injuryBreaksOf = (world: World, userId: number): { from: DateKey; to?: DateKey }[] =>
  injuriesOf(world, userId).flatMap(({ startedOn, events }) => {
    const rests: { from: DateKey; to?: DateKey }[] = []
    // Before the first event the runner counts as healthy, so a rest can only begin with an event.
    let known: Parameters<typeof mayRunWith>[0][number] = { status: 'NORMAL' }
    for (const { kind, toStatus, painScore, trend, createdAt } of events) {
      // Notes, acknowledgements and dismissals say nothing about whether somebody can run.
      if (!toStatus && kind !== 'CHECKIN') continue
      // A change of status without a score keeps the last score, and it keeps the trend too. A
      // check-in replaces the trend, even with none.
      known = {
        status: toStatus ?? known.status,
        painScore: painScore ?? known.painScore,
        trend: toStatus ? known.trend : trend,
      }
      // The opening event counts from the day on which the injury began: if it began on 1 June and
      // was reported on 3 June, a rest starts on 1 June.
      const day = kind === 'OPENED' ? startedOn : toDateKey(createdAt ?? startedOn, timeZoneOf(world, userId))
      const last = rests.at(-1)
      const isResting = last !== undefined && !last.to
      // Goes on only if the answer has changed, so several events in a row that forbid running
      // make one rest. Its `to` is the day on which running became possible again.
      if (mayRunWith([known]) === !isResting) continue
      if (isResting) last.to = day
      else rests.push({ from: day })
    }
    return rests
  })

export const injuryWithId = (world: World, id: number): Injury | undefined =>
  injuries(world).all.find((injury) => injury.id === id)

/**
 * Counts both the first and the last day: from 1 to 4 March is 4 days, and an injury that began
 * today has 1.
 */
export const injuryDays = (world: World, { userId, startedOn, recoveredOn }: Injury): number =>
  daysBetween(startedOn, recoveredOn ?? todayOf(world, userId)) + 1

type InjuryInput = InjuryProfile & Pick<Injury, 'status' | 'startedOn'>

export function createInjury(
  world: World,
  userId: number,
  { status, startedOn, ...profile }: InjuryInput,
  authorId = userId,
): Injury {
  // The opening event repeats the status, score and note, because rests and recovery are read from
  // events alone.
  const records = injuries(world)
  const injury: Injury = {
    ...profile,
    id: records.nextId++,
    userId,
    status,
    startedOn,
    recoveredOn: null,
    events: [],
  }
  records.all.push(injury)
  const { note: text, painScore } = profile
  addInjuryEvent(world, injury, { kind: 'OPENED', toStatus: status, painScore, text, authorId })
  return injury
}

/**
 * Needs the stored object itself. `indexOf` gives -1 for a copy, and `splice` would then take out
 * the last injury in the list.
 */
export const removeInjury = (world: World, injury: Injury) => {
  const { all } = injuries(world)
  all.splice(all.indexOf(injury), 1)
}

/** Adds an event to the injury's history, with the current time, and notifies those whom it concerns. */
export function addInjuryEvent(world: World, injury: Injury, event: Omit<InjuryEvent, 'id' | 'createdAt'>) {
  injury.events.push({
    ...event,
    id: injuries(world).nextEventId++,
    createdAt: world.now().toISOString(),
  })
  notifyConcerned(world, injury, event)
}

/**
 * Tells the runner what others do. New injuries and statuses that the runner reports go to everybody who may respond to
 * them.
 */
function notifyConcerned(
  world: World,
  injury: Injury,
  { kind, text, authorId }: Omit<InjuryEvent, 'id' | 'createdAt'>,
) {
  // The status is read when the notice is written, so it must be changed before its event is
  // added.
  const { userId, bodySite, status: now } = injury
  const nameOf = (id: number) => people(world).get(id)?.nickname ?? ''
  const tell = (to: number, words: string) =>
    notify(world, to, {
      type: 'TEAM_INJURY',
      title: '伤病记录',
      content: { injuryId: injury.id, text: words, athleteId: authorId, athleteName: nameOf(authorId!) },
      senderId: authorId ?? undefined,
    })
  // What somebody else does concerns only the runner, so the teams hear nothing of it. Kinds other
  // than `ACK` and `NOTE` get the general words about an update.
  if (authorId !== userId) {
    const said = { ACK: `看到了你的${bodySite}记录`, NOTE: `留言：${text}` }[kind as string]
    tell(userId, `${nameOf(authorId!)} ${said ?? `更新了你的${bodySite}记录`}`)
    return
  }
  // The runner's own check-ins and notes go into the history without a notice.
  if (kind !== 'OPENED' && kind !== 'STATUS') return
  // Somebody who shares two teams with the runner is in this list twice; the set below makes it
  // one notice.
  const responders = teamsOf(world, userId).flatMap(({ members }) => [...members.keys()])
  for (const responder of new Set(responders))
    if (visibilityFor(world, responder, userId).mayRespond)
      tell(responder, `${nameOf(userId)} ${bodySite}：${injuryStatusLabel(now)}`)
}

/** If somebody else edits the injury, their note goes into its history, and the runner's note stays. */
export function rewriteInjury(
  world: World,
  injury: Injury,
  { status, note, ...profile }: InjuryInput,
  authorId: number,
) {
  const isOwn = authorId === injury.userId
  // The copy is needed for the comparisons below, because the next line changes the injury in
  // place.
  const before = { ...injury }
  // The status is left out here, so that `changeInjuryStatus` can still see the old one. For other
  // authors the spread of `false` adds nothing.
  Object.assign(injury, profile, isOwn && { note })
  const { painScore } = injury
  // A new pain score from the runner counts as a check-in.
  if (isOwn && painScore !== null && painScore !== before.painScore)
    addInjuryEvent(world, injury, { kind: 'CHECKIN', painScore, authorId })
  // A note from somebody else brings its own notice. Without one, other edited fields leave no
  // event, so the runner is told directly, but not if the status changes as well, since that sends
  // a notice itself.
  if (!isOwn && note && note !== injury.note)
    addInjuryEvent(world, injury, { kind: 'NOTE', text: note, authorId })
  else if (!isOwn && status === injury.status && !isDeepStrictEqual(before, injury))
    notifyConcerned(world, injury, { kind: 'STATUS', authorId })
  changeInjuryStatus(world, injury, status, authorId)
}

export function changeInjuryStatus(world: World, injury: Injury, toStatus: InjuryStatus, authorId: number) {
  const fromStatus = injury.status
  // Without this, saving a form with an unchanged status would add an event and notify the team.
  if (fromStatus === toStatus) return
  injury.status = toStatus
  addInjuryEvent(world, injury, { kind: 'STATUS', fromStatus, toStatus, authorId })
  // Must come after the event is added, because the recovery day is read from the events.
  injury.recoveredOn = healedOn(injury, timeZoneOf(world, injury.userId))
}

/** Only what an injury was at the end of a day counts, so a wrong status that is put back at once changes nothing. */
function healedOn({ events }: Injury, zone: string): DateKey | null {
  // A later status on the same day replaces the earlier one, while the day keeps its place in the
  // map's order.
  const atNight = new Map<DateKey, InjuryStatus>()
  for (const { toStatus, createdAt } of events)
    if (toStatus) atNight.set(toDateKey(createdAt!, zone), toStatus)
  let since: DateKey | null = null
  // Keeps the first day of the latest unbroken recovery. Recovered on 1 May, then set to `NORMAL`
  // and back on 9 May, it stays 1 May; if `NORMAL` lasts overnight, it becomes the day of the next
  // recovery.
  for (const [day, status] of atNight) since = status === 'RECOVERED' ? (since ?? day) : null
  return since
}

// ---- Pain on runs ----

type Site = Parameters<typeof injurySpots>[0]

/** 左膝 and 左膝 · 髌腱 are the same site, 左膝 and 右膝 aren't. */
export function isSameSite(one: Site, other: Site): boolean {
  // One matching pair of spots is enough, and a spot without a side matches either side of its
  // region.
  const others = injurySpots(other)
  return injurySpots(one).some(({ region, side }) =>
    others.some((spot) => spot.region === region && (!side || !spot.side || spot.side === side)),
  )
}

/** Activities after which the runner said whether anything hurt, the earliest first; others don't see private ones. */
export const runsWithPainAnswer = (
  world: World,
  userId: number,
  sight = visibilityFor(world, userId, userId),
) =>
  diaryOf(world, userId).activities.flatMap((activity) => {
    if (isHiddenFrom(sight, activity)) return []
    const feedback = feedbackByActivity(world).get(activity.item.trainResult.id)
    // `false` is an answer too and stays; only activities without an answer are dropped.
    return typeof feedback?.painPresent === 'boolean'
      ? [{ id: activity.item.trainResult.id, date: dayOf(activity), ...feedback }]
      : []
  })

/** Runs during the injury on which this site hurt, and after each of them at most three without pain */
function painReportsOf(world: World, injury: Injury, visibility: Visibility): InjuryPainReport[] {
  const until = injury.recoveredOn ?? todayOf(world, injury.userId)
  // Starting at 3 leaves out painless runs before the first pain. The filter counts as it goes, so
  // it needs the runs with the earliest first: after a painful run, the next three painless ones
  // stay and the fourth is dropped.
  let painless = 3
  return runsWithPainAnswer(world, injury.userId, visibility)
    .filter(({ date }) => date >= injury.startedOn && date <= until)
    .filter(({ painPresent, painLocations }) => {
      if (!painPresent) return painless++ < 3
      // A run that hurt only elsewhere is left out and doesn't touch the count.
      const isHere = painLocations?.some((bodySite) => isSameSite({ bodySite }, injury))
      if (isHere) painless = 0
      return isHere
    })
    .map(({ id, date, painPresent, painLocations, painSeverity, painKind, painImpact }) => ({
      trainResultId: id,
      activityDate: date,
      painPresent: painPresent === true,
      painLocations,
      painSeverity,
      painKind,
      painImpact,
    }))
}

// ---- The record that the client receives ----

export function injuryRecord(world: World, injury: Injury, viewerId: number): InjuryRecord {
  // The viewer decides the rights and also which runs appear among the pain reports, so two people
  // can get different records of one injury.
  const visibility = visibilityFor(world, viewerId, injury.userId)
  const { isOwn, mayRespond: canRespond } = visibility
  const nameOf = (id: number | null | undefined) => people(world).get(id ?? 0)?.nickname ?? null
  return {
    ...injury,
    userName: nameOf(injury.userId),
    dayCount: injuryDays(world, injury),
    canEdit: isOwn || canRespond,
    canRespond,
    canDelete: isOwn,
    acknowledgedByMe: injury.events.some(({ kind, authorId }) => kind === 'ACK' && authorId === viewerId),
    events: injury.events.map((event) => ({ ...event, authorName: nameOf(event.authorId) })),
    painReports: painReportsOf(world, injury, visibility),
  }
}
