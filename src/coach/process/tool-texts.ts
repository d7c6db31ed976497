/*
 * Describes tool calls in words, both while they run and once they have a result. callTitle gives
 * the full sentence: without a result it takes a running text, otherwise doneTitle tries failure,
 * activity, started job and the DONE table in turn, and falls back to the tool's label. The
 * functions in the tables read the parsed result and must cope with missing fields. callItemName
 * gives the short name for lists, and toolPurposeOf the reason for a call; all of them depend on
 * their arguments alone.
 */
import { isRecord, parseJson, positiveNumberOrNull, recordsIn, trimmedText } from '@/lib/checks'
import { activityInWords, readActivity } from './read-activity'
import { type ToolResult } from './tool-result'
import { toolLabel } from './tools'

/** What the coach is doing and what came of it, in words. */

export interface ToolCallToDescribe {
  name: string
  /** JSON */
  arguments: string
  /** Null until there is one */
  result: ToolResult | null
}

/**
 * A text of exactly 24 characters stays whole; one of 25 becomes 24 and an ellipsis.
 */
export const clipText = (text: string, limit = 24) =>
  text.length > limit ? `${text.slice(0, limit)}…` : text

/**
 * Null means that there is no list, which the callers tell apart from an empty one with size 0.
 */
const sizeOf = (value: unknown) => (Array.isArray(value) ? value.length : null)

/**
 * Arguments that don't parse to a record give an empty string.
 */
const argumentOf = (callArguments: string, key: string): string => {
  const values = parseJson(callArguments)
  return isRecord(values) ? trimmedText(values[key]) : ''
}

/** What is looked up in the training knowledge */
export const knowledgeQueryOf = (callArguments: string): string | null =>
  argumentOf(callArguments, 'query') || null

const PURPOSE_LIMIT = 32

/**
 * What the coach wants to find out with a call; null if the query says it already, or if there is no text in Chinese:
 * anything else isn't meant for the runner
 */
export function toolPurposeOf(callArguments: string): string | null {
  // Spaces are joined first, because the pattern for the opening words allows for one space at
  // most. 想弄清：最近配速为什么变慢。 becomes 最近配速为什么变慢.
  const purpose = argumentOf(callArguments, 'purpose')
    .replaceAll(/\s+/g, ' ')
    .replace(/^想弄清[:：] ?/, '')
    .replace(/[。.]$/, '')
  // Compared after the tidying, so a purpose that differs from the query just by its opening words
  // or final stop counts as the same.
  if (purpose === knowledgeQueryOf(callArguments)) return null
  return /[\u4e00-\u9fff]/.test(purpose) ? clipText(purpose, PURPOSE_LIMIT) : null
}

// ---- What came of it ----

type Done = string | ((result: ToolResult) => string)

/**
 * Names that end in Latin letters carry a space, because the note in Chinese follows directly. The
 * order here is the order of the notes.
 */
const HEALTH_SOURCES = {
  garmin: 'Garmin ',
  coros: 'COROS ',
  huawei: '华为运动健康',
  appleHealth: 'Apple 健康',
  zepp: 'Zepp Health ',
  polar: 'Polar ',
}
/**
 * Sources with another status aren't mentioned.
 */
const SOURCE_NOTES: Record<string, string> = {
  NO_RECORDS: '这段时间没有记录',
  QUERY_FAILED: '的数据这次没读到',
}

/** Garmin 这段时间没有记录 */
const healthSourceNotes = (sources: unknown): string[] =>
  Object.entries(HEALTH_SOURCES).flatMap(([key, name]) => {
    const source = isRecord(sources) ? sources[key] : null
    const note = isRecord(source) ? SOURCE_NOTES[String(source.status)] : undefined
    return note ? `${name}${note}` : []
  })

/** 已读取恢复信息：3 条主观反馈，12 条设备观察 */
const withParts = (head: string, parts: (string | false | null)[]) => {
  // Parts that don't apply come as false or null and are dropped; if none is left, the colon goes
  // too.
  const said = parts.filter(Boolean)
  return said.length ? `${head}：${said.join('，')}` : head
}

