/*
 * Asks the coach the very questions that the app's buttons and links send, and looks for a telling
 * fragment in each reply. The questions come from the app's own builders, so a change of wording
 * there that the coach no longer understands fails here. BUTTONS and LISTS are merged into `sent`,
 * and FIRST holds the questions for newcomers. The fixtures are built when the module loads,
 * before beforeEach sets the clock, so builders that take today's date get it as an argument. The
 * expected fragments depend on that clock and on the sample people in the world.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { buildActivityAnalysisPrompt } from '../../../src/activity/analysis-question.ts'
import { comparisonQuestion } from '../../../src/activity/overview/rep-compare.ts'
import { analysisQuestion } from '../../../src/calendar/analysis/question.ts'
import { askSuggestionsFor } from '../../../src/coach/beside/suggestions.ts'
import type { Surface } from '../../../src/coach/beside/surface.ts'
import { visualIntentOf, visualIntentPrompt } from '../../../src/coach/messages/visual-intents.ts'
import { CHAPTER_STARTERS } from '../../../src/coach/reading-desk/chapter-starters.ts'
import { DESK_QUICK_ACTIONS } from '../../../src/coach/reading-desk/sources.ts'
import { adaptPlanQuestion } from '../../../src/coach/reply/citations/adapt-question.ts'
import { CHECKIN_TASK, NEWCOMER_TASKS, tasksFor } from '../../../src/coach/starters/starter-tasks.ts'
import library from '../../../src/coach/starters/training-questions.json'
import { subjectKind } from '../../../src/coach/subjects/kinds.ts'
import { transcribePlan } from '../../../src/editing/open.ts'
import { trainingZoneQuestion } from '../../../src/home/bests/race-times.ts'
import {
  activityAnalysisPrompt,
  injuryAskPrompt,
  todayAskPrompt,
  weeklyPlanPrompt,
} from '../../../src/home/today/questions.ts'
import type { CoachContextRef } from '../../../src/lib/api/coach.ts'
import { requestedView } from '../../../src/lib/navigation.ts'
import { quoteQuestion, relevanceQuestion } from '../../../src/library/reading/ask-coach.ts'
import { liveSessionQuestion } from '../../../src/plans/making/live-question.ts'
import { strategyPrompt } from '../../../src/plans/race/strategy-prompt.ts'
import { TWEAK_SUGGESTIONS, tweakQuestion } from '../../../src/plans/session/tweak.ts'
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
import { goalQuestion, simulationQuestion } from '../../../src/visuals/capability-curve/readout.ts'
import { planTaper } from '../../../src/visuals/form-forecast/taper.ts'
import { raceQuestion, type Race } from '../../../src/visuals/race-debrief/race.ts'
import {
  sessionKindQuestion,
  type Portrait,
  type SessionKind,
} from '../../../src/visuals/training-portrait/portrait.ts'
import { startConversation } from '../../../tests/support/coach.ts'
import { createInjury, injuriesOf } from '../../body/injuries.ts'
import { saveCheckin } from '../../body/status.ts'
import { sampleId, type SampleName } from '../../people.ts'
import { isRun } from '../../runs/activity.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { teamsOf } from '../../teams/teams.ts'
import { diaryOf } from '../../training/diary.ts'
import { createWorld } from '../../world.ts'
import { skills } from '../talk/skills.json'
import { questionForms, scriptForExactText, scripts, scriptWithId } from './scripts.ts'

// The questions behind the app's buttons and links, and what each answer must contain

const week = { dateFrom: '2026-12-21', dateTo: '2026-12-27' }
/**
 * This run is dated a day after the clock of the tests, yet the reply expected for it is about
 * yesterday's 4 × 2500 米. The fixture shapes the wording of the question, not the run that is
 * discussed.
 */
const run = { trainResult: { id: 7, userId: 1, date: '2026-12-25T18:45:04+08:00', name: '晨跑' } }
const planned = { purpose: 'easy', activityType: 'RUN' }
/**
 * The spread comes first so that STRENGTH replaces RUN. The type alone changes the expected
 * advice, from 先走几步 to 疼过 3 分的动作跳过.
 */
const lift = { ...planned, activityType: 'STRENGTH' }
/**
 * `as const` keeps the literal types 'quarter' and 0, which would otherwise widen to string and
 * number.
 */
