/*
 * Checks the texts that describe tool calls: the title of a single call, the short name of a call
 * within a list, and the purpose that the coach gave for it. The results go through JSON and
 * readToolResult as in the real flow, so the cases also cover which shape of a result leads to
 * which text.
 */
import { expect, test } from 'vitest'
import { shiftDateKey, todayKey } from '@/lib/time'
import { readToolResult } from './tool-result'
import { callItemName, callTitle, toolPurposeOf } from './tool-texts'

/** Yesterday's run, even if midnight passes during the tests */
const run = (name: string, more = {}) => ({
  summary: {
    id: 7,
    name,
    // A getter, so the date is worked out when a test turns the result into JSON, not when the
    // table is set up.
    get date() {
      return shiftDateKey(todayKey(), -1)
    },
    distanceKm: 12.2,
    ...more,
  },
})

// The cases cover a run named after its intervals, which gets no distance, a bare list against a
// list inside a record, sources that gave nothing, drafts, a started job and failures. The name
// constructor makes sure that a property which plain objects inherit isn't taken for a known tool.
test.each<[string, unknown, string]>([
  ['getTrainingActivityDetail', run('6 × 1000 米'), '看了昨天的 6 × 1000 米'],
  ['getTrainingActivityDetail', run('有氧跑'), '看了昨天的有氧跑 12.2 公里'],
  [
    'resolveTrainingActivity',
    { activityId: '7', detail: run('Morning Run', { sessionType: { type: 'EASY' } }) },
    '看了昨天的轻松跑 12.2 公里',
  ],
  ['resolveTrainingActivity', { activityId: 0 }, '未找到匹配训练'],
  ['listTrainingActivities', [], '已读取 0 条训练记录'],
  ['listTrainingActivities', { items: [] }, '已读取训练记录'],
  [
    'getRecoveryObservations',
    {
      statusCheckins: [1, 2],
      sources: { garmin: { status: 'NO_RECORDS' }, huawei: { status: 'QUERY_FAILED' } },
    },
    '已读取恢复信息：2 条主观反馈，Garmin 这段时间没有记录，华为运动健康的数据这次没读到',
  ],
  ['draftPlanFromProvidedSessions', { dayCount: 4 }, '已整理课表草案：4 天'],
  ['proposePlanDayChanges', { changedDays: 3, scope: 'mixed' }, '已拟出课表和日历 3 天的调整草案'],
  ['proposeScheduleRemoval', { items: [1, 2, 3] }, '已列出 3 节待删的课'],
  ['generateTrainingPlan', { jobId: 'a1' }, '开始生成训练计划了'],
  ['getWeather', {}, '已查天气'],
  ['rememberFact', { status: 'remembered' }, '记住了'],
  ['rememberFact', { error: 'unavailable' }, '没记住'],
  ['updateAthleteProfile', { error: 'unavailable' }, '更新训练档案没成'],
  ['somethingNew', {}, '查了一项资料'],
  ['constructor', {}, '查了一项资料'],
])('a call of %s with the result %j is described as “%s”', (name, found, title) => {
  expect(callTitle({ name, arguments: '{}', result: readToolResult(JSON.stringify(found)) })).toBe(title)
})

// The JSON is cut off, so there is no activity to describe and the tool's label has to do.
test('if a result is damaged, the text only says what kind of data the coach has read', () => {
  expect(
    callTitle({ name: 'getTrainingActivityDetail', arguments: '', result: readToolResult('{"summary":') }),
  ).toBe('已读取训练详情')
})

// 画图 keeps its verb, because one character would be too little to leave.
test.each([
  ['getMyBestEfforts', '各距离最快成绩'],
  ['getTodayBrief', '今日课表'],
  ['drawChart', '画图'],
  ['somethingNew', '一项资料'],
])('in a list of several calls, %s is called “%s”', (name, item) => {
  expect(callItemName({ name, arguments: '', result: null })).toBe(item)
})

// The last case has 40 characters, of which 32 and an ellipsis remain.
test.each([
  ['想弄清：最近配速为什么变慢。', '最近配速为什么变慢'],
  ['find the pace', null],
  ['最'.repeat(40), `${'最'.repeat(32)}…`],
])('the purpose “%s” of a call is shown as %s (null: not at all)', (purpose, shown) => {
  expect(toolPurposeOf(JSON.stringify({ purpose }))).toBe(shown)
})
