/*
 * Runs the coach's tools against sample worlds on a fixed date and checks the card as the client
 * would read it. `glanceOf` turns a typed question into a glance, `shown` drafts with it and
 * passes the result through the client's own parsing, and `draftOf` follows the plan id on the
 * card to the stored draft. Cases that build on each other share one world and make a new glance
 * for each question, so that a later question meets what an earlier draft stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findCard } from '../../../src/coach/messages/cards.ts'
import { readToolResult } from '../../../src/coach/process/tool-result.ts'
import { monthDayLabel, shiftDateKey } from '../../../src/lib/time.ts'
import type { WishAction } from '../../figures/parsed-question.ts'
import { glanceAt, type Glance } from '../../figures/glance.ts'
import { changeInjuryStatus, createInjury, injuriesOf } from '../../body/injuries.ts'
import { jobs } from '../../jobs.ts'
import { sampleId, type SampleName } from '../../people.ts'
import { planDraftOf } from '../../plans/draft.ts'
import { createTeam, dissolveTeam, teamsOf } from '../../teams/teams.ts'
import { diaryOf } from '../../training/diary.ts'
import { createWorld, type World } from '../../world.ts'
import { coachBehaviour } from '../behaviour.ts'
import { readQuestion } from '../parsing/read.ts'
import { knownPeople } from '../parsing/who.ts'
import { wishIn } from '../parsing/wish.ts'
import { draftCard } from './cards.ts'

/** A Monday: `runner` has a run tomorrow, and recent runs with a wrong heart rate and with laps that are too short. */
beforeEach(() => void vi.setSystemTime('2026-12-28T12:00:00+08:00'))
// The mocked date is global, so without this it would stay in force after the test.
afterEach(() => void vi.useRealTimers())

/**
 * The wish comes only from `does`. Without it the wish is null, even if the text asks for
 * something, so a row has to name the action that its tool depends on.
 */
function glanceOf(world: World, name: SampleName, question: string, does?: WishAction): Glance {
  const userId = sampleId[name]
  // This first glance only supplies the date. Days such as 昨天 or 周六 are then read against the same
  // today that the final glance has.
  const { today } = glanceAt(world, userId)
  const asked = readQuestion(question, { today, known: knownPeople(world, userId) })
  const wish = does ? wishIn(asked.text, today, [does]) : null
  return glanceAt(world, userId, { parsed: { ...asked, wish } })
}

/**
 * Taken from the signature of `draftCard`, so a tool is either a plain name or an object that also
 * names a question form or a week.
 */
type Tool = Parameters<typeof draftCard>[0]
type FormAnswers = Parameters<typeof draftCard>[1]['formAnswers']
/** The card as the client reads it, if it can; null if the coach drafts none */
function shown(tool: Tool, glance: Glance, answers: FormAnswers = []): object | null {
  // With no principle given, a coach's note can only come from the question itself.
  const card = draftCard(tool, { glance, formAnswers: answers, principle: null })
  // A tool returns one object or a list of them, and `flat` makes a list of both. Only the first
  // result is looked at. If the tool can't be used, the list is empty and the answer is null.
  const [result] = [card?.draft() ?? []].flat()
  if (!result) return null
  // The result goes through JSON because the client gets it as text. A result that the client
  // can't read comes back as `unread`, not as null, so that it can't pass for a tool that drafted
  // nothing.
  return findCard(readToolResult(JSON.stringify(result)), card!.tool)?.data ?? { unread: result }
}

/**
 * Two sessions on two days. The same text is refused for `member` in the table below and drafted
 * for `runner` in the test after it.
 */
const WRITTEN = '原样录进课表：周六 慢跑 8 公里；周日 长距离 20 公里'

// In each row null means that the tool must refuse. Other cards list only the fields that matter,
// as further fields are ignored in the comparison.
test.each<
  [tool: Tool, name: SampleName, question: string, does: WishAction | undefined, card: object | null]
