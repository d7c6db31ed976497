/*
 * Turns the records of one runner into small plain results that a conversation can store. Callers
 * pick an entry from a table by tool name and hand its functions the same reading context. The
 * wording of the purpose sets the period for the run list and the intensity analysis, while the
 * other lookups use the chosen run, fixed spans or the glance as a whole. Shared helpers shape
 * runs, laps and planned sessions, so that the same run looks alike in different results. Nothing
 * is kept between calls. A separate check tells whether a stored result belongs to a given run.
 */
import { isRecord } from '../../src/lib/checks.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { PURPOSE_LABELS } from '../../src/training/load/training-days.ts'
import { bodyStatusOf } from '../body/status.ts'
import { round } from '../numbers.ts'
import { bestEfforts } from '../runs/efforts.ts'
import { lapsOf } from '../runs/outing.ts'
import { dayOf, joinedPieces } from '../runs/activity.ts'
import { teamsOf } from '../teams/teams.ts'
import { recentEquivalents } from '../figures/ability.ts'
import { isGlanceOfToday, openInjuries } from '../figures/body.ts'
import { adjustedAhead, sessionText } from '../figures/plan.ts'
import { isHard, isLong, isRace, repsOf, routesRun, sameRouteRuns } from '../figures/which-run.ts'
import { dailyLoads } from '../figures/weeks.ts'
import { activitiesOf, activitiesOfDays, runsOfDays, type Glance, type Run } from '../figures/glance.ts'
import type { Passage } from './desk/passages.ts'

/**
 * The tools with which the coach looks up records and books before he answers. What they find is stored in the
 * conversation.
 */

export interface ReadContext {
  /**
   * The day spans end on this glance's own today, so a glance of an earlier day gives the periods
   * as they stood then.
   */
  glance: Glance
  /** The run that he looks up */
  run: Run | undefined
  /** What he wants to know, if the script says it, else empty */
  purpose: string
  /** What he is going to quote */
  passages: readonly Passage[]
}

interface ReadTool {
  /** What he looks for if the script doesn't say it: 先看…, 再看… */
  aim: string
  /** The expert who does this search if the exchange `isLarge` */
  expert: string
  /**
   * What the call is recorded as having asked for. `find` never receives it, so both have to
   * derive the same values from the context.
   */
  settings?: (reading: ReadContext) => object
  /** The result; if it is undefined, the call is left out. */
  find: (reading: ReadContext) => unknown
  /** What he reports while he searches */
  progress?: (reading: ReadContext) => string[]
}

// ---- Days ----

const SPANS: [RegExp, number][] = [
  [/今天/, 1],
  [/这周/, 7],
  [/两周|前两天/, 14],
  [/六周/, 42],
  [/八周/, 56],
  [/三个月|今年/, 90],
]
/**
 * The first match in the order of SPANS wins: a purpose with both 今天 and 这周 gives 1 day, not 7. An
 * empty purpose, or one that names no period, gives 28.
 */
const daysFor = (purpose: string) => SPANS.find(([words]) => words.test(purpose))?.[1] ?? 28

/**
 * Both ends count, hence the 1 in the shift: 这周 gives 7 days, so the start is today shifted by -6.
 * That is the last seven days, not the calendar week.
 */
const spanOf = ({ glance, purpose }: ReadContext) => ({
  dateFrom: shiftDateKey(glance.today, 1 - daysFor(purpose)),
  dateTo: glance.today,
})

// ---- Runs ----

const sessionTypeOf = (run: Run) => {
  // The order decides where several tests hold: a run with repetitions is INTERVAL even if it is
  // also hard or long, and a hard long run is THRESHOLD_OR_TEMPO.
  if (repsOf(run).length) return 'INTERVAL'
  if (isHard(run)) return 'THRESHOLD_OR_TEMPO'
  return isLong(run) ? 'LONG_RUN' : 'EASY'
}

const summaryOf = (run: Run) => {
  const { id, name, distanceKm, durationSeconds, paceSecondsPerKm, heartRate } = run.entry
  // The `&&` before each rounding passes a missing value on as it is, so that a run without heart
  // rate doesn't get a made-up number.
  return {
    id,
    name,
    date: run.day,
    startTime: run.activity.item.trainResult.date,
    distanceKm: distanceKm && round(distanceKm, 2),
    durationSeconds,
    avgPaceSecPerKm: paceSecondsPerKm && round(paceSecondsPerKm),
    avgBpm: heartRate && round(heartRate),
    sessionType: { type: sessionTypeOf(run) },
  }
}

