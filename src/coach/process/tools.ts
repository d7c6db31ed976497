/** The coach's tools, and what the runner reads about them */

/** These tools only look something up: they neither draft nor change anything. */
const LOOKING = {
  listChatMemberTraining: '查训练',
  getChatMemberTrainingDetail: '看训练分段',
  compareChatMembers: '比较训练',
  getTodayBrief: '看今日课表',
  getMyBestEfforts: '查看各距离最快成绩',
  getTeamMemberBestEfforts: '查看成员各距离最快成绩',
  analyzeTraining: '统计训练',
  analyzeTeamMemberTraining: '统计成员训练',
  spawnDeepAnalysis: '深入分析训练',
  spawnTeamDeepAnalysis: '深入分析队员训练',
  listTrainingActivities: '读取训练记录',
  resolveTrainingActivity: '读取本次训练',
  resolveLatestTrainingActivity: '读取本次训练',
  getTrainingActivityDetail: '读取训练详情',
  getTrainingLoadTrend: '读取负荷趋势',
  getRecoveryObservations: '读取恢复信息',
  listPlannedTrainingTasks: '读取计划训练',
  buildTrainingAnalysisContext: '整理训练记录',
  spawnEvidenceBrief: '整理训练证据',
  retrieveTrainingKnowledge: '查阅训练知识',
  listTeamPlans: '查看团队安排',
  listMyTeamContext: '确认团队和成员',
  listTeamActivities: '查看团队训练记录',
  getTeamActivityDetail: '查看成员训练详情',
  compareTeamActivities: '查看成员训练情况',
  getTeamMemberProfile: '查看成员训练档案',
  listTeamMemberPlannedTasks: '查看成员个人课表',
  listTeamGeneratedPlans: '查看团队计划草案',
  getTeamGeneratedPlan: '查看团队计划草案',
  listMyInjuries: '查看伤病记录',
  listTeamInjuries: '看队里伤病',
  getTeamMemberInjuries: '看成员伤病',
  listTeamTrainingGroups: '查看训练分组',
}

/**
 * Spreading LOOKING in means a lookup tool is entered just once and gets both its label and its
 * read-only status. The names written out here get a label and nothing more: `getWeather` has one,
 * yet `isReadOnlyTool` answers false for it. As a Map, the table finds nothing for names like
 * `constructor`, which a plain object would inherit.
 */
const LABELS = new Map(
  Object.entries({
    ...LOOKING,
    generateTrainingPlan: '生成训练计划',
    generateRacePlan: '生成备赛课表',
    listTraining: '查训练',
    getTrainingDetail: '看训练分段',
    drawChart: '画图',
    searchKnowledge: '查训练资料',
    compareTraining: '比较训练',
    buildChatMemberChartSpec: '画训练图',
    adjustTrainingPlan: '调整训练计划',
    applyGeneratedPlan: '应用训练计划',
    rejectGeneratedPlan: '放弃训练计划',
    draftPlanFromProvidedSessions: '录入计划草案',
    draftSingleSession: '起草这节课',
    proposePlanDayChanges: '改课表天数',
    changeMyPlan: '改课表',
    draftTeamPlanFromProvidedSessions: '录入团队草案',
    buildTeamTrainingChartSpec: '生成团队训练图表',
    raceEquivalents: '换算比赛成绩',
    listMyRunningPlaces: '看常跑路线',
    submitPlan: '写分析计划',
    runSql: '查数据',
    loadStreams: '调出逐秒记录',
    finishAnalysis: '整理结论',
    getWeather: '查天气',
    listGeneratedPlans: '查询训练计划',
    getGeneratedPlan: '查询训练计划',
    getJobStatus: '查询任务状态',
    getJobResult: '查询任务结果',
    cancelJob: '取消任务',
    reportKnowledgeGap: '记资料缺口',
    showConceptChart: '画概念图',
    buildTrainingChartSpec: '生成训练图表',
    spawnChartBuilder: '画训练图表',
    loadChartData: '整理画图数据',
    runChartCode: '画图',
    startTrainingAnalysis: '训练反馈',
    updateAthleteProfile: '更新训练档案',
    generateTeamTrainingPlan: '生成团队训练计划',
    adjustTeamTrainingPlan: '调整团队训练计划',
    applyTeamGeneratedPlan: '应用团队训练计划',
    rejectTeamGeneratedPlan: '放弃团队训练计划',
    proposeLapCorrection: '校正圈距',
    proposeHeartRateCorrection: '修正心率段',
    queryCorosData: '查看高驰数据',
    proposeCorosWorkout: '拟高驰课程',
    proposeCorosWorkouts: '拟高驰课程',
    rememberFact: '记住了',
    saveTrainingGoal: '存目标',
    proposeManualActivity: '拟补记训练卡',
    proposeStrengthConditioningActivity: '拟力量体能卡',
    getStrengthConditioningSummary: '看力量体能',
    lookupStrengthMove: '查动作演示',
    searchStrengthExercises: '查力量动作',
    getStrengthExerciseDetail: '查看动作详情',
    proposeScheduleRemoval: '拟删除卡',
    removeTrainingGoal: '移除目标',
    forgetFact: '忘掉一条记忆',
    suggestMemory: '建议记忆',
    suggestCoachNote: '整理教练笔记草稿',
    noteJudgment: '记下判断',
    reviseJudgment: '核对判断',
    notePromise: '记下待办',
    closePromise: '完成待办',
    askAthlete: '列提问卡',
    offerTrainingReview: '询问复盘',
    offerChartDemo: '询问画图',
    offerStrengthVideo: '询问演示',
    getMemberStatus: '查看身体状态',
    recordMyInjury: '拟伤病记录卡',
    updateMyInjury: '拟伤病修改卡',
    respondToTeamMemberInjury: '拟伤病回复卡',
    recordTeamMemberInjury: '拟成员伤病卡',
    manageTeamTrainingGroups: '调整训练分组',
  }),
)
/**
 * Taken from the keys of LOOKING rather than from LABELS, which also holds tools that draft or
 * change something.
 */
