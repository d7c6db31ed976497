/*
 * Gives the rest of the code one set of requests, whoever the runner is. For the viewer these go
 * almost directly to the schedule API. For another runner, `sharedBy` picks the endpoints by the
 * way the run or runner is shared, and `requestsForOther` builds from them what those endpoints
 * don't offer in the same form: weeks, stamina scores, coverage and profile. Callers therefore get
 * the same shapes in both cases.
 */
import {
  friendTrainingApi,
  memberTrainingApi,
  type ActivitiesQuery,
  type SharedActivities,
  type SharedProfile,
  type SharedStamina,
} from '@/lib/api/member-training'
import { friendsApi } from '@/lib/api/friends'
import { athleteProfileApi, type AthleteProfile } from '@/lib/api/profile'
import type { ScheduleData, TrainResultItem, TrainSet } from '@/lib/api/records'
import { scheduleApi, type ActivityCoverage, type DailyStaminaScore } from '@/lib/api/schedule'
import {
  answerWith,
  dataOf,
  sharedRead,
  unwrapEnvelope,
  type ApiEnvelope,
  type RequestOptions,
} from '@/lib/requests/http'
import { runnerId } from '@/lib/session'
import { todayKey, type WeekRange } from '@/lib/time'
import type { OtherRunner, Subject } from './subject'

/** The endpoints for a runner's training: the viewer's own, a team mate's, a friend's, or a run shared in a message. */

type Answer<T> = Promise<ApiEnvelope<T>>
type Own = typeof scheduleApi

/** What can be requested about the runner whom a page shows */
export interface TrainingRequests {
  weeks(days: WeekRange): Answer<ScheduleData>
  /**
   * `options` lets the caller replace how the answer is exchanged, for example to parse it in a
   * worker.
   */
  activity(id: number, options?: RequestOptions): ReturnType<Own['getTrainResultById']>
  proofs: Own['listTrainProofs']
  notes: Own['listTrainNotes']
  loadTrend(days: WeekRange): ReturnType<Own['getTrainingLoadTrend']>
  halfDailyLoads(days: WeekRange): ReturnType<Own['getHalfDailyLoads']>
  staminaScores(days: WeekRange): Answer<DailyStaminaScore[]>
  coverage(): Answer<ActivityCoverage>
  /** Of others only the age, which calculations need */
  profile(): Answer<AthleteProfile | null>
  bestEfforts: Own['getBestEfforts']
  effortHistory(distanceM: number, days: WeekRange): ReturnType<Own['getBestEffortHistory']>
  /** Another runner's name and picture; the viewer's own are in the account. */
  person?(): Answer<SharedProfile>
}

const own: TrainingRequests = {
  // The id is read at the time of the request, so somebody must be signed in by then.
  weeks: (days) => scheduleApi.querySchedule({ ...days, userId: runnerId.value! }),
  activity: scheduleApi.getTrainResultById,
  proofs: scheduleApi.listTrainProofs,
  notes: scheduleApi.listTrainNotes,
  loadTrend: ({ dateFrom, dateTo }) => scheduleApi.getTrainingLoadTrend(dateFrom, dateTo),
  halfDailyLoads: ({ dateFrom, dateTo }) => scheduleApi.getHalfDailyLoads(dateFrom, dateTo),
  staminaScores: ({ dateFrom, dateTo }) => scheduleApi.getDailyStaminaScores(dateFrom, dateTo),
  coverage: scheduleApi.getActivityCoverage,
  profile: athleteProfileApi.getCurrentProfile,
  bestEfforts: scheduleApi.getBestEfforts,
  effortHistory: (distanceM, { dateFrom, dateTo }) =>
    scheduleApi.getBestEffortHistory(distanceM, dateFrom, dateTo),
}

// ---- Other runners ----

interface Shared extends Omit<TrainingRequests, 'weeks' | 'staminaScores' | 'coverage' | 'profile'> {
  /**
   * Comes in pages; `allActivities` puts them together.
   */
  activities(query: ActivitiesQuery): Answer<SharedActivities>
  /**
   * One answer that holds the daily scores, the first day with an activity and the age.
   */
  stamina(days: WeekRange): Answer<SharedStamina>
  /** Only of team mates */
  plans?(): Answer<TrainSet[]>
}

const teammate = (teamId: number, userId: number): Shared => ({
  person: () => memberTrainingApi.getTeamMemberProfile(teamId, userId),
  activities: (query) => memberTrainingApi.getTeamMemberActivities(teamId, userId, query),
  plans: () => memberTrainingApi.getTeamMemberPlans(teamId, userId),
  // Requests for a single activity name the team and the activity, but not the member.
  activity: (id, options) => memberTrainingApi.getTeamMemberActivityDetail(teamId, id, options),
  proofs: (id) => memberTrainingApi.getTeamMemberActivityProofs(teamId, id),
  notes: (id) => memberTrainingApi.getTeamMemberActivityNotes(teamId, id),
  loadTrend: (days) => memberTrainingApi.getTeamMemberLoadTrend(teamId, userId, days),
  halfDailyLoads: (days) => memberTrainingApi.getMemberHalfDailyLoads(teamId, userId, days),
  stamina: (days) => memberTrainingApi.getTeamMemberStaminaInputs(teamId, userId, days),
  bestEfforts: () => memberTrainingApi.getTeamMemberBestEfforts(teamId, userId),
  effortHistory: (metres, days) =>
    memberTrainingApi.getTeamMemberBestEffortHistory(teamId, userId, metres, days),
})

