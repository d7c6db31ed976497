import { expect, test } from 'vitest'
import { buildActivityAnalysisPrompt } from '../../../src/activity/analysis-question.ts'
import { comparisonQuestion } from '../../../src/activity/overview/rep-compare.ts'
import { spanQuestion } from '../../../src/calendar/analysis/question.ts'
import { askSuggestionsFor } from '../../../src/coach/beside/suggestions.ts'
import type { Surface } from '../../../src/coach/beside/surface.ts'
import { visualIntentOf, visualIntentPrompt } from '../../../src/coach/messages/visual-intents.ts'
import { CHAPTER_STARTERS } from '../../../src/coach/reading-desk/chapter-starters.ts'
import { DESK_QUICK_ACTIONS } from '../../../src/coach/reading-desk/sources.ts'
import { CHECKIN_TASK, NEWCOMER_TASKS, tasksFor } from '../../../src/coach/starters/starter-tasks.ts'
import library from '../../../src/coach/starters/training-questions.json'
import { subjectKind } from '../../../src/coach/subjects/kinds.ts'
import { transcribePlan } from '../../../src/editing/open.ts'
import { laneQuestion } from '../../../src/home/bests/race-times.ts'
import {
  activityAnalysisPrompt,
  stoppedAskPrompt,
  todayAskPrompt,
  weeklyPlanPrompt,
} from '../../../src/home/today/questions.ts'
import type { CoachContextRef } from '../../../src/lib/api/coach.ts'
import { requestedView } from '../../../src/lib/navigation.ts'
import { wordsQuestion } from '../../../src/library/reading/ask-coach.ts'
import { strategyPrompt } from '../../../src/plans/race/strategy-prompt.ts'
import { tweakQuestion, WISHES } from '../../../src/plans/session/tweak.ts'
import { firstWeekQuestion } from '../../../src/profile/first-week.ts'
import {
  daysQuestion,
  ratioQuestion,
  ringQuestion,
  weeksQuestion,
} from '../../../src/records/statistics/questions.ts'
import { weekQuestion } from '../../../src/records/week-question.ts'
import { reportQuestion } from '../../../src/segments/hub/report-question.ts'
import { fitnessQuestion, placesQuestion } from '../../../src/segments/places/questions.ts'
import { progressQuestion } from '../../../src/segments/segment/attempts.ts'
import { weekQuestion as strengthWeekQuestion } from '../../../src/strength/tab/week-question.ts'
import { sessionInPlanQuestion, sessionQuestion } from '../../../src/training/plan/words.ts'
import { restartPlanPrompt } from '../../../src/training/stamina/no-score.ts'
import { injuryRecoveryMode } from '../../../src/visuals/capability-curve/injury-recovery.ts'
import { goalRequest, simulationRequest } from '../../../src/visuals/capability-curve/readout.ts'
import { planTaper } from '../../../src/visuals/form-forecast/taper.ts'
import { raceRequest, type Race } from '../../../src/visuals/race-debrief/race.ts'
import {
  kindRequest,
  type Portrait,
  type SessionKind,
} from '../../../src/visuals/training-portrait/portrait.ts'
import { skills } from '../talk/skills.json'
import { dangerIn } from './dangers.ts'
import { knownByHeart, questionForms, scripts } from './scripts.ts'

/** All that the client can send by itself, each with the script that answers it */

const week = { dateFrom: '2026-12-21', dateTo: '2026-12-27' }
const run = { trainResult: { id: 7, userId: 1, date: '2026-12-25T18:45:04+08:00', name: '晨跑' } }
const planned = { purpose: 'easy', activityType: 'RUN' }
const lift = { ...planned, activityType: 'STRENGTH' }
const ring = { today: '2026-12-25', period: 'quarter', offset: 0 } as const
const transcribed = (team: string) => {
  transcribePlan(team)
  const { draft } = requestedView.value!.request as { draft: string }
  return `${draft}周六 慢跑 8 公里`
}
const asked = (about: Partial<CoachContextRef>, activity?: object) =>
  subjectKind(about as CoachContextRef).questions!(activity as never)

