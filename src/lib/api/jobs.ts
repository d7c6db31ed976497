import { background, get } from './requests'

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
  /** JSON text in newer records, the thing itself in older ones */
  payloadJson?: unknown
  payload?: unknown
}

export interface RecentJob {
  jobId: string
  status?: string | null
}

export const jobApi = {
  getJobStatus: (jobId: string) => get<JobStatus>(`/jobs/${jobId}/status`, background),
  listJobEvents: (jobId: string, afterSeq?: number) =>
    get<JobEvent[]>(`/jobs/${jobId}/events`, { params: { afterSeq }, ...background }),
  listRecentJobs: (jobType: string, limit = 5) => get<RecentJob[]>('/jobs', { params: { jobType, limit } }),
}