>([
  [
    'proposeManualActivity',
    'runner',
    '补记：昨天慢跑 8 公里，前天游泳 40 分钟',
    undefined,
    {
      items: [
        { activityType: 'RUN', distanceKm: 8 },
        { activityType: 'SWIM', durationSeconds: 2400 },
      ],
    },
  ],
  ['proposeManualActivity', 'runner', '早上没吃饭能跑30公里吗', undefined, null],
  [
    'proposeStrengthConditioningActivity',
    'runner',
    '昨晚练了力量，深蹲 4 组 8 次 60 公斤，提踵 3 组 15 次，一共 45 分钟',
    undefined,
    { items: [{ durationSeconds: 2700, strength: { exercises: [{ name: '深蹲' }, { name: '提踵' }] } }] },
  ],
  [
    'recordMyInjury',
    'runner',
    '我左脚跟腱早上紧',
    undefined,
    { action: 'CREATE', changes: { bodySite: '左跟腱', status: 'REDUCED' } },
  ],
  // A new injury, though the sore knee is already known
  ['recordMyInjury', 'runner', '脚崴了', undefined, { action: 'CREATE', changes: { bodySite: '脚踝' } }],
  ['recordMyInjury', 'runner', '脚踝疼怎么办', undefined, null],
  ['recordMyInjury', 'veteran', '我妈膝盖疼', undefined, null],
  ['recordMyInjury', 'veteran', '跟朋友跑步膝盖疼', undefined, { changes: { bodySite: '膝盖' } }],
  ['updateMyInjury', 'runner', '我爸右膝疼得走路都疼', undefined, null],
  ['updateMyInjury', 'runner', '右膝疼得走路都疼', undefined, { changes: { status: 'STOPPED' } }],
  ['updateMyInjury', 'runner', '右膝彻底好了', undefined, { changes: { status: 'RECOVERED' } }],
  // One remark doesn't end 停练.
  [
    'updateMyInjury',
    'member',
    '小腿彻底好了',
    undefined,
    { changes: { status: null, text: '小腿彻底好了' } },
  ],
  [
    'recordTeamMemberInjury',
    'captain',
    '替陈一鸣记个伤：左跟腱疼，先停练',
    undefined,
    { member: '陈一鸣', changes: { bodySite: '左跟腱', status: 'STOPPED', note: '左跟腱疼，先停练' } },
  ],
  ['recordTeamMemberInjury', 'runner', '替陈一鸣记个伤：左跟腱疼，先停练', undefined, null],
  ['respondToTeamMemberInjury', 'captain', '回复陈一鸣：收到', undefined, { respond: 'ACK' }],
  [
    'proposeLapCorrection',
    'runner',
    '圈距不对，跑的是第二道，一圈 407 米',
    undefined,
    { plan: '8 × 407 米' },
  ],
  ['proposeHeartRateCorrection', 'runner', '心率不准', undefined, { lapsUpdated: true }],
  ['lookupStrengthMove', 'runner', '臀桥怎么练', undefined, { name: '臀桥' }],
  ['suggestMemory', 'runner', '我不爱在跑步机上跑', undefined, { text: '不爱在跑步机上跑' }],
  ['suggestCoachNote', 'runner', '【存为教练笔记】：慢跑要慢', undefined, { text: '慢跑要慢' }],
  ['proposeCorosWorkout', 'runner', '把明天的课发到手表', undefined, { items: [{}] }],
  [{ tool: 'askAthlete', questions: 'return-week' }, 'runner', '帮我排一周', 'make', { title: '养伤这一周' }],
  ['generateTrainingPlan', 'veteran', '帮我排一周', 'make', { jobId: expect.any(String) }],
  ['generateTeamTrainingPlan', 'captain', '给江湾跑团排这周的课', 'make', { jobId: expect.any(String) }],
  ['generateTeamTrainingPlan', 'veteran', '给江湾跑团排这周的课', 'make', null],
  // A team that isn't the captain's is called 周三夜跑.
  [
    'draftTeamPlanFromProvidedSessions',
    'captain',
    '给队里加一节周三夜跑',
    'add',
    { planId: expect.any(String) },
  ],
  ['changeMyPlan', 'runner', '把下周日的长距离换一天', 'move', { planId: expect.any(String) }],
  // A runner who must not run gets no runs.
  ['generateTrainingPlan', 'member', '帮我排一周', 'make', null],
  ['draftPlanFromProvidedSessions', 'member', WRITTEN, undefined, null],
  ['draftSingleSession', 'member', '明天给我来一节慢跑', 'add', null],
  ['draftSingleSession', 'member', '明天给我来一节骑车', 'add', { planId: expect.any(String) }],
])(
  'the coach’s tool %j drafts the expected card, or none, when %s says “%s”',
  (tool, name, question, does, card) => {
    // The card is wrapped in an object because `toMatchObject` doesn't accept null itself, and
    // many rows expect null. Each row gets a new world, so no row sees what another one drafted.
    expect({ card: shown(tool, glanceOf(createWorld(), name, question, does)) }).toMatchObject({ card })
  },
)

/**
 * Drafts the card and loads the plan behind it. The tool has to be possible for this glance, since
 * taking `planId` from null throws. The card has the id as text, while the drafts are looked up by
 * number.
 */
const draftOf = (glance: Glance, tool: Tool, answers?: FormAnswers) => {
  const { planId } = shown(tool, glance, answers) as { planId: string }
  return planDraftOf(glance.world, glance.userId, Number(planId))!
}