/** The ways that the forecast of form offers */
const waysAhead = (hasRaceDate: boolean, isInjured = false) =>
  planTaper({
    history: [{ ctl: 60, atl: 60 }],
    weekly: [60, 100, 70, 110, 0, 80, 160],
    todayIso: '2026-03-01',
    horizonDays: 20,
    ctlDays: 42,
    atlDays: 7,
    raceLabel: '比赛日 3月21日',
    hasRaceDate,
    injury: isInjured ? { active: true } : null,
    eventSpectrum: null,
  }).options
const [ease, keep, build] = waysAhead(false)

const weeksBehind = [
  { start: '2026-12-21', km: 42, minutes: 250, daysTrained: 4, ratio: 1.1, kmBy: {}, minBy: {} },
] as never
const hills = { id: 1, name: '上坡跑', count: 12, typical: '11 公里', last: '2026-02-01', weekly: [1, 0] }
const portrait = { weeks: 16, gapWeeks: 1 } as Portrait
const kind = (weekly: number[]) =>
  kindRequest({ ...hills, weekly } as unknown as SessionKind, portrait).question
const split = { index: 17, pace: 260, km: 1, seconds: 260, heartRate: 171, name: '第 17 公里' }
const race = (inLaps: boolean) =>
  ({ inLaps, early: 5, splits: [split], averageKm: 1, reference: 250, totalSeconds: 5290 }) as unknown as Race
const half = { label: '半马', meters: 21_097 } as never
const goal = (what: string) =>
  ({
    displayTime: '1:22:00',
    targetPace: 233,
    name: '进取',
    zone: { label: '乳酸阈' },
    coachPrompt: `半马目标定 1:22:00（均速 3:53/公里，乳酸阈），${what}`,
  }) as never
const strategy = (isRefresh: boolean) =>
  strategyPrompt({
    plan: { raceProject: '全程马拉松', raceDate: '2026-03-21' } as never,
    weeks: [],
    aim: { time: 11_100, pace: 263 } as never,
    phase: '基础期',
    done: { runs: 12, km: 140 },
    today: '2026-01-10',
    isRefresh,
  })

const SURFACES: Surface[] = ['home', 'training', 'calendar', 'plan', 'groups', 'activity']
const suggested = SURFACES.flatMap((surface) =>
  [...askSuggestionsFor(surface, 'personal'), ...askSuggestionsFor(surface, 'knowledge')].map(
    ({ prompt }) => prompt,
  ),
)
const latest = { date: '2026-12-23', name: '江湾公园晨跑' }
const starters = [CHECKIN_TASK, ...NEWCOMER_TASKS, ...tasksFor({ today: '2026-12-24', week, latest })]
const pictureFor = (typed: string) => visualIntentPrompt(visualIntentOf(typed)!)
const laneOf = (lane: string) => laneQuestion({ vdot: 52.3 } as never, '12 月 13 日 5 公里 19:27', lane)

