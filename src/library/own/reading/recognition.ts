/*
 * Fetches the recognised text of one scanned page and divides such text into paragraphs and
 * tables. `recognizePage` doesn't check for consent itself, so callers await
 * `ensureRecognitionConsent` first.
 */
import { useAiConsent } from '@/lib/account/consent'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { RefusedError, unwrapEnvelope } from '@/lib/requests/envelope'

/** Recognises the text of scanned pages */

export const RECOGNITION_ERROR_TEXTS = {
  'ai-consent-required': '请先同意 AI 数据处理',
  'page-recognize-failed': '识别失败，请稍后重试',
  'page-not-found': '页面不存在',
}

export async function recognizePage(uploadId: number, page: number) {
  const answer = unwrapEnvelope(await libraryUploadApi.recognizePage(uploadId, page))
  const text = answer.data?.text
  // An empty text counts as a failure, so callers that get an answer have text to show.
  if (!text) throw new RefusedError('page-recognize-failed')
  return { ...answer, data: text }
}

export const ensureRecognitionConsent = () => useAiConsent().ensureAiConsent()

/** A part of a recognised page: a paragraph, or a table */
export type PageBlock = { text: string } | { rows: string[][] }

/**
 * Matches the row under a table's header, such as `| --- | --- |`, which holds no content.
 */
const isSeparator = (line: string) => /^[|\-:\s]+$/.test(line)
const cellsOf = (line: string) =>
  line
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim())

export function pageBlocks(text: string): PageBlock[] {
  // Blocks are collected per part, so a blank line ends a paragraph or table.
  return text.split(/\n\s*\n/).flatMap((part) => {
    const blocks: PageBlock[] = []
    for (const line of part.split('\n').map((one) => one.trim())) {
      const last = blocks.at(-1)
      if (!line) continue
      if (!line.startsWith('|')) {
        // Joined without a space, because Chinese text has none at a line break.
        if (last && 'text' in last) last.text += line
        else blocks.push({ text: line })
      } else if (!isSeparator(line)) {
        if (last && 'rows' in last) last.rows.push(cellsOf(line))
        else blocks.push({ rows: [cellsOf(line)] })
      }
    }
    return blocks
  })
}
