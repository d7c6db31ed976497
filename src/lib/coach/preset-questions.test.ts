/*
 * Runs the questions that the app's own builders produce through `displayedQuestion` and expects
 * the short text of the button. Rewording a builder so that no pattern in LONG_QUESTIONS fits any
 * more makes its row fail here.
 */
import { expect, test } from 'vitest'
import { restartPlanPrompt } from '@/training/stamina/no-score'
import { sessionInPlanQuestion, sessionQuestion } from '@/training/plan/words'
import { activityAnalysisPrompt, weeklyPlanPrompt } from '@/home/today/questions'
import { displayedQuestion } from './preset-questions'

const week = { dateFrom: '2026-12-21', dateTo: '2026-12-27' }
const run = { trainResult: { id: 7, userId: 1, date: '2026-12-25T18:45:04+08:00', name: '晨跑' } }
const session = { purpose: 'easy', activityType: 'RUN' }

test.each<[pressed: string, question: string]>([
  ['复盘这次训练', activityAnalysisPrompt(run)],
  ['复盘这次训练', activityAnalysisPrompt({ ...run, summary: { completePercentage: 92 } })],
  ['帮我排一周', weeklyPlanPrompt(week)],
  ['帮我排一周恢复训练', restartPlanPrompt('2026-12-01', '2026-12-25')],
  ['「长距离」怎么跑？', sessionQuestion(session, '2026-12-27', '长距离', true)],
  ['「长距离」怎么练？', sessionInPlanQuestion(session, '2026-12-27', '长距离')],
  [
    '下周按地点排',
    '这周我的课：周三间歇在体育场。帮我想想下周每节课在哪做比较合适——只从我跑过、去过的地方里挑，课的内容和量不用动。',
  ],
  // A question that the runner typed isn't shortened.
  ['这周我的课：周三间歇，周日长距离。帮我看看', '这周我的课：周三间歇，周日长距离。帮我看看\n'],
])('a question sent to the coach is shown to the runner as "%s"', (pressed, question) => {
  // The last row starts like the 下周按地点排 question but lacks 只从我跑过、去过的地方里挑, so no pattern matches
  // and only its trailing newline is trimmed.
  expect(displayedQuestion(question)).toBe(pressed)
})
