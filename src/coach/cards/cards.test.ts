import { expect, test } from 'vitest'
import { findCard } from '../messages/cards'
import { readToolResult } from '../process/tool-result'

/** What a tool hands over, as its card gets it; null leaves the coach's words alone. */
const dataOf = (tool: string, result: unknown) =>
  findCard(readToolResult(typeof result === 'string' ? result : JSON.stringify(result)), tool)?.data ?? null

const job = (jobId: string, planId: string | null = null, isAnalysis = false) => ({
  jobId,
  planId,
  isAnalysis,
})
const session = { trainSetId: 7, date: '2024-03-05', weekday: '周二', name: '节奏跑' }
const move = { kind: 'strength_move', matched: 'found', moveKey: 'squat', name: '深蹲', cues: ['慢', ' '] }
const chart = { kind: 'training_visualization_pending', jobId: '0123456789abcdef' }

test.each<[string, unknown, object]>([
  [
    'draftSingleSession',
    { status: 'draft', planId: ' 42 ' },
    { jobId: null, planId: '42', isAnalysis: false },
  ],
  ['generateTrainingPlan', { status: 'draft', generatedPlanId: 7, jobId: 'a1' }, job('a1', '7')],
  ['startTrainingAnalysis', { id: 'a2' }, job('a2', null, true)],
  ['someNewTool', { jobType: 'PLAN_ADJUST_V2', jobId: 'a3' }, job('a3')],
  [
    'proposeScheduleRemoval',
    { status: 'draft', items: [session, { ...session, trainSetId: '12' }, { proposalId: 9, date: 'soon' }] },
    { source: 'proposal', items: [{ trainSetId: 7, day: '3/5 周二', name: '节奏跑', about: '' }] },
  ],
  [
    'applyGeneratedPlan',
    { status: 'APPLIED', sameDayOthers: [{ proposalId: 9, date: '2024-03-05', from: '课表', past: true }] },
    { source: 'after-apply', items: [{ proposalId: 9, name: '训练', about: '课表 · 待确认 · 已过去' }] },
  ],
  ['lookupStrengthMove', { demo: move }, { name: '深蹲', cues: ['慢'], once: 'squat' }],
  ['spawnChartBuilder', chart, { jobId: chart.jobId }],
])('%s %j', (tool, result, data) => {
  expect(dataOf(tool, result)).toMatchObject(data)
})

test.each<[string, unknown]>([
  ['someNewTool', { jobType: 'plan_skeleton', jobId: 'a3' }],
  // Whoever asks how far the plan is has its card already.
  ['getJobStatus', { jobType: 'plan_generate', jobId: 'a1' }],
  ['generateTrainingPlan', { error: 'busy', jobId: 'a1' }],
  ['applyGeneratedPlan', { status: 'APPLIED', sameDayOthers: [] }],
  ['lookupStrengthMove', { demo: { ...move, matched: 'none' } }],
  ['spawnChartBuilder', { ...chart, jobId: '0123456789ABCDEF' }],
  ['getWeather', { status: 'fine' }],
  ['proposeScheduleRemoval', '{"status":"draft","items":['],
])('only the coach’s words: %s %j', (tool, result) => {
  expect(dataOf(tool, result)).toBeNull()
})