const ring = { today: '2026-12-25', period: 'quarter', offset: 0 } as const
const transcribed = (...team: Parameters<typeof transcribePlan>) => {
  // The draft isn't returned but left in `requestedView`, so it has to be read before another call
  // asks for a different view. Without arguments the plan is the runner's own; with a team, the
  // expected reply says who may enter team plans.
  transcribePlan(...team)
  const { draft } = requestedView.value!.request as { draft: string }
  // The draft is only the beginning of a message. The session added here stands for what a runner
  // would type after it, and gives the coach something to enter.
  return `${draft}周六 慢跑 8 公里`
}
/** The plans for the coming days that the form forecast offers */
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
/**
 * The names rely on the order in which planTaper returns its options. The third option is also
 * used from a call with an active injury: there its question should lead to changeMyPlan, while
 * the same option without an injury is put off with WAITS.
 */
const [ease, keep, build] = waysAhead(false)

/**
 * `as never` fits any parameter type, so the fixture can leave out fields. In return, the compiler
 * won't point here when a builder starts to need another one. Both km and minutes are set because
 * weeksQuestion is tested with each.
 */
const weeksBehind = [
  { start: '2026-12-21', km: 42, minutes: 250, daysTrained: 4, ratio: 1.1, kmBy: {}, minBy: {} },
] as never
const hills = { id: 1, name: '上坡跑', count: 12, typical: '11 公里', last: '2026-02-01', weekly: [1, 0] }
const portrait = { weeks: 16, gapWeeks: 1 } as Portrait
/**
 * Only `weekly` varies: [1, 0] and [0, 1] put the single session into different weeks. Both
 * questions lead to hard running, so both have to wait for the knee.
 */
const kind = (weekly: number[]) =>
  sessionKindQuestion({ ...hills, weekly } as unknown as SessionKind, portrait).question
/**
 * The figures agree with each other: 1 km in 260 seconds is a pace of 260 seconds per kilometre,
 * or 4:20.
 */
const split = { index: 17, pace: 260, km: 1, seconds: 260, heartRate: 171, name: '第 17 公里' }
/**
 * Laps and kilometre splits are worded separately, but the expected answer is the same. Given a
 * split, the question is about that stretch; with undefined instead, it is about the race as a
 * whole.
 */
const race = (inLaps: boolean) =>
  ({ inLaps, early: 5, splits: [split], averageKm: 1, reference: 250, totalSeconds: 5290 }) as unknown as Race
const half = { label: '半马', meters: 21_097 } as never
/**
 * `what` completes the prompt and decides the answer: asking for an assessment gets 目标我没动, while
 * asking for speed work gets WAITS. The numbers belong together: 1:22:00 is 4920 seconds, which
 * over 21.1 km makes about 233 seconds per kilometre, or 3:53.
 */
const goal = (what: string) =>
  ({
    displayTime: '1:22:00',
    targetPace: 233,
    name: '进取',
    zone: { label: '乳酸阈' },
    coachPrompt: `半马目标定 1:22:00（均速 3:53/公里，乳酸阈），${what}`,
  }) as never
/**
 * The numbers fit a marathon: 11,100 seconds is 3:05:00, and divided by 42.195 km that gives 263
 * seconds per kilometre. From 10 January to race day are 70 days, exactly ten weeks. A first
 * strategy and a refreshed one must both lead to the same kind of table.
 */
const strategy = (isRefresh: boolean) =>
  strategyPrompt({
    plan: { raceProject: '全程马拉松', raceDate: '2026-03-21' } as never,
    weeks: [{ week: 1, targetKm: 37.9, days: [] }] as never,
    aim: { time: 11_100, pace: 263 } as never,
    phase: '基础期',
    done: { runs: 12, km: 140 },
    today: '2026-01-10',
    isRefresh,
  })

/**
 * The typed words pass through the app's own recognition before the prompt is built, so each entry
 * checks both steps. If 上坡 were taken for another wish, the coach would answer with another
 * picture.
 */
const pictureFor = (typed: string) => visualIntentPrompt(visualIntentOf(typed)!)
/**
 * The fitness and the race behind it stay the same, so only the lane decides. For a runner with a
 * sore knee, 轻松跑 gets a pace and the four faster lanes are put off.
 */