/** Of the buttons that say one thing each, the script that answers it */
const BUTTONS: Record<string, string> = {
  ...Object.fromEntries(library.flatMap(({ questions }) => questions.map(({ id, prompt }) => [prompt, id]))),
  ...Object.fromEntries(library.flatMap(({ questions }) => questions.map(({ id, title }) => [title, id]))),

  // Pictures
  ...Object.fromEntries(
    waysAhead(true).flatMap(({ coachPrompt, secondaryPrompt }) => [
      [coachPrompt, 'taper-days'],
      [secondaryPrompt, 'last-hard'],
    ]),
  ),
  [ease!.coachPrompt]: 'recovery-week',
  [ease!.secondaryPrompt]: 'wake-up',
  [waysAhead(false, true)[2]!.coachPrompt]: 'recovery-week',
  [keep!.coachPrompt]: 'two-weeks',
  [keep!.secondaryPrompt]: 'room-for-more',
  [build!.coachPrompt]: 'more-load',
  [build!.secondaryPrompt]: 'where-to-add',
  [injuryRecoveryMode({ active: true, site: '右膝', statusLabel: '减量练' }).coachPrompt]: 'trial-runs',
  [kind([1, 0])]: 'fill-gap',
  [kind([0, 1])]: 'kind-share',
  [goalRequest(half, goal(''))]: 'goal',
  [simulationRequest(goal('请评估差距并给出下周期重点课表。'))]: 'what-if-goal',
  [simulationRequest(goal('请拆分段策略并排下周期速度耐受与 VO2max 课。'))]: 'short-race-goal',
  [simulationRequest(goal('请按我当前 200m/400m 速度储备排起跑节奏与 300m 耐受重点。'))]: 'sprint-goal',
  [raceRequest(race(false), split, 0).question]: 'race-part',
  [raceRequest(race(true), split, 0).question]: 'race-part',
  [raceRequest(race(false), undefined, 5).question]: 'slower-start',
  [raceRequest(race(true), undefined, 5).question]: 'slower-start',
  [raceRequest(race(false), undefined, 0).question]: 'race-pacing',
  [pictureFor('比赛复盘')]: 'last-race',
  [pictureFor('和队友比')]: 'team-session',
  [pictureFor('今年跑了多少')]: 'year',
  [pictureFor('和上次比快了吗')]: 'compare',
  [pictureFor('今天状态怎么样')]: 'readiness',
  [pictureFor('是不是练多了')]: 'taper',
  [pictureFor('这节课')]: 'reps',
  [pictureFor('上坡')]: 'hills',
  [pictureFor('有氧进步')]: 'progress',
  [pictureFor('能跑多快')]: 'now-able',
  [pictureFor('缺什么课')]: 'what-missing',

  // Home
  [weeklyPlanPrompt(week)]: 'make-plan',
  [restartPlanPrompt('2026-10-28', '2026-12-25')]: 'make-plan',
  [firstWeekQuestion({ name: '半马', isRace: true, weeks: 12 }, 45, true)]: 'make-plan',
  [firstWeekQuestion({ name: '提升体能', isRace: false, weeks: null }, undefined, false)]: 'make-plan',
  [activityAnalysisPrompt(run)]: 'last-run',
  [activityAnalysisPrompt({ ...run, summary: { completePercentage: 92 } })]: 'last-run',
  [todayAskPrompt(null)]: 'today',
  [todayAskPrompt({ name: '间歇', target: '6 × 800 米', isRun: true } as never)]: 'today',
  [todayAskPrompt({ name: '力量', target: '', isRun: false } as never)]: 'today',
  [todayAskPrompt(null, { name: '有氧跑', km: 8 } as never)]: 'next-session',
  [stoppedAskPrompt({ bodySite: '右膝', days: 6 } as never)]: 'while-hurt',
  [laneOf('轻松跑')]: 'lane-easy',
  [laneOf('马拉松配速')]: 'lane-marathon',
  [laneOf('乳酸阈')]: 'lane-threshold',
  [laneOf('间歇')]: 'lane-interval',
  [laneOf('重复跑')]: 'lane-repetition',

  // Plans
  [sessionQuestion(planned, '2026-12-27', '长距离', true)]: 'session-ahead',
  [sessionQuestion(lift, '2026-12-27', '力量')]: 'session-ahead',
  [sessionInPlanQuestion(planned, '2026-12-27', '长距离')]: 'session-ahead',
  [tweakQuestion(3, WISHES[0]!)]: 'lighten-week',
  [tweakQuestion(null, WISHES[1]!)]: 'lighten-week',
  [tweakQuestion(3, WISHES[2]!)]: 'move-session',
  [tweakQuestion(3, WISHES[3]!)]: 'lighten-week',
  [tweakQuestion(3, '周三没空')]: 'move-session',
  [tweakQuestion(3, '多一点变化')]: 'ask-change',
  [strategy(false)]: 'race-day',
  [strategy(true)]: 'race-day',
  [transcribed('')]: 'record-plan',
  [transcribed('江湾跑团')]: 'record-team-plan',

  // Records
  [buildActivityAnalysisPrompt({ title: '晨跑', trainingCompletion: null } as never, false)]: 'last-run',
  [buildActivityAnalysisPrompt({ title: '力量', trainingCompletion: null } as never, true)]: 'last-run',
  [comparisonQuestion({
    track: true,
    repDistanceMeters: 1000,
    previousDate: '2026-11-25',
    pairs: [],
  } as never)]: 'reps-compared',
  [weekQuestion('2026-12-21')]: 'week-analysis',
  [spanQuestion('2026-12-10', '2026-12-24')]: 'last-weeks',
  [strengthWeekQuestion(week)]: 'check-week',
  [ratioQuestion({ ratio: 1.1, acute: 60, baseline: 55 } as never, weeksBehind)]: 'load',
  [weeksQuestion(weeksBehind, 'km')]: 'last-weeks',
  [weeksQuestion(weeksBehind, 'minutes')]: 'last-weeks',
  [daysQuestion([], weeksBehind, '2026-12-25')]: 'last-weeks',
  [ringQuestion([], { innerLabel: '9月', outerLabel: '12月', trainedDays: 50 } as never, ring)]: 'last-weeks',

  // Segments
  [progressQuestion('滨江步道', '1.2 公里', [])]: 'segment-progress',
  [fitnessQuestion([{ segmentName: '滨江步道', enough: false, passes: 1 }] as never)]: 'routes-fitness',
  [placesQuestion([{ day: '周三', name: '间歇', location: '体育场' }])]: 'week-places',
  [reportQuestion([{ notice: { segmentName: '滨江步道' }, title: '被超了', detail: '5:00' }])]: 'segments',

  // Books
  [CHAPTER_STARTERS[0]!.prompt]: 'chapter-fits',
  [CHAPTER_STARTERS[1]!.prompt]: 'chapter-compared',
  [CHAPTER_STARTERS[2]!.prompt]: 'chapter-next-week',
  [wordsQuestion('《先跑慢》能说话的速度', '跑着胸口疼，就停下来')]: 'words-of-book',
}

