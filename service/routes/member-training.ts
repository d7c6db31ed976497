/*
 * Answers what one runner may see of another's training, under a team address or a friend address.
 * The handlers are layered: `ofRunner` or `ofActivity` first finds the runner through
 * `requestedRunner`, then, where they are used, `ifAllShared` checks what is shared and `forDays`
 * checks the dates, and the innermost function makes the body. `otherRunner` filters the
 * activities once, and the figures for a group of days are calculated from that filtered list. An
 * answer that reads the diary itself has to take hidden activities out again.
 */
import type { SharedActivities, SharedProfile, SharedStamina } from '../../src/lib/api/member-training.ts'
import { daysBetween, isDateKey, type DateKey } from '../../src/lib/time.ts'
import { ageOnDate } from '../../src/training/stamina/stamina-model.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { staminaScores } from '../body/stamina.ts'
import { people, personCard, todayOf } from '../people.ts'
import { profileOf, withLoadSource } from '../profile/athlete-profile.ts'
import { bestEffortsOf } from '../profile/best-efforts.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { effortsAtDistance } from '../runs/efforts.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { AS_FRIEND, canSeeActivity, visibilityFor, type Visibility } from '../visibility/visibility.ts'
import { ownTeam } from '../teams/team-access.ts'
import { teamSessionsOf } from '../teams/sessions.ts'
import type { Team } from '../teams/teams.ts'
import { activityWithId, detailOf, diaryOf, scheduleBetween } from '../training/diary.ts'
import { activityDatesOf, halfDailyLoads, loadTrend, type DateRange } from '../training/loads.ts'
import { notesOn } from '../training/notes.ts'
import { proofsOf } from '../training/proofs.ts'

/**
 * Another runner, as the caller sees them through a team or as a friend. The records are the same as the runner's own,
 * reduced to what the caller may see.
 */
interface OtherRunner {
  userId: number
  /**
   * Set only when the address names a team. Without it the caller is judged as a friend.
   */
  team?: Team
  visibility: Visibility
  /** Those that the caller may see, the oldest first */
  activities: readonly Activity[]
  /**
   * The day it is for the runner being looked at, not for the caller.
   */
  today: DateKey
}

function otherRunner(c: ServiceContext, userId: number, team?: Team): OtherRunner {
  const world = c.get('world')
  // The address settles on what ground the caller looks: as a member of the one team it names, or
  // as a friend, never both.
  const visibility = visibilityFor(world, userIdOf(c), userId, team ? [team] : AS_FRIEND)
  const activities = diaryOf(world, userId).activities.filter((activity) =>
    canSeeActivity(visibility, activity),
  )
  return { userId, team, visibility, activities, today: todayOf(world, userId) }
}

/** Null if the address names a team that the caller and this runner aren't both in, or if the runner doesn't exist */
function requestedRunner(c: ServiceContext, userId: number): OtherRunner | null {
  // Routes under `/friends` have no `teamId`, so the parameter alone tells the two kinds of
  // address apart.
  const isInTeam = c.req.param('teamId') !== undefined
  const team = isInTeam ? ownTeam(c) : undefined
  // If `ownTeam` finds nothing, this is undefined and counts as not there. On a friend address
  // only the runner's existence is checked here; what the caller then sees rests on `visibility`.
  const isThere = isInTeam ? team?.members.has(userId) : people(c.get('world')).has(userId)
  return isThere ? otherRunner(c, userId, team) : null
}

type Answer = (c: ServiceContext, runner: OtherRunner) => Response

const ofRunner = (answer: Answer) => (c: ServiceContext) => {
  const runner = requestedRunner(c, Number(c.req.param('userId')))
  return runner ? answer(c, runner) : fail(c, 404, 'member-not-in-team')
}

// ---- Profile and activities ----

const profile: Answer = (c, { userId, team }) => {
  const world = c.get('world')
  const card = personCard(people(world).get(userId)!)
  const { shareFitnessWithTeam, shareStaminaWithTeam, shareBestEffortsWithTeam } = profileOf(world, userId)
  // Without a team the name comes from the card and the privilege is null. `??` passes over a
  // missing team nickname only, so an empty one would still be used.
  return ok<SharedProfile>(c, {
    username: team?.nicknames.get(userId) ?? card.nickname,
    avatarObject: card.avatarObject,
    privilege: team?.members.get(userId) ?? null,
    shareFitnessWithTeam,
    shareStaminaWithTeam,
    shareBestEffortsWithTeam,
  })
}