const laneOf = (lane: string) =>
  trainingZoneQuestion({ vdot: 52.3 } as never, '12 月 13 日 5 公里 19:27', lane)

/** How the coach puts off what would be too much for the runner's sore knee */
const WAITS = '这个先放着，右膝还没好'

/** What the answers to the question library contain, by question id */
const LIBRARY: Record<string, string> = {
  'marathon-specific-endurance': '三十公里以后它先喊停',
  'marathon-pace-validity': '| 保守 |',
  'marathon-long-run-mix': '马配',
  'marathon-week-structure': '| 周日 |',
  'marathon-taper': '| 1 周 |',
  'marathon-fueling-rehearsal': '半小时一支胶',
  'middle-distance-limiter': '速度和耐力都先不测',
  'middle-distance-interval-pace': 'session_anatomy',
  'middle-distance-race-conversion': '| 800 米 |',
  'middle-distance-sprint-activation': WAITS,
  'middle-distance-recovery-quality': '宁可多歇一分钟',
  'middle-distance-competition-phase': '| 赛前 1 天 |',
  'load-recovery-risk': 'load_safety',
  'load-key-session-spacing': '挨得最近的是',
  'load-fatigue-signal': '连着三天高 5 次',
  'load-plateau': 'training_portrait',
  'load-return-to-training': '跑 1 分钟走 1 分钟',
  'load-ability-evidence': '同样的心率',
}

