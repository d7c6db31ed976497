/*
 * Answers requests about a runner's planned sessions and finished runs, and calculates figures
 * from both. Handlers start from the diary that `ownDiary` gives for the request, so an id is
 * looked up among the caller's records. `fromDiary`, `forDays` and `withActivity` do the shared
 * work of fetching the diary, checking the days and finding the run. `planned` and `finished` add
 * their routes to the same `api` as the figures. Hiding, deleting or splitting a run also closes
 * public links, and changes under `/schedule/trainset` are followed by an update of the plans.
 */
import type { Context } from 'hono'
import type { TrainResult } from '../../src/lib/api/records.ts'
import { isDateKey, type DateKey } from '../../src/lib/time.ts'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { people, todayOf } from '../people.ts'
import { keepWords, updatePlansFromCalendar } from '../plans/calendar-days.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { unpublishShare } from '../shares.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { withLoadSource } from '../profile/athlete-profile.ts'
import { sessionsInCalendar, takesPartIn } from '../teams/sessions.ts'
import { bestEffortsOf } from '../profile/best-efforts.ts'
import { bodyStatusOf } from '../body/status.ts'
import { addManualActivity, isManualEntry } from '../training/by-hand.ts'
import {
  activityWithId,
  changeActivity,
  detailOf,
  scheduleBetween,
  trainSetWithId,
  withLaps,
  type Diary,
} from '../training/diary.ts'
import { effortsAtDistance } from '../runs/efforts.ts'
import {
  activityDatesOf,
  halfDailyLoads,
  loadTrend,
  loadTrendDelay,
  type DateRange,
} from '../training/loads.ts'
import { mergeDiaryActivities, mergeFault, splitMergedActivity } from '../training/merging.ts'
import { ownDiary } from '../training/own-diary.ts'
import { generateName } from '../training/naming.ts'
import {
  linkRuns,
  linkToTeamSession,
  removeActivity,
  removeTrainSets,
  unlinkRuns,
} from '../training/linking.ts'
import { changeSession, planSession } from '../training/sessions.ts'
import { staminaScores } from '../body/stamina.ts'

/** Calculates the answer from the caller's own training. */
const fromDiary = (answer: (diary: Diary, today: DateKey) => unknown) => (c: ServiceContext) => {
  // The diary also says whose day it is: `today` is asked for by its `userId`.
  const diary = ownDiary(c)
  return ok(c, answer(diary, todayOf(c.get('world'), diary.userId)))
}

/** Like `fromDiary`, but for the days that the request names */
const forDays =
  <Path extends string>(answer: (diary: Diary, range: DateRange, c: Context<ServiceEnv, Path>) => unknown) =>
  (c: Context<ServiceEnv, Path>) => {
    const { dateFrom: from, dateTo: to } = c.req.query()
    // Date keys sort as text in the order of the days, so a plain comparison is enough. Both ends
    // belong to the range, and equal ones ask for a single day.
    if (!isDateKey(from) || !isDateKey(to) || to < from) return fail(c, 400, 'range-invalid')
    // `fromDiary` only builds a handler, which is called at once with this request.
    return fromDiary((diary, today) => answer(diary, { from, to, today }, c))(c)
  }

/** The ids in a list, each only once */
const idsIn = (value: unknown): number[] =>
  Array.isArray(value) ? [...new Set(value)].filter((id): id is number => Number.isSafeInteger(id)) : []