function recoveryLine({ record }: ToolResult): string {
  // Any of the three lists may be missing. With 2 check-ins and no other list the sum is 2; with
  // no list at all the part is left out, while an empty list gives 0 条主观反馈.
  const own = [record.activityFeedback, record.statusCheckins, record.subjectiveFeedback].map(sizeOf)
  const devices = sizeOf(record.deviceObservations)
  return withParts('已读取恢复信息', [
    own.some((size) => size !== null) &&
      `${own.reduce<number>((sum, size) => sum + (size ?? 0), 0)} 条主观反馈`,
    devices !== null && `${devices} 条设备观察`,
    ...healthSourceNotes(record.sources),
  ])
}

function contextLine({ record: { activities, feedback, dateFrom, dateTo } }: ToolResult): string {
  // An empty list of activities is worth telling, so it says 0 条; empty feedback is left out.
  const line = withParts('已整理分析上下文', [
    sizeOf(activities) !== null && `${sizeOf(activities)} 条训练记录`,
    Boolean(sizeOf(feedback)) && `${sizeOf(feedback)} 条主观反馈`,
  ])
  return dateFrom || dateTo ? `${line}（${trimmedText(dateFrom)} 至 ${trimmedText(dateTo)}）` : line
}

function evidenceLine({ record: { activities, truncated } }: ToolResult): string {
  const size = sizeOf(activities)
  return `已整理训练证据${size === null ? '' : `：${size} 条训练`}${truncated === true ? '（部分）' : ''}`
}

/**
 * Keys in capitals, because planDraftLine converts the scope before it looks it up
 */
const DRAFT_SCOPES: Record<string, string> = { CALENDAR: '日历', MIXED: '课表和日历' }

/** A draft that plans, changes or deletes sessions */
function planDraftLine({ record }: ToolResult): string {
  // The tools for drafts share this function, so the shape of the result decides, and the first
  // match wins.
  if (record.status === 'nothing-to-remove') return '这几天没有可删的课'
  // A list of items without a generated plan is a list of sessions to delete.
  if (Array.isArray(record.items) && !record.generatedPlanId)
    return `已列出 ${record.items.length} 节待删的课`
  // With changedDays 3 and scope mixed, this gives 已拟出课表和日历 3 天的调整草案. An unknown or missing scope
  // counts as 多周课表.
  if (positiveNumberOrNull(record.changedDays)) {
    const scope = DRAFT_SCOPES[trimmedText(record.scope).toUpperCase()] ?? '多周课表'
    return `已拟出${scope} ${record.changedDays} 天的调整草案`
  }
  const source = trimmedText(record.source).toUpperCase()
  if (source === 'AI') {
    const session = [trimmedText(record.date), trimmedText(record.session)].filter(Boolean).join(' ')
    return session ? `已设计草案：${session}` : '已设计草案'
  }
  // Counts that are missing or 0 are left out, so dayCount 4 alone gives 已整理课表草案：4 天.
  const parts = [
    positiveNumberOrNull(record.dayCount) && `${record.dayCount} 天`,
    positiveNumberOrNull(record.sessionCount) && `${record.sessionCount} 节课`,
  ].filter(Boolean)
  const head = source === 'COACH' ? '已整理教练课表草案' : '已整理课表草案'
  return parts.length ? `${head}：${parts.join('、')}` : head
}

function lapLine({ record }: ToolResult): string {
  // Must come before the check of correctionId, or laps that were just read would be reported as a
  // failed correction.
  if (record.status === 'source') return '已读分段，准备校正草稿'
  if (!record.correctionId) return '圈距校正未拟成'
  // Groups are counted if there are any; otherwise the number of laps, or 0 if it is no number.
  const groups = sizeOf(record.groups)
  return `已拟圈距校正草稿（${groups ? `${groups} 组` : `${Number(record.correctableLapCount) || 0} 圈`}），还没改数据`
}