const activities: Answer = (c, { userId, visibility, activities: seen }) => {
  // Query values are text, hence the text defaults. As text, '' sorts before any date and
  // '9999-12-31' after any usual one, so an omitted date leaves its side open.
  const { page = '1', size = '20', dateFrom = '', dateTo = '9999-12-31', activityType } = c.req.query()
  // The schedule below is read from the runner's whole diary, hidden activities included. These
  // ids are what keeps the hidden ones out of both the list and the total.
  const ids = new Set(seen.map(({ item }) => item.trainResult.id))
  const found = scheduleBetween(diaryOf(c.get('world'), userId), dateFrom, dateTo).trainResults.filter(
    ({ trainResult }) =>
      ids.has(trainResult.id) &&
      (!activityType || normalizeSportType(trainResult.activityType) === activityType),
  )
  // Pages count from 1: page 3 with size 20 starts at index 40 and ends before 60.
  const first = (Number(page) - 1) * Number(size)
  // `reverse` changes the array in place, which is harmless to the diary because `filter` has just
  // made a new one.
  const content = found.reverse().slice(first, first + Number(size))
  // `total` counts the matches on all pages. `shared` lets the app tell an empty list of a runner
  // who shares nothing from one where nothing matched.
  return ok<SharedActivities>(c, {
    content: content.map(withLoadSource(c.get('world'), userId)),
    total: found.length,
    shared: visibility.training !== 'NONE',
    level: visibility.training,
  })
}

/**
 * The bounds take in every date with a four-digit year. The runner's sessions from other teams are
 * dropped, since the caller asks as a member of this team only.
 */
const plans: Answer = (c, { userId, team }) =>
  ok(
    c,
    teamSessionsOf(c.get('world'), userId, '0000-01-01', '9999-12-31').filter(
      ({ teamId }) => teamId === team?.id,
    ),
  )

// ---- Figures that are calculated from many activities ----

/** Refused unless the runner shares these figures, and all activities that aren't private. */
const ifAllShared =
  (part: 'fitness' | 'stamina' | 'bestEfforts', answer: Answer): Answer =>
  (c, runner) =>
    runner.visibility.training === 'FULL' && runner.visibility[part]
      ? answer(c, runner)
      : refuse(c, 'training-not-shared')

/**
 * Wraps a calculation that needs a range of days. The inner function returns plain data and runs
 * only with two valid dates; the envelope is added here.
 */
const forDays =
  (answer: (c: ServiceContext, runner: OtherRunner, days: DateRange) => unknown): Answer =>
  (c, runner) => {
    const { dateFrom: from, dateTo: to } = c.req.query()
    // Date keys can be compared as text. Both dates are required, and a range of a single day,
    // with `from` equal to `to`, is accepted.
    if (!isDateKey(from) || !isDateKey(to) || to < from) return fail(c, 400, 'range-invalid')
    return ok(c, answer(c, runner, { from, to, today: runner.today }))
  }

/**
 * The loads and the first date come from the visible activities, but `staminaScores` gets only the
 * runner's id and not that list. That is why its summary must be blanked.
 */
const stamina = (c: ServiceContext, { userId, activities: seen, today }: OtherRunner, days: DateRange) => {
  const world = c.get('world')
  return {
    halfDailyLoads: halfDailyLoads(seen, days),
    // The summary may name hidden runs and the last night's sleep.
    staminaScores: staminaScores(world, userId, days).map((score) => ({ ...score, ledgerSummary: null })),
    timezone: people(world).get(userId)!.timezone,
    age: ageOnDate(profileOf(world, userId), today),
    firstActivityDate: activityDatesOf(seen).firstActivityDate,
  } satisfies SharedStamina
}

/** A day's load ratio is calculated from the four weeks that end with it. */
const RATIO_DAYS = 28

/** With a hidden activity in these weeks, the ratio would be wrong, so the answer says that records are missing. */
const trend = forDays((c, { userId, activities: seen }, range) => {
  const world = c.get('world')
  const answer = loadTrend(world, seen, range)
  // `includes` compares objects by identity, so `seen` must hold the very objects that the diary
  // returns. Copies would all count as hidden.
  const hidden = diaryOf(world, userId)
    .activities.filter((activity) => !seen.includes(activity))
    .map(dayOf)
  // A hidden run on 1 March spoils the ratio from 1 March (0 days between) to 28 March (27 days);
  // 29 March is 28 days on and whole again. Without `day <= date`, hidden runs after the date
  // would count too.
  const isWhole = (date: DateKey) => !hidden.some((day) => day <= date && daysBetween(day, date) < RATIO_DAYS)
  const unknown = { loadRatio: null, axisRatios: {}, ratioUnavailableReason: 'insufficient_coverage' }
  // `unknown` is spread last so that it overrides the calculated ratios. The day's other figures
  // stay, calculated without the hidden runs.
  return { ...answer, days: answer.days.map((day) => (isWhole(day.date) ? day : { ...day, ...unknown })) }
})