test('sessions that a runner has typed are drafted word for word, each on its own day', () => {
  const glance = glanceOf(createWorld(), 'runner', WRITTEN)
  // `more` catches any session beyond the two that were typed.
  const [first, second, ...more] = draftOf(glance, 'draftPlanFromProvidedSessions').sessions
  expect([first, second].map((one) => one!.details.name)).toEqual(['慢跑 8 公里', '长距离 20 公里'])
  expect(first!.date).not.toBe(second!.date)
  expect(more).toEqual([])
})

// For `member`, jogging is dropped even if it doesn't hurt: bike, jog and walk leave only RIDE and
// WALK, and jog alone leaves nothing to draft. The expected sports are in alphabetical order.
test.each<[name: SampleName, painless: string[], sports: string[] | null]>([
  ['runner', ['bike', 'jog'], ['RIDE', 'RUN']],
  ['runner', ['bike'], ['RIDE']],
  ['runner', [], null],
  // Mustn't run yet
  ['member', ['bike', 'jog', 'walk'], ['RIDE', 'WALK']],
  ['member', ['jog'], null],
])(
  'if an injury of %s only allows %j without pain, the coach drafts a week with %j',
  (name, painless, sports) => {
    // One answer to the question `can`, with the ticked options and the other kinds of reply left
    // null.
    const answers = [{ questionId: 'can', optionIds: painless, other: null, value: null, text: null }]
    const glance = glanceOf(createWorld(), name, '帮我排一周')
    const tool = 'draftPlanFromProvidedSessions'
    // `shown` goes first because `draftOf` would throw where no card is drafted. A null passes
    // through to the comparison; otherwise the week is drafted a second time and read.
    const drafted = shown(tool, glance, answers) && draftOf(glance, tool, answers).sessions
    // Several sessions may share a sport, so duplicates are removed, and sorting makes the result
    // independent of the order of the days.
    expect(drafted && [...new Set(drafted.map(({ details }) => details.activityType))].sort()).toEqual(sports)
  },
)

test('a week drafted right after a long injury begins with easy runs', async () => {
  const world = createWorld()
  coachBehaviour(world).pace = 0
  const userId = sampleId.veteran
  // Borrows an injury of `member` as a pattern, so that only the status has to be set here.
  const [pattern] = injuriesOf(world, sampleId.member)
  const injury = createInjury(world, userId, { ...pattern!, status: 'STOPPED' })
  // The clock moves 13 days, from 28 December to 10 January, before the recovery is recorded. In
  // the other order the injury would end on the day it was entered.
  vi.setSystemTime('2027-01-10T12:00:00+08:00')
  changeInjuryStatus(world, injury, 'RECOVERED', userId)
  // The card only has a job id, so its value isn't used. The plan is there once the job has
  // finished, which is why the status is polled before the result is read.
  shown('generateTrainingPlan', glanceOf(world, 'veteran', '帮我排一周', 'make'))
  await expect.poll(() => jobs(world).all[0]!.status).toBe('FINISHED')
  const { sessions } = planDraftOf(world, userId, Number(jobs(world).all[0]!.result!.resultId))!
  // Other sports are left out, so the three easy sessions are the first three runs, whatever lies
  // between them.
  const runs = sessions.filter(({ details }) => details.activityType === 'RUN')
  expect(runs.slice(0, 3).map(({ details }) => details.category)).toEqual(['有氧', '有氧', '有氧'])
})

test('a session added for a team is run by feel, and members who can’t do it because of an injury aren’t invited', () => {
  // Each call has its own world, so the second session isn't drafted on top of the first.
  const added = (question: string) =>
    draftOf(glanceOf(createWorld(), 'captain', question, 'add'), 'draftTeamPlanFromProvidedSessions').sessions
  const [session] = added('给队里周四加一堂 6 × 800 米，晚上七点')
  expect(session!.details).toMatchObject({ name: '6 × 800 米', scheduledTime: '19:00' })
  // Searching the whole JSON finds an absolute target at any depth of the session.
  expect(JSON.stringify(session!.details)).not.toContain('ABSOLUTE')
  const [easy] = added('给队里周四加一堂慢跑')
  const areAsked = (one: typeof session) =>
    [sampleId.runner, sampleId.member].map((userId) => one!.participants!.userIds.includes(userId))
  // Each pair stands for `runner` and `member`. Neither is invited to the 800 m repeats, while the
  // easy run suits `runner` but still not `member`.
  expect([areAsked(session), areAsked(easy)]).toEqual([
    [false, false],
    [true, false],
  ])
})

