/*
 * Checks that the names made for archives and single parts come out exactly as expected, including
 * the fallback words.
 */
import { expect, test } from 'vitest'
import { aiEvidenceZipName, sanitizeFileNamePart } from './file-names'

test.each([
  [123, '配速 训练：周六', 'abc', 'ai-evidence-chat-123-配速-训练-周六-abc.zip'],
  [null, '', 'abc', 'ai-evidence-chat-untitled-abc.zip'],
  ['../', '「」', null, 'ai-evidence-chat-..-untitled-trace.zip'],
])(
  'the evidence archive of the conversation %s with the title “%s” and the trace %s is named %s',
  (conversationId, conversationTitle, traceId, name) => {
    expect(aiEvidenceZipName({ conversationId, conversationTitle, traceId })).toBe(name)
  },
)

test('a long title is cut to 48 characters', () => {
  // The hyphens at the ends go before the cut, so one at position 48 stays.
  expect(sanitizeFileNamePart(`${'a'.repeat(47)} b`)).toBe(`${'a'.repeat(47)}-`)
})