const looking = new Set(Object.keys(LOOKING))

/**
 * 'read' is also the group of a tool that nothing else recognises, so it is no proof that a tool
 * changes nothing.
 */
export type ToolGroup = 'chart' | 'knowledge' | 'draft' | 'read'

/**
 * None of these names has a beginning that DRAFTING knows, so a chart tool left out of this set
 * comes out as 'read', as `runChartCode` does.
 */
const CHART_TOOLS = new Set([
  'drawChart',
  'buildTrainingChartSpec',
  'spawnChartBuilder',
  'buildTeamTrainingChartSpec',
  'showConceptChart',
  'buildChatMemberChartSpec',
])
/**
 * Matched by the whole name: `reportKnowledgeGap` is not in here and becomes 'draft' through its
 * beginning.
 */
const KNOWLEDGE_TOOLS = new Set(['retrieveTrainingKnowledge', 'searchKnowledge'])
/**
 * `toolGroupOf` doesn't look at this set. All four names are keys of LOOKING as well, so they
 * count as read-only and fall into the group 'read'.
 */
const ANALYSIS_TOOLS = new Set([
  'spawnDeepAnalysis',
  'spawnTeamDeepAnalysis',
  'analyzeTraining',
  'analyzeTeamMemberTraining',
])
/** What the coach notes for himself */
const PRIVATE_TOOLS = new Set(['noteJudgment', 'reviseJudgment', 'notePromise', 'closePromise'])

/** Tools that ask the runner something. Their cards are below the answer, so they aren't shown as steps. */
const ASKING_TOOLS = new Set(['askAthlete', 'offerTrainingReview', 'offerChartDemo', 'offerStrengthVideo'])

/** A tool whose name begins like this proposes or changes something. New tools are recognised, too. */
const DRAFTING =
  /^(generate|adjust|apply|reject|draft|propose|record|update|remember|save|remove|forget|suggest|ask|offer|respond|manage|cancel|report|start|change)/

/**
 * Null for a tool without a label, so the caller decides what to show instead. Labels are not
 * unique (`drawChart` and `runChartCode` share one) and can't serve as keys.
 */
export const toolLabel = (name: string): string | null => LABELS.get(name) ?? null

/**
 * A new lookup tool gives false here until it is entered in LOOKING, even though `toolGroupOf`
 * already calls it 'read' by its name.
 */
export const isReadOnlyTool = (name: string) => looking.has(name)
/**
 * These four come out of `toolGroupOf` as 'read', since no prefix covers note, revise or close.
 * Only this check tells them apart from lookups.
 */
export const isPrivateTool = (name: string) => PRIVATE_TOOLS.has(name)
/**
 * `toolGroupOf` puts these under 'draft', because their names begin with ask or offer.
 */
export const isAskingTool = (name: string) => ASKING_TOOLS.has(name)
export const isAnalysisTool = (name: string) => ANALYSIS_TOOLS.has(name)

/**
 * Goes from exact names to the beginning of the name. `drawChart` stops at the first set,
 * `generateRacePlan` matches generate and is 'draft', and `compareTraining` matches nothing and is
 * 'read'.
 */
export function toolGroupOf(name: string): ToolGroup {
  if (CHART_TOOLS.has(name)) return 'chart'
  if (KNOWLEDGE_TOOLS.has(name)) return 'knowledge'
  // The pattern is case-sensitive and wants no word end after the prefix, so whatever follows
  // `start` or `ask` is accepted. It has no `g` flag, so `test` keeps no position between calls.
  return DRAFTING.test(name) ? 'draft' : 'read'
}