const planned: Routes = (api) => {
  // Runs after each handler below, including the one for `/schedule/trainset` itself, which the
  // wildcard also matches. It has to be registered before them to wrap them. Refused requests pass
  // through it too.
  api.use('/schedule/trainset/*', async (c, next) => {
    await next()
    updatePlansFromCalendar(c.get('world'), userIdOf(c))
  })
  api.post('/schedule/trainset', async (c) => {
    const trainSet = planSession(ownDiary(c), await c.req.json())
    return trainSet ? ok(c, trainSet) : refuse(c, 'invalid-request')
  })

  api.put('/schedule/trainset/:id{[0-9]+}', async (c) => {
    const body = await c.req.json()
    const [world, diary, id] = [c.get('world'), ownDiary(c), Number(c.req.param('id'))]
    // Looked up before `changeSession` runs, since `keepWords` takes this entry together with the
    // changed one.
    const stored = trainSetWithId(diary, id)
    const changed = changeSession(diary, id, body, todayOf(world, diary.userId))
    // A string is the reason for a failure, an object the changed session. Only a session that
    // can't be found gets a 404; other reasons go through `refuse`.
    if (changed === 'trainset-not-found') return fail(c, 404, changed)
    if (typeof changed === 'string') return refuse(c, changed)
    // The `!` relies on `changeSession` reporting 'trainset-not-found' whenever `trainSetWithId`
    // finds nothing.
    keepWords(world, diary.userId, stored!, changed)
    return ok(c, changed)
  })

  api.delete('/schedule/trainset/:id{[0-9]+}', (c) => {
    const removed = removeTrainSets(ownDiary(c), [{ id: Number(c.req.param('id')) }])
    return removed ? ok(c) : fail(c, 404, 'trainset-not-found')
  })

  api.post('/schedule/trainset/batch-delete', async (c) => {
    const { ids } = await c.req.json()
    const doomed = idsIn(ids).map((id) => ({ id }))
    // Unlike the deletion of a single session, this has no 404: the result of `removeTrainSets` is
    // the answer, whatever it is.
    return ok(c, removeTrainSets(ownDiary(c), doomed))
  })

  /** Which of these sessions still exist */
  api.post('/schedule/removal/remaining', async (c) => {
    const { trainSetIds } = await c.req.json()
    const diary = ownDiary(c)
    // `idsIn` has already dropped repeated ids and values that aren't whole numbers, so [4, 4,
    // "5"] asks about session 4 only.
    const remaining = idsIn(trainSetIds).filter((id) => trainSetWithId(diary, id))
    return ok(c, { trainSetIds: remaining, proposalIds: [] })
  })

  // Builds the handlers for both linking and unlinking. `change` is the function for a runner's
  // own sessions and also tells the two apart: for a team session, linking passes its id and
  // unlinking passes null.
  const link = (change: typeof linkRuns) => async (c: ServiceContext) => {
    const diary = ownDiary(c)
    const { soloTrainSetId, teamTrainSetId, trainResultsIds } = await c.req.json()
    // Unknown runs are left out rather than refused: of [5, 9] with no run 9, run 5 is still
    // linked.
    const activities = idsIn(trainResultsIds).flatMap((id) => activityWithId(diary, id) ?? [])
    const ofTeam = teamTrainSetId ?? soloTrainSetId
    // The team's session is tried first, and also for an id sent as `soloTrainSetId` when no team
    // id came with it. Such a session needn't be in the runner's diary, so the check below would
    // turn it away.
    if (takesPartIn(c.get('world'), diary.userId, ofTeam))
      return ok(c, linkToTeamSession(diary, change === linkRuns ? ofTeam : null, activities))
    // The session is checked before the runs, so if both are missing the answer names the session.
    if (!trainSetWithId(diary, soloTrainSetId)) return fail(c, 404, 'trainset-not-found')
    if (!activities.length) return fail(c, 404, 'train-result-not-found')
    return ok(c, change(diary, soloTrainSetId, activities))
  }
  api.put('/schedule/', link(linkRuns))
  api.delete('/schedule/match', link(unlinkRuns))
}

/**
 * Refuses in the same way whether a record is somebody else's or doesn't exist. `answer` isn't asynchronous, because
 * another request could replace the record in the meantime.
 */
const withActivity =
  (answer: (c: ServiceContext, diary: Diary, activity: Activity) => Response) =>
  (c: Context<ServiceEnv, '/:id'>) => {
    const diary = ownDiary(c)
    const activity = activityWithId(diary, Number(c.req.param('id')))
    return activity ? answer(c, diary, activity) : fail(c, 404, 'train-result-not-found')
  }