const friend = (userId: number): Shared => ({
  person: () => friendTrainingApi.trainingProfile(userId),
  activities: (query) => friendTrainingApi.activities(userId, query),
  activity: (id, options) => friendTrainingApi.trainingActivityDetail(userId, id, options),
  proofs: (id) => friendTrainingApi.activityProofs(userId, id),
  notes: (id) => friendTrainingApi.activityNotes(userId, id),
  loadTrend: (days) => friendTrainingApi.loadTrend(userId, days),
  halfDailyLoads: (days) => friendTrainingApi.halfDailyLoads(userId, days),
  stamina: (days) => friendTrainingApi.staminaInputs(userId, days),
  bestEfforts: () => friendTrainingApi.bestEfforts(userId),
  effortHistory: (metres, days) => friendTrainingApi.bestEffortHistory(userId, metres, days),
})

/** A message shares a single run, without its proofs and notes. */
const inMessage = (userId: number, messageId: number): Shared => ({
  ...friend(userId),
  // The message alone determines the run, so the `id` that callers pass isn't used.
  activity: () => friendsApi.activityDetail(messageId),
  // Answers without a request, in the usual envelope, so that callers need no special case.
  proofs: async () => answerWith([]),
  notes: async () => answerWith([]),
})

/**
 * The order matters: a message comes before a team, and a team before friendship. With `teamId` 3
 * and `userId` 5 but no message, the result is `teammate(3, 5)`. Each way needs a `userId`.
 */
function sharedBy({ userId, teamId, messageId }: OtherRunner): Shared {
  if (messageId) return inMessage(userId!, messageId)
  return teamId ? teammate(teamId, userId!) : friend(userId!)
}

const MAX_PAGE_SIZE = 100

/**
 * Reads page after page, because `total` is known only from an answer. With 250 activities, the
 * pages bring 100, 100 and 50, and the third ends the loop.
 */
async function allActivities({ activities }: Shared, days: WeekRange): Promise<TrainResultItem[]> {
  const found: TrainResultItem[] = []
  for (let page = 1; ; page += 1) {
    const data = await dataOf(activities({ ...days, page, size: MAX_PAGE_SIZE }))
    const { content, total } = data
    found.push(...content)
    // The empty page ends the loop even if `total` promises more than the pages hold; otherwise it
    // would go on forever.
    if (!content.length || found.length >= total) return found
  }
}

function requestsForOther(who: OtherRunner): TrainingRequests {
  const shared = sharedBy(who)
  const staminaOf = async <T>(days: WeekRange, part: (stamina: SharedStamina) => T) => {
    // The rest of the envelope is kept and only its data is replaced by the part that was asked
    // for.
    const answer = unwrapEnvelope(await shared.stamina(days))
    return { ...answer, data: part(answer.data) }
  }
  // The first activity and the age aren't figures of a particular day, so the shortest range will
  // do.
  const ofToday = { dateFrom: todayKey(), dateTo: todayKey() }
  return {
    ...shared,
    async weeks(days) {
      // Both are requested at the same time. Where there are no plans to ask for, the second value
      // is undefined and the list of plans stays empty.
      const [trainResults, plans] = await Promise.all([
        allActivities(shared, days),
        // This answer holds the plans of all days, and each block of weeks asks for it.
        shared.plans && sharedRead('member-plans', who, shared.plans),
      ])
      // Both ends of the range count. The dates are compared as text, which works because year,
      // month and day stand in this order.
      const isWithin = ({ date }: TrainSet) => date >= days.dateFrom && date <= days.dateTo
      const teamTrainSets = (plans ? unwrapEnvelope(plans).data : []).filter(isWithin)
      // The activities begin with the newest, a schedule ends with it.
      return answerWith({ soloTrainSets: [], teamTrainSets, trainResults: trainResults.reverse() })
    },
    // `ledgerSummary` may name training or nights that the runner hides.
    staminaScores: (days) =>
      staminaOf(days, ({ staminaScores }) =>
        staminaScores.map((score) => ({ ...score, ledgerSummary: null })),
      ),
    // Replaces the viewer's version with what the stamina answer tells; there is no last day in
    // it.
    coverage: () => staminaOf(ofToday, ({ firstActivityDate }) => ({ firstActivityDate })),
    profile: () => staminaOf(ofToday, ({ age }) => ({ age })),
  }
}

/**
 * Looks at `otherRunner` on each call, so call it when a request is made rather than keep the
 * result: the subject may have changed since.
 */
export const requestsFor = ({ otherRunner }: Subject): TrainingRequests =>
  otherRunner.value ? requestsForOther(otherRunner.value) : own
