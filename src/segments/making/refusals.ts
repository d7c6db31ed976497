import type { ErrorTexts } from '@/lib/requests/errors'

/** Refusals of a new segment that have their own text */
export const MAKING_REFUSALS: ErrorTexts = {
  'segment-in-privacy-zone': '起终点在隐私区内，不可公开',
  'segment-private-source-not-allowed': '最近一次记录仅自己可见，不可公开',
  'segment-creation-limit': '自建赛段已达 20 条上限',
}