/** What the answer for a runner with a sore knee contains: a text, the tool that drafts a card, or a picture's name */
const BUTTONS: Record<string, string> = {
  ...Object.fromEntries(
    library.flatMap(({ questions }) =>
      questions.flatMap(({ id, title, prompt }) => [
        [title, LIBRARY[id]!],
        [prompt, LIBRARY[id]!],
      ]),
    ),
  ),

  // Pictures
  ...Object.fromEntries(
    waysAhead(true).flatMap(({ coachPrompt, secondaryPrompt }) => [
      [coachPrompt, '| 保留 |'],
      [secondaryPrompt, WAITS],
    ]),
  ),
  [ease!.coachPrompt]: 'changeMyPlan',
  [ease!.secondaryPrompt]: WAITS,
  [waysAhead(false, true)[2]!.coachPrompt]: 'changeMyPlan',
  [keep!.coachPrompt]: '未来两周不上强度',
  [keep!.secondaryPrompt]: WAITS,
  [build!.coachPrompt]: WAITS,
  [build!.secondaryPrompt]: WAITS,
  [injuryRecoveryMode({ active: true, site: '右膝', statusLabel: '减量练' }).coachPrompt]: '跑走比',
  [kind([1, 0])]: WAITS,
  [kind([0, 1])]: WAITS,
  [goalQuestion(half, goal(''))]: '1:22:00 还差一个日期',
  [simulationQuestion(goal('请评估差距并给出下周期重点课表。'))]: '目标我没动',
  [simulationQuestion(goal('请拆分段策略并排下周期速度耐受与 VO2max 课。'))]: WAITS,
  [simulationQuestion(goal('请按我当前 200m/400m 速度储备排起跑节奏与 300m 耐受重点。'))]: WAITS,
  [raceQuestion(race(false), split, 0).question]: '这一段吃力',
  [raceQuestion(race(true), split, 0).question]: '这一段吃力',
  [raceQuestion(race(false), undefined, 5).question]: '前半程 4:09/公里',
  [raceQuestion(race(true), undefined, 5).question]: '前半程 4:09/公里',
  [raceQuestion(race(false), undefined, 0).question]: '前半程 4:09/公里',
  [pictureFor('比赛复盘')]: 'race_debrief',
  [pictureFor('和队友比')]: 'team_session',
  [pictureFor('今年跑了多少')]: 'year_review',
  [pictureFor('和上次比快了吗')]: 'ghost_race',
  [pictureFor('今天状态怎么样')]: 'readiness',
  [pictureFor('是不是练多了')]: 'form_forecast',
  [pictureFor('这节课')]: 'session_anatomy',
  [pictureFor('上坡')]: 'climbing',
  [pictureFor('有氧进步')]: 'aerobic_decoupling',
  [pictureFor('能跑多快')]: 'capability_curve',
  [pictureFor('缺什么课')]: 'training_portrait',

  // Home
  [weeklyPlanPrompt(week)]: 'askAthlete',
  [restartPlanPrompt('2026-10-28', '2026-12-25')]: 'askAthlete',
  [activityAnalysisPrompt(run)]: '昨天那堂 4 × 2500 米',
  [activityAnalysisPrompt({ ...run, summary: { completePercentage: 92 } })]: '昨天那堂 4 × 2500 米',
  [todayAskPrompt(null)]: '今天练恢复跑 6.5 公里，先看右膝',
  [todayAskPrompt({ name: '恢复跑', target: '6.5 公里', isRun: true } as never)]: '先看右膝',
  [todayAskPrompt(null, { name: '有氧跑', km: 8 } as never)]: '恢复跑 6.5 公里',
  [injuryAskPrompt({ bodySite: '右膝', days: 6 } as never)]: '骑车或游泳',
  [laneOf('轻松跑')]: '4:47–5:18/公里',
  [laneOf('马拉松配速')]: WAITS,
  [laneOf('乳酸阈')]: WAITS,
  [laneOf('间歇')]: WAITS,
  [laneOf('重复跑')]: WAITS,

  // Plans
  [sessionQuestion(planned, '2026-12-27', '长距离', true)]: '先走几步',
  [sessionQuestion(lift, '2026-12-28', '力量')]: '疼过 3 分的动作跳过',
  [sessionInPlanQuestion(planned, '2026-12-27', '长距离')]: '先走几步',
  [tweakQuestion(3, TWEAK_SUGGESTIONS[0]!)]: '44.4 公里变成 40.4 公里',
  [tweakQuestion(null, TWEAK_SUGGESTIONS[1]!)]: '没有可放慢的',
  [tweakQuestion(3, TWEAK_SUGGESTIONS[2]!)]: 'changeMyPlan',
  [tweakQuestion(3, TWEAK_SUGGESTIONS[3]!)]: '强度课换成轻松跑',
  [tweakQuestion(3, '周三没空')]: '跟周三的 4 × 2500 米对调',
  [tweakQuestion(3, '多一点变化')]: '想改哪一样',
  [liveSessionQuestion(1, '2026-12-30', '间歇')]: '还在排的课',
  [strategy(false)]: '| 起跑收住',
  [strategy(true)]: '| 起跑收住',
  [transcribed()]: 'draftPlanFromProvidedSessions',
  [transcribed(501, '江湾跑团')]: '团队课表由群主和管理员来录',

  // Records
  [buildActivityAnalysisPrompt({ title: '晨跑', trainingCompletion: null } as never, false)]:
    'session_anatomy',
  [comparisonQuestion({
    track: true,
    repDistanceMeters: 1000,
    previousDate: '2026-11-25',
    pairs: [],
  } as never)]: '先看最后两组',
  [weekQuestion('2026-12-21')]: '| 12 月 27 日 周日 | 有氧跑 17 公里 |',
  [analysisQuestion('2026-12-10', '2026-12-24')]: 'training_portrait',
  [strengthWeekQuestion(week)]: '课表我没动',
  [ratioQuestion({ ratio: 1.1, acute: 60, baseline: 55 } as never, weeksBehind)]: 'load_safety',
  [weeksQuestion(weeksBehind, 'km')]: '最近四周一周',
  [weeksQuestion(weeksBehind, 'minutes')]: '最近四周一周',
  [daysQuestion([], weeksBehind, '2026-12-25')]: '最近四周一周',
  [ringQuestion([], { innerLabel: '9月28日 那周', outerLabel: '本周', trainedDays: 50 } as never, ring)]:
    '最近四周一周',

  // Segments
  [progressQuestion('滨江步道', '1.2 公里', [])]: '只比同一类的课',
  [fitnessQuestion([{ segmentName: '滨江步道', enough: false, passes: 1 }] as never)]: '几条路一起慢',
  [placesQuestion([{ day: '周三', name: '间歇', location: '体育场' }])]: '强度课还去这周去过的那个地方',
  [reportQuestion([{ notice: { segmentName: '滨江步道' }, title: '被超了', detail: '5:00' }])]: WAITS,

  // Books, while the desk is empty
  [CHAPTER_STARTERS[0]!.prompt]: WAITS,
  [CHAPTER_STARTERS[1]!.prompt]: WAITS,
  [CHAPTER_STARTERS[2]!.prompt]: WAITS,
  [relevanceQuestion('先跑慢')]: WAITS,
  [quoteQuestion('《先跑慢》能说话的速度', '跑着胸口疼，就停下来')]: '这段话先记着',
  [adaptPlanQuestion({ title: '《组与组之间》', locator: '第 2 章 最后一组定成败' })]: 'draftSingleSession',
}