function heartRateLine({ record }: ToolResult): string {
  if (!record.correctionId) return '心率修正未拟成'
  // Each window becomes from–to; without windows the brackets are left out.
  const windows = recordsIn(record.windows).map(({ from, to }) => `${trimmedText(from)}–${trimmedText(to)}`)
  return `已拟心率修正草稿${windows.length ? `（开跑后 ${windows.join('、')}）` : ''}，还没改数据`
}

function watchWorkoutLine({ record }: ToolResult): string {
  // Both states are settled before the items are counted, as neither text needs a count.
  if (record.status === 'schema') return '已读高驰课程格式'
  if (record.status === 'draft') return '已拟高驰课，还没发'
  return sizeOf(record.items) ? `已拟 ${sizeOf(record.items)} 节高驰课，还没发` : '高驰课未拟成'
}

/**
 * doneTitle tries to describe an activity before it comes here. A record without one, such as
 * activityId 0, means that nothing matched; any other value just counts as read.
 */
const notFound: Done = ({ value }) => (isRecord(value) ? '未找到匹配训练' : '已读取本次训练')

/** Texts other than 已 and the tool's label */
const DONE: Record<string, Done> = {
  resolveTrainingActivity: notFound,
  resolveLatestTrainingActivity: notFound,
  // A bare list gives its length, even 0; a list inside a record gives no number.
  listTrainingActivities: ({ value }) =>
    Array.isArray(value) ? `已读取 ${value.length} 条训练记录` : '已读取训练记录',
  listPlannedTrainingTasks: ({ value }) =>
    Array.isArray(value) ? `已读取 ${value.length} 项计划训练` : '已读取计划训练',
  getRecoveryObservations: recoveryLine,
  buildTrainingAnalysisContext: contextLine,
  spawnEvidenceBrief: evidenceLine,
  listChatMemberTraining: '已查看训练记录',
  compareChatMembers: '已比较大家的训练',
  getChatMemberTrainingDetail: '已查看这次训练的分段',
  spawnDeepAnalysis: '已深入分析',
  spawnTeamDeepAnalysis: '已深入分析',
  listTeamInjuries: '已查队里伤病',
  getTeamMemberInjuries: '已查成员伤病',
  queryCorosData: ({ record }) => (record.status === 'catalog' ? '已查高驰可读数据' : '已读取高驰数据'),
  recordMyInjury: '拟好伤病记录卡',
  updateMyInjury: '拟好伤病修改卡',
  respondToTeamMemberInjury: '拟好伤病回复卡',
  recordTeamMemberInjury: '拟好成员伤病卡',
  startTrainingAnalysis: '已给出训练反馈',
  draftPlanFromProvidedSessions: planDraftLine,
  draftTeamPlanFromProvidedSessions: planDraftLine,
  draftSingleSession: planDraftLine,
  proposePlanDayChanges: planDraftLine,
  changeMyPlan: planDraftLine,
  proposeScheduleRemoval: planDraftLine,
  proposeLapCorrection: lapLine,
  proposeHeartRateCorrection: heartRateLine,
  proposeCorosWorkout: watchWorkoutLine,
  proposeCorosWorkouts: watchWorkoutLine,
}

/** Texts other than the tool's label and 没成 */
const FAILED: Record<string, Done> = {
  resolveTrainingActivity: notFound,
  resolveLatestTrainingActivity: notFound,
  spawnChartBuilder: '这段数据不够画图',
  getTeamMemberBestEfforts: '成员的最快成绩没看到',
  spawnDeepAnalysis: '这次深入分析没算完',
  spawnTeamDeepAnalysis: '这次深入分析没算完',
  analyzeTraining: '这项统计还算不了',
  analyzeTeamMemberTraining: '成员的训练统计没看到',
  recordMyInjury: '伤病记录卡没拟成',
  updateMyInjury: '伤病修改卡没拟成',
  respondToTeamMemberInjury: '伤病回复卡没拟成',
  recordTeamMemberInjury: '成员伤病卡没拟成',
  manageTeamTrainingGroups: '分组没改成',
  // A missing authorization gets its own text, because the runner can do something about it.
  queryCorosData: ({ record }) =>
    record.error === 'coros-oauth-required' ? '未绑高驰官方授权，无法读取' : '未读到高驰数据',
  rememberFact: '没记住',
  draftPlanFromProvidedSessions: '未生成草案',
  draftTeamPlanFromProvidedSessions: '未生成草案',
  draftSingleSession: '未生成草案',
  proposePlanDayChanges: '未生成草案',
  changeMyPlan: '未生成草案',
  proposeScheduleRemoval: '未生成草案',
  proposeLapCorrection: '圈距校正未拟成',
  proposeHeartRateCorrection: '心率修正未拟成',
  proposeCorosWorkout: '高驰课未拟成',
  proposeCorosWorkouts: '高驰课未拟成',
}

