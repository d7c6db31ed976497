import { backgroundOptions, get, put } from '../requests/requests'
import { readList } from './forms'

/** Where a job stands in the service's queue */
export interface JobQueue {
  aheadCount?: number | null
  runningCount?: number | null
  estimatedStartAt?: string | null
  estimatedFinishAt?: string | null
  /** The job takes longer than usual. */
  overdue?: boolean | null
}

/** The status of work that the service does in the background */
export interface JobStatus {
  status?: string | null
  queue?: JobQueue | null
  resultId?: number | string | null
  /** The reason for the last change of the status */
  updatedReason?: string | null
}

export interface JobEvent {
  /** Ascending; some services send none. */
  id?: number | null
  eventType: string
  createdAt?: string | null
  /** JSON text or the parsed value */
  payloadJson?: unknown
  payload?: unknown
}

export interface JobResult {
  /** Contains GENERATED_PLAN or TRAINING_ANALYSIS */
  resultType?: string | null
  resultId?: number | string | null
}

export interface RecentJob {
  jobId: string | number
  status?: string | null
}

export const jobApi = {
  getJobStatus: (jobId: string) => get<JobStatus | string>(`/jobs/${jobId}/status`, backgroundOptions),
  listJobEvents: (jobId: string, afterSeq?: number) =>
    readList<JobEvent>(get(`/jobs/${jobId}/events`, { params: { afterSeq }, ...backgroundOptions })),
  getJobResult: (jobId: string) => get<JobResult>(`/jobs/${jobId}/result`, backgroundOptions),
  getTrainingAnalysis: (id: number | string) =>
    get<{ id?: number; analysisResultJson?: unknown }>(`/ai/training-analyses/${id}`, backgroundOptions),
  /** Why the job failed. Some services send the content of `errorJson` directly. */
  getJobError: (jobId: string) =>
    get<{ errorJson?: unknown } | null>(`/jobs/${jobId}/error`, backgroundOptions),
  cancelJob: (jobId: string) => put<JobStatus>(`/jobs/${jobId}/cancel`),
  listRecentJobs: (jobType: string, limit = 5) =>
    readList<RecentJob>(get('/jobs', { params: { jobType, limit } })),
}
