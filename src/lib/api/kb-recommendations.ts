import { get, post, upload, wrapInEnvelope } from '../requests/requests'
import { readList } from './forms'

/** A source that the runner has suggested for the coach's knowledge base */
export interface KbRecommendation {
  id: number
  label: string
  status: 'SUBMITTED' | 'DUPLICATE' | 'REJECTED'
  /** Why it was rejected */
  message?: string | null
}

/** The service may read the whole page or book before it answers. */
const FETCHED = { timeout: 90_000 }

export const kbRecommendApi = {
  link: (url: string, note: string) =>
    wrapInEnvelope<KbRecommendation | null>(
      post('/kb/recommendations/link', { url, note: note || null }, FETCHED),
    ),
  file(file: File, note: string) {
    const form = new FormData()
    form.append('file', file, file.name)
    if (note) form.append('note', note)
    return upload<KbRecommendation | null>('/kb/recommendations/file', form, { timeout: 120_000 })
  },
  upload: (uploadId: number, note: string) =>
    wrapInEnvelope<KbRecommendation | null>(
      post('/kb/recommendations/upload', { uploadId, note: note || null }, FETCHED),
    ),
  mine: () => readList<KbRecommendation>(wrapInEnvelope(get('/kb/recommendations'))),
}