const LONGEST_NAME = 128

/** Closes the public links to a run that was hidden or deleted, and to the runs that were merged into it. */
export function unpublishActivity(c: ServiceContext, { item, parts = [] }: Activity) {
  // `userIdOf` is the caller, so this is meant for runs from the caller's own diary.
  unpublishShare(c.get('world'), { kind: 'activity', id: item.trainResult.id, userId: userIdOf(c) })
  // A part may itself be a merged run, so this goes down through all levels.
  for (const part of parts) unpublishActivity(c, part)
}

const finished: Routes = (api) => {
  // Takes digits only, which keeps paths such as `/statistic/train/export` and
  // `/statistic/train/merge` away from the routes for one run.
  const path = '/statistic/train/:id{[0-9]+}'
  api.get(
    path,
    withActivity((c, { userId }, activity) =>
      ok(c, withLoadSource(c.get('world'), userId)(detailOf(activity))),
    ),
  )
  api.delete(
    path,
    withActivity((c, diary, activity) => {
      unpublishActivity(c, activity)
      return ok(c, removeActivity(diary, activity))
    }),
  )

  // Builds a PATCH handler from a function that turns the body into changes, or into null if it is
  // invalid. The body is read first because the callback of `withActivity` can't wait. The changes
  // are judged inside it, so an invalid body for an unknown run gets the 404, not `refusal`.
  const change =
    (changesIn: (body: Record<string, unknown>) => Partial<TrainResult> | null, refusal: string) =>
    async (c: Context<ServiceEnv, '/:id'>) => {
      const changes = changesIn(await c.req.json())
      return withActivity((_, diary, activity) => {
        if (!changes) return refuse(c, refusal)
        // Only hiding closes the links; a change to 'TEAM' leaves them as they are.
        if (changes.visibility === 'PRIVATE') unpublishActivity(c, activity)
        return ok(c, detailOf(changeActivity(diary, activity, changes)))
      })(c)
    }
  api.patch(
    `${path}/name`,
    change(({ name }) => {
      // The length counts before trimming: 127 letters and two spaces make 129 and are refused. A
      // name of spaces alone is refused as well.
      const isName = typeof name === 'string' && name.trim() && name.length <= LONGEST_NAME
      // The fields about a generated name are cleared together with the change, as this name was
      // typed in.
      return isName ? { name: name.trim(), nameSource: null, nameGenerationStatus: null } : null
    }, 'invalid-request'),
  )
  api.post(
    `${path}/name/regenerate`,
    withActivity((c, diary, activity) => {
      const { timezone } = people(c.get('world')).get(diary.userId)!
      return ok(c, detailOf(generateName(diary, activity, timezone)))
    }),
  )
  api.patch(
    `${path}/visibility`,
    change(
      ({ visibility }) => (visibility === 'PRIVATE' || visibility === 'TEAM' ? { visibility } : null),
      'invalid-visibility',
    ),
  )

  api.post('/statistic/train/manual', async (c) => {
    const entry = await c.req.json()
    return isManualEntry(entry)
      ? ok(c, addManualActivity(ownDiary(c), entry).item)
      : refuse(c, 'invalid-request')
  })

  api.post('/statistic/train/merge', async (c) => {
    const diary = ownDiary(c)
    const { ids } = await c.req.json()
    // Keeps a gap for each unknown id, because merging is all or nothing: one gap refuses the
    // whole request, whereas linking skips it. An id sent twice counts once.
    const activities = idsIn(ids).map((id) => activityWithId(diary, id))
    if (activities.includes(undefined)) return fail(c, 404, 'train-result-not-found')
    // The casts hold because the check above has ruled out undefined, which TypeScript can't
    // conclude from `includes`.
    const fault = mergeFault(activities as Activity[])
    if (fault) return refuse(c, fault)
    return ok(c, mergeDiaryActivities(c.get('world'), diary, activities as Activity[]).item)
  })

  api.post(
    `${path}/unmerge`,
    withActivity((c, diary, activity) => {
      if (!activity.parts) return refuse(c, 'train-result-not-merged')
      // Otherwise its link would stay open even if all parts are hidden later.
      unpublishActivity(c, { ...activity, parts: [] })
      return ok(
        c,
        splitMergedActivity(diary, activity).map(({ item }) => item),
      )
    }),
  )
}