/**
 * The team route has the distance in its path, the friend route in `distanceM`. Dates are cut to
 * ten characters because a time behind the last day would make the text greater than `to` and drop
 * that day's efforts.
 */
const history = forDays((c, { activities: seen }, { from, to }) =>
  effortsAtDistance(seen, Number(c.req.param('distance') ?? c.req.query('distanceM'))).filter(
    ({ date }) => date.slice(0, 10) >= from && date.slice(0, 10) <= to,
  ),
)

/**
 * Each key is the last part of an address and is registered for teams and friends alike. Only
 * `activities` goes without `ifAllShared`: it is filtered one by one and states the level of
 * sharing itself.
 */
const READINGS: Record<string, Answer> = {
  activities,
  'load-trend': ifAllShared('fitness', trend),
  'half-daily-loads': ifAllShared(
    'fitness',
    forDays((_, runner, days) => halfDailyLoads(runner.activities, days)),
  ),
  'stamina-inputs': ifAllShared('stamina', forDays(stamina)),
  'best-efforts': ifAllShared('bestEfforts', (c, { userId, today, activities: seen }) =>
    ok(c, bestEffortsOf(c.get('world'), userId, today, seen)),
  ),
}

// ---- One activity ----

/** A hidden activity is refused with the same words as one that doesn't exist. */
const ofActivity =
  (answer: (c: ServiceContext, activity: Activity, userId: number) => unknown) => (c: ServiceContext) => {
    const id = Number(c.req.param('id'))
    // The runner is found from the activity, because the team address of an activity names no
    // runner.
    const runner = requestedRunner(c, runnerOfActivity(id))
    // An address without `userId` passes. A friend address must name the activity's own runner, or
    // else the activity would be answered under somebody else's address.
    const isRequested = runner && [undefined, String(runner.userId)].includes(c.req.param('userId'))
    const activity = isRequested && activityWithId(diaryOf(c.get('world'), runner.userId), id)
    // A runner out of reach, a wrong `userId`, an unknown id and a hidden activity all end here,
    // so the caller can't tell them apart.
    if (!activity || !canSeeActivity(runner.visibility, activity))
      return fail(c, 404, 'train-result-not-found')
    return ok(c, answer(c, activity, runner.userId))
  }

/** What others see of somebody's training. */
const routes: Routes = (api) => {
  const member = '/team/:teamId{[0-9]+}/members/:userId{[0-9]+}'
  const friend = '/friends/:userId{[0-9]+}'
  api.get(`${member}/profile`, ofRunner(profile))
  api.get(`${friend}/training-profile`, ofRunner(profile))
  api.get(`${member}/plans`, ofRunner(plans))
  for (const [name, answer] of Object.entries(READINGS)) {
    api.get(`${member}/${name}`, ofRunner(answer))
    api.get(`${friend}/${name}`, ofRunner(answer))
  }
  api.get(`${member}/best-efforts/:distance{[0-9]+}/history`, ofRunner(ifAllShared('bestEfforts', history)))
  api.get(`${friend}/best-efforts/history`, ofRunner(ifAllShared('bestEfforts', history)))

  // Both addresses get the same three routes, and each of these goes through `ofActivity`, so
  // proofs and notes are as hidden as the activity itself.
  for (const path of ['/team/:teamId{[0-9]+}/activities/:id{[0-9]+}', `${friend}/activities/:id{[0-9]+}`]) {
    const withSource = ofActivity((c, activity, userId) =>
      withLoadSource(c.get('world'), userId)(detailOf(activity)),
    )
    api.get(path, withSource)
    api.get(
      `${path}/proofs`,
      ofActivity((c, { item }) => ({ content: proofsOf(c.get('world'), item.trainResult.id) })),
    )
    api.get(
      `${path}/notes`,
      ofActivity((c, { item }) => ({ content: notesOn(c.get('world'), item.trainResult.id) })),
    )
  }
}

export default routes