/** The short form of a run, for lists */
const briefOf = (run: Run) => {
  const { id, name, date, distanceKm, avgPaceSecPerKm, avgBpm } = summaryOf(run)
  return { id, name, date, distanceKm, avgPaceSecPerKm, avgBpm }
}

/**
 * Laps without distance go first, as the pace divides by metres. Numbering comes after that, so
 * the indexes run from 1 without gaps. A lap of 400 m in 100 s has a pace of 100 × 1000 / 400 =
 * 250 s per km.
 */
const lapsIn = ({ activity }: Run) =>
  lapsOf(joinedPieces(activity.outings))
    .filter(({ metres }) => metres)
    .map(({ metres, seconds, heartSum }, place) => ({
      index: place + 1,
      distanceKm: metres / 1000,
      durationSeconds: seconds,
      paceSecPerKm: round((seconds * 1000) / metres, 1),
      // With one decimal, like the run's page, so that both round it in the same way
      avgBpm: round(heartSum / seconds, 1),
    }))

const settingsOfRun = ({ run }: ReadContext) => (run ? { activityId: run.entry.id } : {})

// ---- The tools ----

const plannedOn = (glance: Glance, isWanted: (day: DateKey) => boolean) =>
  adjustedAhead(glance)
    .filter(({ day }) => isWanted(day))
    .map(({ day, session }) => ({ date: day, session: sessionText(session), km: round(session.km, 1) }))

/**
 * The value type includes undefined, so whoever looks up a name has to handle one that isn't here.
 */