/**
 * Passes undefined on for a tool without an entry, so that doneTitle can fall back to the label.
 */
const lineOf = (line: Done | undefined, result: ToolResult) =>
  typeof line === 'function' ? line(result) : line

/** These tools start a job; the plan follows when it has ended. */
const STARTS_JOB = /^(generate|adjust)/

/**
 * Failure comes first, so that a failed call isn't announced as done or started.
 */
function doneTitle(name: string, label: string, callArguments: string, result: ToolResult): string {
  if (result.hasFailed) return lineOf(FAILED[name], result) ?? `${label}没成`
  const activity = readActivity({ tool: name, arguments: callArguments, result })
  // An activity with a teamId isn't described here and gets the text of its tool.
  if (activity && !activity.teamId) return `看了${activityInWords(activity)}`
  // The job has merely begun, so 已 would claim too much: generateTrainingPlan with a jobId gives
  // 开始生成训练计划了.
  if (result.record.jobId && STARTS_JOB.test(name)) return `开始${label}了`
  // A label that ends in 了 already says that it is done, so it gets no 已 in front.
  return lineOf(DONE[name], result) ?? (label.endsWith('了') ? label : `已${label}`)
}

// ---- While it runs ----

const RUNNING: Record<string, string> = {
  spawnChartBuilder: '正在画图',
  rememberFact: '正在记下来',
  startTrainingAnalysis: '正在写训练反馈',
}

/** 正在读取训练记录; once the result is there, 已读取 12 条训练记录 */
export function callTitle({ name, arguments: callArguments, result }: ToolCallToDescribe): string {
  const label = toolLabel(name)
  // Tools without a label stop here, before their name is looked up in the tables; a name such as
  // constructor would find an inherited property there.
  if (!label) return result ? '查了一项资料' : '正在查一项资料'
  return result ? doneTitle(name, label, callArguments, result) : (RUNNING[name] ?? `正在${label}`)
}

/**
 * Longer verbs stand before the shorter ones they begin with: if 查 came before 查看, 查看训练记录 would
 * become 看训练记录. The end of the pattern demands two more characters, so 画图 stays whole.
 */
const LEADING_VERB =
  /^(查看|读取|整理|生成|调整|应用|放弃|比较|统计|录入|起草|换算|调出|记下|核对|询问|更新|移除|忘掉|建议|完成|取消|查询|确认|深入分析|看|查|拟|画|写|列|存|改|记)(?=..)/

/**
 * Names that cutting the verb off the label wouldn't give; they take precedence over it.
 */
const ITEM_NAMES: Record<string, string> = {
  retrieveTrainingKnowledge: '训练知识',
  rememberFact: '记忆',
  startTrainingAnalysis: '训练反馈',
}

/** The thing that a call is about, as one of several: 训练记录, 负荷趋势, 昨天的 6 × 1000 米 */
export function callItemName({ name, arguments: callArguments, result }: ToolCallToDescribe): string {
  // itemsOf treats equal names as the same thing, so this text also decides which calls are
  // counted together.
  const activity = result && readActivity({ tool: name, arguments: callArguments, result })
  if (activity) return activityInWords(activity)
  return ITEM_NAMES[name] ?? toolLabel(name)?.replace(LEADING_VERB, '') ?? '一项资料'
}