test('pasted sessions are only drafted for the team that is named or else the conversation’s, and only if the runner leads it', () => {
  const world = createWorld()
  const [first] = teamsOf(world, sampleId.captain)
  const found = (name: string) =>
    createTeam(world, sampleId.captain, { name, description: '', city: '', contact: '' })
  const [second, third] = [found('江湾跑团二队'), found('江湾跑团三队')]
  // Leaves the captain in the third team without the lead, to show that membership alone isn't
  // enough.
  third.members.set(sampleId.captain, 'MEMBER')
  // `name` goes into the text in brackets, or is left out if empty, and `teamId` is the team of
  // the conversation. The answer is the team of the draft, or null if none was made.
  const teamFor = (name: string, teamId: number | null = null) => {
    const question = `帮我把下面这些课原样录进团队课表${name && `（${name}）`}，不要改动内容：\n周六 慢跑 8 公里`
    const glance = { ...glanceOf(world, 'captain', question), teamId }
    const tool = 'draftTeamPlanFromProvidedSessions'
    return shown(tool, glance) && draftOf(glance, tool).teamId
  }
  // A name is enough by itself, and it wins over the conversation's team. 江湾跑团 is also how the two
  // new names begin, yet it has to mean the first team.
  expect([teamFor('江湾跑团二队'), teamFor('江湾跑团', second.id), teamFor('', second.id)]).toEqual([
    second.id,
    first!.id,
    second.id,
  ])
  // With two teams to choose from and no hint, nothing is drafted. The third team is refused both
  // by name and through the conversation.
  expect([teamFor(''), teamFor('江湾跑团三队'), teamFor('', third.id)]).toEqual([null, null, null])

  second.name = '晨跑队'
  // The old name now fits no team, so the conversation's team decides, and without one there is no
  // draft.
  expect([teamFor('江湾跑团二队', second.id), teamFor('江湾跑团二队')]).toEqual([second.id, null])
  // The captain still leads one team, but not the one that is meant.
  dissolveTeam(world, second)
  // Only when neither a name nor a conversation points elsewhere does the one team still led get
  // the sessions.
  expect([teamFor('江湾跑团二队'), teamFor('', second.id), teamFor('')]).toEqual([null, null, first!.id])
})

test('a race that the coach adds is in the calendar until the runner says that they won’t run it', () => {
  const world = createWorld()
  const day = shiftDateKey(glanceAt(world, sampleId.runner).today, 30)
  // A function, because the calendar is read again after each step. It keeps just the entries of
  // that day that belong to a race goal.
  const planned = () =>
    diaryOf(world, sampleId.runner).trainSets.flatMap(({ date, details }) =>
      date === day && details?.raceGoalId ? details.name : [],
    )
  const say = (tool: Tool, question: string, does: WishAction) =>
    shown(tool, glanceOf(world, 'runner', question, does))

  expect(say('saveTrainingGoal', `${day} 报了杭州半马，帮我加上`, 'enter')).toMatchObject({ action: 'saved' })
  expect(planned()).toEqual(['杭州半马'])
  // No date or place is given here, so the goal has to be found among the stored ones by its
  // distance.
  const goal = say('saveTrainingGoal', '半马目标 1:30:00', 'goal')
  expect(goal).toMatchObject({ action: 'updated', text: '杭州半马 1:30:00' })
  // A postponed race is not a cancelled one, so removal is refused and the goal is still there for
  // the next question.
  expect(say('removeTrainingGoal', '半马改期了', 'race')).toBeNull()
  const removed = say('removeTrainingGoal', '半马不跑了', 'race')
  expect(removed).toMatchObject({
    action: 'removed',
    text: '杭州半马',
    previous: { targetResult: '1:30:00' },
  })
  expect(planned()).toEqual([])
})

test('the race that a question calls by its name is moved, though another one of that distance comes first', () => {
  const world = createWorld()
  const { today } = glanceAt(world, sampleId.runner)
  const say = (question: string, does: WishAction) =>
    shown('saveTrainingGoal', glanceOf(world, 'runner', question, does))
  // The race in 杭州 is both entered first and run first, so a search by distance alone would find
  // it instead of 西湖.
  for (const [place, days] of [
    ['杭州', 30],
    ['西湖', 60],
  ] as const)
    say(`报了${monthDayLabel(shiftDateKey(today, days))}的${place}半马，帮我加上`, 'enter')
  expect(say('西湖半马改到 3 月 14 日', 'race')).toMatchObject({ text: expect.stringContaining('西湖半马') })
})

test('when a runner corrects a fact, the coach replaces the one that he remembered', () => {
  const world = createWorld()
  const remember = (question: string) => shown('rememberFact', glanceOf(world, 'runner', question))
  const first = remember('记住我周三晚上不能跑') as { factId: string }
  expect(first).toMatchObject({ text: '周三晚上不能跑', replaced: false })
  const { factId } = first
  // The same `factId` shows that the old fact was overwritten and no second one was added.
  expect(remember('记住我周四晚上不能跑，不是周三')).toEqual({
    factId,
    text: '周四晚上不能跑',
    replaced: true,
  })
  // This one shares 周四 with the stored fact but corrects nothing, so it has to become a fact of
  // its own.
  expect(remember('记住我周四早上有课')).toMatchObject({ replaced: false })
})