export const lookupTools: Record<string, ReadTool | undefined> = {
  listTrainingActivities: {
    aim: '最近怎么跑的',
    expert: '训练',
    settings: spanOf,
    find: ({ glance, purpose }) => runsOfDays(glance, daysFor(purpose)).map(briefOf),
  },
  resolveLatestTrainingActivity: {
    aim: '最近这次跑了什么',
    expert: '训练',
    // Without a run this gives an empty object rather than undefined, so the call stays in with
    // nothing found. `getTrainingActivityDetail` is left out in that case.
    find: ({ run }) => (run ? { activityId: run.entry.id, detail: { summary: summaryOf(run) } } : {}),
  },
  resolveTrainingActivity: {
    aim: '是哪一次',
    expert: '训练',
    settings: settingsOfRun,
    find: ({ run }) => (run ? { activityId: run.entry.id, detail: { summary: summaryOf(run) } } : {}),
  },
  getTrainingActivityDetail: {
    aim: '每一段的配速和心率',
    expert: '训练',
    settings: settingsOfRun,
    find: ({ run }) => run && { summary: summaryOf(run), laps: lapsIn(run) },
  },
  compareTraining: {
    aim: '同一条路上次怎么跑的',
    expert: '训练',
    find({ glance }) {
      const found = sameRouteRuns(glance)
      // The earlier run comes first, then the one compared with it.
      return found ? { place: found.place, runs: [found.before, found.run].map(briefOf) } : undefined
    },
  },
  analyzeTraining: {
    aim: '每种强度各占多少',
    expert: '训练',
    settings: spanOf,
    find(reading) {
      const runs = runsOfDays(reading.glance, daysFor(reading.purpose))
      const kmBy: Record<string, number> = {}
      for (const { entry } of runs) {
        const effort = PURPOSE_LABELS[entry.intensity]
        // Rounds after each addition: 5.26 km and then 3.1 km give 5.3 and then 8.4. A run without
        // distance adds 0 but still counts in `runs`.
        kmBy[effort] = round((kmBy[effort] ?? 0) + (entry.distanceKm ?? 0), 1)
      }
      // Races are counted among `runs` as well, so the two numbers must not be added up.
      return { ...spanOf(reading), runs: runs.length, races: runs.filter(isRace).length, kmBy }
    },
    // Selects the runs as `find` does, so that the number reported matches `runs` in the result.
    progress: ({ glance, purpose }) => [
      `翻出 ${runsOfDays(glance, daysFor(purpose)).length} 次跑步`,
      '按强度分开，各算一遍公里数',
    ],
  },
  getTrainingLoadTrend: {
    aim: '负荷',
    expert: '负荷',
    find: ({ glance }) => ({ days: dailyLoads(glance) }),
  },
  listPlannedTrainingTasks: {
    aim: '课表',
    expert: '课表',
    find: ({ glance }) => plannedOn(glance, () => true),
  },
  getTodayBrief: {
    aim: '今天排了什么',
    expert: '课表',
    // `planned` and `done` are lists that may be empty; the call is kept even on a day with
    // neither.
    find: ({ glance }) => ({
      date: glance.today,
      planned: plannedOn(glance, (day) => day === glance.today),
      done: runsOfDays(glance, 1).map(briefOf),
    }),
  },
  getMyBestEfforts: {
    aim: '最快跑过多少',
    expert: '能力',
    // A distance without a recent effort stays in the list, with its recent fields undefined. The
    // slice keeps only the day of the date.
    find: ({ glance }) => ({
      distances: bestEfforts(activitiesOf(glance), glance.today).distances.map(
        ({ distanceM, best, recent }) => ({
          distanceM,
          bestSeconds: best?.elapsedSeconds,
          recentSeconds: recent?.elapsedSeconds,
          recentDate: recent?.date.slice(0, 10),
        }),
      ),
    }),
  },
  raceEquivalents: {
    aim: '这个成绩是什么水平',
    expert: '能力',
    find({ glance }) {
      const known = recentEquivalents(glance)
      return known ? { vdot: known.vdot, input: known.input, equivalents: known.equivalents } : undefined
    },
  },
  getRecoveryObservations: {
    aim: '睡眠和打卡',
    expert: '恢复',
    find({ glance }) {
      // `bodyStatusOf` is given no day, so its answer can't be fitted to a glance of another day;
      // the call is left out then.
      if (!isGlanceOfToday(glance)) return undefined
      const { status, recovery = [] } = bodyStatusOf(glance.world, glance.userId)
      return {
        statusCheckins: status.checkin ? [status.checkin] : [],
        activityFeedback: status.recentRuns.filter(({ perceivedEffort }) => perceivedEffort),
        deviceObservations: recovery!
          .filter(({ latest }) => latest)
          .map(({ label, latest, unit, low, high, latestDate }) => ({
            label,
            latest,
            unit,
            low,
            high,
            latestDate,
          })),
      }
    },
  },
  getMemberStatus: {
    aim: '身体怎么样',
    expert: '恢复',
    find({ glance }) {
      // The same condition as for the recovery observations, as the status comes from the same
      // function.
      if (!isGlanceOfToday(glance)) return undefined
      const { stamina, checkin, injuries, weekKm, weekRuns } = bodyStatusOf(
        glance.world,
        glance.userId,
      ).status
      return { stamina, checkin, injuries, weekKm: round(weekKm, 1), weekRuns }
    },
  },
  listMyInjuries: {
    aim: '有没有伤',
    expert: '恢复',
    // No open injuries give an empty list, not undefined, so that the answer "none" is on record
    // too.
    find: ({ glance }) =>
      openInjuries(glance).map(({ id, bodySite, status, painScore, startedOn }) => ({
        id,
        bodySite,
        status,
        painScore,
        startedOn,
      })),
  },
  listMyRunningPlaces: {
    aim: '常跑的地方',
    expert: '训练',
    find: ({ glance }) => routesRun(glance, 90),
  },
  getStrengthConditioningSummary: {
    aim: '力量练了几次',
    expert: '训练',
    find({ glance }) {
      const sessions = activitiesOfDays(glance, 28).filter(
        ({ item }) => normalizeSportType(item.trainResult.activityType) === 'STRENGTH',
      )
      // Takes the final entry as the latest, which relies on the activities coming oldest first.
      // Without sessions `last` is undefined and the date becomes null.
      const [last] = sessions.slice(-1)
      return { days: 28, sessions: sessions.length, lastDate: last ? dayOf(last) : null }
    },
  },
  retrieveTrainingKnowledge: {
    aim: '书里怎么说',
    expert: '书',
    settings: ({ purpose }) => ({ query: purpose }),
    // Doesn't search by itself: the passages were chosen before and come with the context. Without
    // them the call is left out.
    find: ({ purpose, passages }) =>
      passages.length
        ? {
            query: purpose,
            passages: passages.map(({ title, chapterTitle, text }) => ({ title, chapterTitle, text })),
          }
        : undefined,
  },
  listMyTeamContext: {
    aim: '在哪几个队',
    expert: '训练',
    find: ({ glance: { world, userId } }) =>
      teamsOf(world, userId).map(({ id, name, members }) => ({
        teamId: id,
        name,
        members: members.size,
        role: members.get(userId),
      })),
  },
}

/** Whether a result is about the run with this id */
export function isAboutActivity(result: unknown, activityId: number): boolean {
  // Covers both shapes a single run's result has here: `activityId` at the top, or only a
  // `summary` with an `id`, as in `getTrainingActivityDetail`. A comparison has neither and gives
  // false.
  return isRecord(result) && (result.activityId === activityId || idIn(result.summary) === activityId)
}
/**
 * The null for anything but a record never equals a numeric id, so a missing summary doesn't
 * match.
 */
const idIn = (value: unknown) => (isRecord(value) ? value.id : null)