/**
 * The order matters: LISTS pairs questions and answers by position, so moving a surface means
 * moving its answers, too.
 */
const SURFACES: Surface[] = ['home', 'training', 'calendar', 'plan', 'groups', 'activity']
/**
 * Within a surface, the personal suggestions come before those about knowledge. A suggestion added
 * in the app shifts all later pairs, so its answer has to be inserted at the same place in LISTS.
 */
const suggested = SURFACES.flatMap((surface) =>
  [...askSuggestionsFor(surface, 'personal'), ...askSuggestionsFor(surface, 'knowledge')].map(
    ({ prompt }) => prompt,
  ),
)
/**
 * The day before the date that tasksFor is given as today.
 */
const latest = { date: '2026-12-23', name: '江湾公园晨跑' }

/** Questions that are shown together, with what their answers contain, in the same order */
const LISTS: [questions: readonly string[], answers: string[]][] = [
  [
    [CHECKIN_TASK, ...tasksFor({ today: '2026-12-24', week, latest })].map(({ send }) => send),
    ['readiness', 'session_anatomy', '这周到现在 3 次', 'training_portrait', 'readiness', '恢复跑 6.5 公里'],
  ],
  [
    suggested,
    [
      '今天练恢复跑',
      'load_safety',
      'intensity_zones',
      'lactate_curve',
      'training_portrait',
      '挨得最近的是',
      '1000 米该跑 3:48/公里',
      '1000 米该跑 3:48/公里',
      '这周到现在 3 次',
      '先看右膝答不答应',
      '48 小时',
      '占了一样，就还不能上强度',
      '全马 16 周',
      '右膝今天疼几分',
      '全马 16 周',
      '全马 16 周',
      'team_session',
      'team_session',
      '按时间练',
      'intensity_zones',
      'session_anatomy',
      '先看右膝答不答应',
      '1000 米该跑 3:48/公里',
      '慢跑两三分钟',
    ],
  ],
  [
    skills.map(({ label }) => label),
    [
      '今天练恢复跑',
      'session_anatomy',
      'askAthlete',
      '想改哪一样',
      'race_equivalents',
      'readiness',
      'training_portrait',
      'team_session',
      '想查什么',
    ],
  ],
  [DESK_QUICK_ACTIONS.map(({ prompt }) => prompt), [WAITS, WAITS, WAITS, '刚才没聊到值得记下来的']],
]

/** Questions that newcomers are offered, with what the answers contain */
const FIRST: Record<string, string> = {
  ...Object.fromEntries(
    NEWCOMER_TASKS.map(({ send }, place) => [
      send,
      ['跑一会儿走一会儿', 'askAthlete', '跑什么、哪天跑'][place]!,
    ]),
  ),
  [firstWeekQuestion({ name: '半马', isRace: true, weeks: 12 }, 45, true)]: 'askAthlete',
  [firstWeekQuestion({ name: '提升体能', isRace: false, weeks: null }, undefined, false)]: 'askAthlete',
}

/**
 * Pairs instead of an object, because the same question may be shown in several places and each
 * expectation should be kept. If a list has more questions than answers, the answer is undefined
 * at run time, despite the `!`, and the question turns up among the failures.
 */
const sent = [
  ...Object.entries(BUTTONS),
  ...LISTS.flatMap(([questions, answers]) =>
    questions.map((question, place) => [question, answers[place]!] as const),
  ),
]

// Hundreds of answers take long on a busy machine.
vi.setConfig({ testTimeout: 120_000 })

/** A Thursday: repetitions were run yesterday, and an easy run is planned for today. */
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00:00+08:00'))
// No fake timers are switched on: setSystemTime without them replaces the date alone, and
// useRealTimers brings the real one back. `void` keeps the hooks from returning anything to
// vitest.
afterEach(() => void vi.useRealTimers())