/**
 * Planned sessions, finished activities, and the figures calculated from them. Runners only read and write their own.
 */
const routes: Routes = (api) => {
  // Guards the two routes that accept a `userId`, and must be registered before them. Without one,
  // the caller is meant.
  for (const path of ['/schedule/query', '/statistic/train/export'])
    api.get(path, async (c, next) => {
      const userId = Number(c.req.query('userId') ?? userIdOf(c))
      // An id that isn't a number becomes NaN, which no account has, so it ends here as well.
      if (!people(c.get('world')).has(userId)) return fail(c, 404, 'user-not-found')
      if (userId !== userIdOf(c)) return fail(c, 402, 'unauthorized')
      await next()
    })
  api.get(
    '/schedule/query',
    forDays((diary, days, c) => {
      const training = scheduleBetween(diary, days.from, days.to)
      // The runs get their load source here and replace the plain `trainResults` that `training`
      // brings along.
      const trainResults = training.trainResults.map(withLoadSource(c.get('world'), diary.userId))
      return {
        ...training,
        teamTrainSets: sessionsInCalendar(c.get('world'), diary.userId, days),
        trainResults,
      }
    }),
  )
  api.get(
    '/statistic/train/export',
    forDays(({ activities, userId }, { from, to }, c) =>
      activities
        .filter((activity) => dayOf(activity) >= from && dayOf(activity) <= to)
        .map(withLaps)
        .map(withLoadSource(c.get('world'), userId)),
    ),
  )
  api.get(
    '/schedule/half-daily-loads',
    forDays(({ activities }, range) => halfDailyLoads(activities, range)),
  )
  api.get(
    '/schedule/stamina',
    forDays(({ userId }, range, c) => {
      const world = c.get('world')
      // For today, the body status also knows whether a watch's measurements are missing.
      const { readiness } = bodyStatusOf(world, userId)
      // Only the score dated today takes over the readiness fields; if the range leaves today out,
      // the scores stay as calculated.
      return staminaScores(world, userId, range).map((score) =>
        score.date === range.today ? { ...score, ...readiness } : score,
      )
    }),
  )
  api.get(
    '/statistic/train/load-trend',
    forDays(({ activities }, range, c) => loadTrend(c.get('world'), activities, range)),
  )
  /** POST stale-load-trend {days: 3}  the trend says that it still lacks the last three days; 0 ends it */
  api.post('/sample/stale-load-trend', async (c) => {
    loadTrendDelay(c.get('world')).daysBehind = (await c.req.json()).days
    return ok(c)
  })
  api.get(
    '/statistic/train/coverage',
    fromDiary(({ activities }) => activityDatesOf(activities)),
  )
  // The extra function keeps `c` within reach, since `fromDiary` hands on only the diary and
  // today.
  api.get('/statistic/best-efforts', (c) =>
    fromDiary(({ userId }, today) => bestEffortsOf(c.get('world'), userId, today))(c),
  )
  // An effort's date can carry a time, so it is cut to its day first. As text, '2026-05-10T07:00'
  // is greater than '2026-05-10', and without the cut a run on the last day would drop out.
  api.get(
    '/statistic/best-efforts/:distance{[0-9]+}/history',
    forDays<'/:distance'>(({ activities }, { from, to }, c) =>
      effortsAtDistance(activities, Number(c.req.param('distance'))).filter(
        ({ date }) => date.slice(0, 10) >= from && date.slice(0, 10) <= to,
      ),
    ),
  )
  planned(api)
  finished(api)
}

export default routes