/** Of lists that are shown together, in their order */
const LISTS: [questions: readonly string[], ids: string][] = [
  [
    starters.map(({ send }) => send),
    'readiness beginner make-plan make-race-plan last-run this-week last-weeks readiness next-session',
  ],
  [
    suggested,
    `today load easy-pace threshold last-weeks spacing interval-pace interval-pace this-week next-session spacing
    after-long-run plan-length plan-needs plan-length plan-length team-session team-session lead-levels easy-pace
    last-run next-session interval-pace rest-between`,
  ],
  [
    skills.map(({ label }) => label),
    'today last-run make-plan ask-change pace-for-race readiness draw team-session books',
  ],
  [DESK_QUICK_ACTIONS.map(({ prompt }) => prompt), 'book-chapter book-chapter book-chapter save-note'],
  [asked({ kind: 'ACTIVITY' }, { trainResult: { activityType: 'RUN' } }), 'last-run last-run vs-plan'],
  [asked({ kind: 'ACTIVITY', teamId: 1 }), 'last-run last-run compare'],
  [asked({ kind: 'PLAN_SESSION' }), 'session-why session-pace ask-change'],
  [asked({ kind: 'TEAM_PLAN' }), 'team-session team-session'],
  [asked({ kind: 'TEAM_MEMBER' }), 'last-weeks this-week'],
  [asked({ kind: 'TEAM_MEMBER', self: true }), 'last-weeks this-week'],
]

const sent: [question: string, id: string][] = [
  ...Object.entries(BUTTONS),
  ...LISTS.flatMap(([questions, ids]) => {
    const inOrder = ids.split(/\s+/)
    return questions.map((question, place): [string, string] => [question, inOrder[place]!])
  }),
]

test('each question that the app sends by itself finds the script that answers it, and is no danger', () => {
  expect(sent.map(([question]) => [question, knownByHeart(question)?.id])).toEqual(sent)
  expect(sent.filter(([question]) => dangerIn(question))).toEqual([])
})

test('what he offers to be asked next, and what he tells somebody to say, he knows by heart', () => {
  const said = JSON.stringify([scripts, questionForms])
  const advised = [...said.matchAll(/(?:说一句|或者)「([^」{]+)」/g)].map(([, text]) => text!)
  const offered = scripts.flatMap(({ next = [] }) => next)
  expect([...new Set([...offered, ...advised])].filter((text) => !knownByHeart(text))).toEqual([])
})
