/*
 * Checks what becomes of an answer's raw text when it is split, streamed or copied, and which
 * picture a question suggests.
 */
import { expect, test } from 'vitest'
import { textToCopy } from './actions/copied-text'
import { extractFollowUpQuestions, streamedBody } from '@/lib/coach/next-questions'
import { visualIntentOf } from './visual-intents'

/**
 * Mixes a numbered, a bulleted and a bold question, whose marks must all be gone from the result.
 */
const ANSWER = '先歇两天。\n\n## 可以接着问：\n1. 膝盖怎么办\n• **还能骑车吗**'

// At most three questions are kept, and one of 61 characters is skipped. If a sentence follows the
// list, the whole text stays an answer.
test.each([
  [ANSWER, '先歇两天。', ['膝盖怎么办', '还能骑车吗']],
  [`${ANSWER}\n- 三\n- 四`, '先歇两天。', ['膝盖怎么办', '还能骑车吗', '三']],
  [`可以接着问\n- ${'长'.repeat(61)}\n- 短`, '', ['短']],
  ['可以接着问\n- 一\n再说一句', '可以接着问\n- 一\n再说一句', []],
  ['今天可以接着问我', '今天可以接着问我', []],
])(
  'an answer is split into its text and its suggested questions, if it has any: %j',
  (text, body, questions) => {
    expect(extractFollowUpQuestions(text)).toEqual({ body, questions })
  },
)

test('while an answer is streamed, no part of its suggested questions is shown', () => {
  // Index `end` holds the first `end + 1` characters, so the slice starts with the text up to 可以.
  // The heading must be hidden from its second character on.
  const shown = Array.from(ANSWER, (_, end) => streamedBody(ANSWER.slice(0, end + 1)).trim())
  expect(new Set(shown.slice('先歇两天。\n\n## 可'.length))).toEqual(new Set(['先歇两天。']))
})

test('a copied answer has no charts, no references that lead nowhere, and no marks for what to do or stop', () => {
  const text = `[做：**先歇** 两天]，见[这里](https://race.example)。

![图](/app/training-chart-7?wide "负荷")

![](sketch) [第一周](week1)

[停：一步都别跑](https://x.example)`
  expect(textToCopy(text)).toBe(
    '**先歇** 两天，见[这里](https://race.example)。\n\n \n\n[停：一步都别跑](https://x.example)',
  )
})

// The first two questions share 练多了; mentioning sleep tips the choice to `readiness`.
test.each([
  ['我是不是练多了', 'form_forecast'],
  ['睡眠不好，是不是练多了', 'readiness'],
  ['半马从哪公里开始掉？复盘一下半马', 'race_debrief'],
  ['昨天的课最后一组心率降不下来', 'session_anatomy'],
  ['最近有没有变强', 'capability_curve'],
  ['这节课「长距离」该怎么跑、要注意什么。这节课**还没跑**', undefined],
  ['我上次训练是 11 月 1 日。请生成可应用到日历的计划草案', undefined],
  ['画张图看看：今天恢复得怎么样', undefined],
  ['跑前吃什么', undefined],
])('the picture suggested for the question “%s” is %s (undefined: none)', (question, id) => {
  expect(visualIntentOf(question)?.id).toBe(id)
})
