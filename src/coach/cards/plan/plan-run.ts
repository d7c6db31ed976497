import type { ToolResult } from '../../process/tool-result'
import { isReadOnlyTool } from '../../process/tools'
import { textOrNull } from '@/lib/checks'

/** A plan or an analysis that the coach makes, either immediately or in a job that takes some minutes */
export interface PlanRequestResult {
  jobId: string | null
  planId: string | null
  /** The job analyses the training instead of making a plan; the coach himself describes the result. */
  isAnalysis: boolean
}

const DRAFTS_AT_ONCE = new Set([
  'draftPlanFromProvidedSessions',
  'draftTeamPlanFromProvidedSessions',
  'draftSingleSession',
  'proposePlanDayChanges',
  'changeMyPlan',
])
const STARTS_JOB = new Set([
  'generateTrainingPlan',
  'adjustTrainingPlan',
  'generateTeamTrainingPlan',
  'adjustTeamTrainingPlan',
  'startTrainingAnalysis',
])
const ANALYSIS = 'startTrainingAnalysis'
/** These tools look at existing plans and jobs, or decide what happens to them. */
const MANAGES = /^(apply|reject|get|list)\w{0,40}(GeneratedPlans?|Job\w{0,40})$|^cancelJob$/
const startsNothing = (tool: string) => MANAGES.test(tool) || isReadOnlyTool(tool)

const idOf = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() || null : null

export function readPlanRequestResult({ record }: ToolResult, tool: string): PlanRequestResult | null {
  if (startsNothing(tool)) return null
  const planId = idOf(record.generatedPlanId) ?? idOf(record.planId)
  if (DRAFTS_AT_ONCE.has(tool)) return planId ? { jobId: null, planId, isAnalysis: false } : null

  const type = String(record.jobType ?? record.type ?? '').toLowerCase()
  const jobId = idOf(record.jobId) ?? idOf(record.id)
  const isFollowed = STARTS_JOB.has(tool) || /plan_(generate|adjust)|training_analysis/.test(type)
  if (jobId && isFollowed && type !== 'plan_skeleton')
    return { jobId, planId, isAnalysis: tool === ANALYSIS || type.includes('training_analysis') }
  const isDraft = record.status === 'draft' && !record.jobId && !record.jobType
  return isDraft && idOf(record.generatedPlanId) ? { jobId: null, planId, isAnalysis: false } : null
}

/** A plan of many weeks, which is made while the conversation goes on */
export interface GrowingPlan {
  jobId: string
  startDate: string | null
  raceDate: string | null
}

export function readGrowingPlan({ record }: ToolResult, tool: string): GrowingPlan | null {
  const { jobType, startDate, raceDate } = record
  const jobId = idOf(record.jobId)
  if (!jobId || String(jobType).toLowerCase() !== 'plan_skeleton' || startsNothing(tool)) return null
  return { jobId, startDate: textOrNull(startDate), raceDate: textOrNull(raceDate) }
}