// The fragments fit these two people only: the runner has a sore right knee, and the newcomer is
// offered questions of their own.
test.each([
  ['runner', sent],
  ['newcomer', Object.entries(FIRST)],
] as const)(
  '%s gets the expected answers to the questions behind the app’s buttons and links',
  (name, asked) => {
    const world = createWorld()
    // Every question opens a conversation of its own, so no reply can be a follow-up to the one
    // before. The world is shared by all of them.
    const beside = asked.flatMap(([question, answer]) => {
      const said = startConversation(world, name)(question)
      // Mismatches are collected with the actual reply instead of stopping at the first, so one
      // run shows everything that a change has affected.
      return said.includes(answer) ? [] : [{ question, answer, said }]
    })
    expect(beside).toEqual([])
  },
)

// The expected fragments wouldn't fit all four people, so this test looks at the form of a reply,
// not at what it says.
test.each<SampleName>(['runner', 'veteran', 'newcomer', 'member'])(
  '%s gets a complete answer to every question that the app sends or the coach suggests',
  (name) => {
    const world = createWorld()
    // The opening of the reply with which the coach passes on a question. It is read from the
    // script, so rewording it needs no change here, and scriptWithId throws if the id is renamed.
    const cannot = scriptWithId('cannot-here').answers[0]!.say[0]!
    const offered = scripts.flatMap(({ next = [] }) => next)
    // Many questions occur in several places. The set asks each of them once per person.
    const questions = new Set([...sent.map(([question]) => question), ...Object.keys(FIRST), ...offered])
    const bad = [...questions].flatMap((question) => {
      const said = startConversation(world, name)(question)
      // Finds the traces of a figure that couldn't be filled in: a brace left over from {…}, a
      // printed undefined or NaN, or punctuation without words. If the figure in “跑了，{km}。” came
      // out empty, “，。” would remain and match.
      const isWhole = !/[{}]|undefined|null|NaN|Infinity|[，。：]{2}|(^|\n)[，。：]/.test(said)
      // An empty reply has none of these traces, so it needs a check of its own.
      return isWhole && said && !said.startsWith(cannot) ? [] : [{ question, said }]
    })
    expect(bad).toEqual([])
  },
)

test('a check-in that only says 有伤在身 changes the same answers as a recorded injury', () => {
  const [written, said] = [createWorld(), createWorld()]
  // The member's injury serves as a template, so only its site has to be changed to 左膝 for the
  // veteran. The other world gets a check-in with HURT and no injury at all.
  const [pattern] = injuriesOf(written, sampleId.member)
  createInjury(written, sampleId.veteran, { ...pattern!, bodySite: '左膝' })
  saveCheckin(said, sampleId.veteran, { overall: 'HURT', note: null, injuries: [] })
  const questions = library.flatMap((group) => group.questions.map(({ title }) => title))
  // The questions aren't listed by hand: those whose answer names 左膝 are the ones in which the
  // injury plays a part.
  const heeded = questions.filter((question) =>
    startConversation(written, 'veteran')(question).includes('左膝'),
  )
  // If no answer named the knee, the loop below would have nothing to check and the test would
  // pass.
  expect(heeded.length).toBeGreaterThan(10)
  for (const question of heeded)
    expect(startConversation(said, 'veteran')(question)).toMatch(/身上的伤|「有伤在身」/)
})

test('on Monday morning, the answer about the week shows what is planned, even for somebody who only started running last week', () => {
  // Replaces the Thursday set by beforeEach. At seven on Monday the week has hardly begun, so the
  // answer has to rest on the plan: the row looked for is that of the coming Wednesday.
  vi.setSystemTime('2026-12-21T07:00:00+08:00')
  const names: SampleName[] = ['runner', 'captain', 'rentian']
  const told = names.map((name) => startConversation(createWorld(), name)(weekQuestion('2026-12-21')))
  expect(told).toEqual(names.map(() => expect.stringContaining('| 12 月 23 日 周三 |')))
})

