import { watch } from 'vue'
import { jobApi } from '@/lib/api/jobs'
import { emitAiHarnessEvent, isHarnessOn } from '@/lib/coach/harness'
import { dataOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'

/** The coach puts an analysis into his own words, so a recording also includes the analysis itself. */
export function useRecordedAnalysis(jobId: string | null, isMade: () => boolean) {
  const { data } = useRead(
    () => ['coach', 'job-analysis', jobId],
    async () => {
      const { resultId } = await dataOf(jobApi.getJobResult(jobId!))
      return jobApi.getTrainingAnalysis(resultId!)
    },
    { when: () => jobId !== null && isMade() && isHarnessOn() },
  )
  watch(data, (analysis) => {
    if (!analysis) return
    const { id: analysisId, analysisResultJson } = analysis
    emitAiHarnessEvent('training_analysis_result_loaded', { jobId, analysisId, analysisResultJson })
  })
}
