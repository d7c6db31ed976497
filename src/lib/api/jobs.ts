import { background, get, put } from './requests'

/** Work that the service does on its own time. */
export interface JobStatus {
  status?: string | null
  /** Why it ended so */
  updatedReason?: string | null
}

export interface JobEvent {
  /** Rising */
  id: number
  eventType: string
  createdAt?: string | null
  /** JSON text in newer records, the thing itself in older ones */
  payloadJson?: unknown
  payload?: unknown
}

/** What came of a job */
export interface JobResult {
  /** Contains GENERATED_PLAN or TRAINING_ANALYSIS */
  resultType?: string | null
  resultId?: number | string | null
}

export interface RecentJob {
  jobId: string
  status?: string | null
}

export const jobApi = {
  getJobStatus: (jobId: string) => get<JobStatus | string>(`/jobs/${jobId}/status`, background),
  listJobEvents: (jobId: string, afterSeq?: number) =>
    get<JobEvent[]>(`/jobs/${jobId}/events`, { params: { afterSeq }, ...background }),
  getJobResult: (jobId: string) => get<JobResult>(`/jobs/${jobId}/result`, background),
  cancelJob: (jobId: string) => put<JobStatus>(`/jobs/${jobId}/cancel`),
  listRecentJobs: (jobType: string, limit = 5) => get<RecentJob[]>('/jobs', { params: { jobType, limit } }),
}