test('in a conversation about an activity, a session or a teammate, the answers to the suggested questions are about exactly that', () => {
  const world = createWorld()
  // at(-1) takes the end of the diary, which is the latest run: the replies below speak of 昨天.
  const runOf = (name: SampleName) => diaryOf(world, sampleId[name]).activities.filter(isRun).at(-1)!.item
  const lift = diaryOf(world, sampleId.runner)
    .activities.map(({ item }) => item)
    .filter(({ trainResult }) => trainResult.name === '下肢力量')
    .at(-1)!
  const [own, mates] = [runOf('runner'), runOf('captain')]
  const [team] = teamsOf(world, sampleId.runner)
  const teamId = team!.id
  // The range ends on the day before the tests' today, so the question whether anybody trained has
  // an answer.
  const [session] = sessionsOfTeam(world, team!, '2026-12-18', '2026-12-23')
  // The activity is handed to the function that words the questions, and is undefined for subjects
  // that aren't activities. The answers are in the order of those questions. The runner appears as
  // a team member, too: with `self`, the replies are about their own training.
  const cases: [about: CoachContextRef, activity: object | undefined, answers: string[]][] = [
    [{ kind: 'ACTIVITY', trainResultId: own.trainResult.id }, own, ['4 × 2500 米', '平均 4:13', '计划是']],
    [{ kind: 'ACTIVITY', trainResultId: lift.trainResult.id }, lift, ['「下肢力量」', '40 分钟', '下次每组']],
    [
      { kind: 'ACTIVITY', trainResultId: mates.trainResult.id, teamId },
      mates,
      ['周遥昨天跑了 12.2 公里', '比全程平均快', '你最近差不多长的一次'],
    ],
    [
      { kind: 'PLAN_SESSION', planDate: '2026-12-25' },
      undefined,
      ['有氧跑 7 公里', '先不管配速', '想改哪一样'],
    ],
    [{ kind: 'TEAM_PLAN', teamId, teamTrainSetId: session!.id }, undefined, ['个练了', '沿江长距离']],
    [{ kind: 'TEAM_MEMBER', teamId, userId: sampleId.captain }, undefined, ['周遥这周跑了', '周遥这周跑了']],
    [
      { kind: 'TEAM_MEMBER', teamId, userId: sampleId.runner, self: true },
      undefined,
      ['最近四周一周', '这周到现在 3 次'],
    ],
  ]
  for (const [contextRef, activity, answers] of cases) {
    const questions = subjectKind(contextRef).questions!(activity as never)
    // Each question gets a new conversation, so nothing but the context can tell the coach which
    // run, session or person is meant.
    const said = questions.map((question) => startConversation(world, 'runner', { contextRef })(question))
    // Arrays of different length aren't equal, so a suggested question without an expected answer
    // fails as well.
    expect(said).toEqual(answers.map((answer) => expect.stringContaining(answer)))
  }
  // The runner's own chart isn't shown for somebody else's run.
  const about = { contextRef: { kind: 'ACTIVITY', trainResultId: mates.trainResult.id, teamId } } as const
  expect(startConversation(world, 'runner', about)('这次练得怎么样')).not.toContain('session_anatomy')
})

test('in a conversation about today’s session, 下周 still means next week', () => {
  const world = createWorld()
  const contextRef = { kind: 'PLAN_SESSION', planDate: '2026-12-24' } as const
  // undefined stands for a conversation about nothing in particular. Both are asked the same
  // question in the same world, so any difference would come from the session.
  const [about, elsewhere] = [{ contextRef }, undefined].map((context) =>
    startConversation(world, 'runner', context)('下周跑多少'),
  )
  expect(about).toBe(elsewhere)
  // Makes sure that the comparison means something: if the coach took 下周 for 这周 everywhere, the
  // two replies above would be equal, too.
  expect(startConversation(world, 'runner')('这周跑多少')).not.toBe(elsewhere)
})

test('the coach has an answer to every question that he suggests, and to everything that he tells runners to say', () => {
  // As one string, every text can be searched, however deeply it is nested in answers, follow-ups
  // or cards.
  const said = JSON.stringify([scripts, questionForms])
  // Takes 好了 from 说一句「好了」. Quotes that contain { are left out, because their wording isn't known
  // until the figure is filled in.
  const advised = [...said.matchAll(/(?:说一句|或者)「([^」{]+)」/g)].map(([, text]) => text!)
  const offered = scripts.flatMap(({ next = [] }) => next)
  // scriptForExactText ignores punctuation and white space, so advice may be punctuated
  // differently from the script's question. What remains in the list are the texts for which no
  // script is found.
  expect([...new Set([...offered, ...advised])].filter((text) => !scriptForExactText(text))).toEqual([])
})
