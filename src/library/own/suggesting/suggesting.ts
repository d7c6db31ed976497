/*
 * Turns the outcome of a suggestion into a sentence for the runner and prepares the note and
 * address that he types.
 */
import type { KbRecommendation } from '@/lib/api/kb-recommendations'

/** Texts and limits for suggestions to the knowledge base */

export function recommendationResultText({
  status,
  message,
}: Pick<KbRecommendation, 'status' | 'message'>): string {
  if (status === 'SUBMITTED') return '交上去了，管理员看过才会收进知识库'
  if (status === 'DUPLICATE') return '知识库里已经有这份了'
  // Any other status counts as refused; a missing or blank message gets the default reason.
  return `没交上：${message?.trim() || '知识库收不了'}`
}

export const SUGGESTING_ERROR_TEXTS = {
  'recommend-url-invalid': '要贴 http 或 https 开头的网址',
  'too-many-recommendations': '今天推荐得太多了，明天再来',
  'upload-not-found': '找不到这本书',
  'upload-not-ready': '这本书还在整理，整理好了再推荐',
}

const LONGEST_NOTE = 200
export const recommendationNote = (reason: string) => reason.trim().slice(0, LONGEST_NOTE)

/**
 * Ignores case and outer spaces, but refuses an address with a space inside.
 */
export const isWebAddress = (text: string) => /^https?:\/\/\S+$/i.test(text.trim())
