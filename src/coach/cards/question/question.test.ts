/*
 * Sends made-up tool results through the real reading code, then checks the card, the message and
 * the summary that come out. A card travels as JSON text through `readToolResult` into
 * `readQuestionCard`, so each case covers the parsing as well as the function it names. The tests
 * for refused cards and shown kinds come first; the later ones build drafts or a stored answer for
 * a card that was read the same way.
 */
import { expect, test } from 'vitest'
import { readToolResult } from '../../process/tool-result'
import { buildAnswer, emptyDraft, firstUnanswered, missingText, splitLabel, summaryOf } from './answers'
import { isAnsweredByOnePress, readQuestionCard } from './question-card'

const options = (...ids: string[]) => ids.map((id) => ({ id, label: `${id}!` }))
const run = { id: 'run', label: '怎么跑？', type: 'SINGLE', options: options('easy', 'rest') }
const CARD = { status: 'asked', cardId: 'c1', kind: 'FORM', questions: [run] }
/**
 * `change` replaces whole fields of `CARD`: a new `questions` list isn't merged with the old one.
 */
const read = (change: object = {}, tool = 'askAthlete') =>
  readQuestionCard(readToolResult(JSON.stringify({ ...CARD, ...change })), tool)

// Each row spoils one condition and leaves the rest valid. One unreadable question refuses the
// whole card, since the runner couldn't answer it. In the row without valid options, one has no
// label and the other is no object, so none is left. The scale has no `min`, which becomes 0, and
// its range is far above the 20 steps allowed.
test.each<[string, object, string?]>([
  ['the result of another tool', {}, 'rememberFact'],
  ['a draft that wasn’t asked yet', { status: 'draft' }],
  ['a card of an unknown kind', { kind: 'QUIZ' }],
  ['a card without questions', { questions: [] }],
  ['a card with one question of an unknown type', { questions: [run, { ...run, type: 'DATE' }] }],
  ['a choice without valid options', { questions: [{ ...run, options: [{ id: 'x' }, 7] }] }],
  ['a scale with a billion steps', { questions: [{ ...run, type: 'SCALE', max: 1e9 }] }],
])('the coach’s questions aren’t shown for %s', (_, change, tool) => {
  expect(read(change, tool)).toBeNull()
})

const yesNo = { ...run, options: options('yes', 'no') }
// A confirmation needs options with the ids `yes` and `no`, otherwise it becomes a choice. The
// `FORM` row with `run` keeps its kind although one press answers it.
test.each([
  ['CONFIRM', [yesNo], 'CONFIRM', true],
  ['CONFIRM', [run], 'CHOICE', true],
  ['CHOICE', [run], 'CHOICE', true],
  // One press would leave the second question unanswered.
  ['CHOICE', [run, run], 'FORM', false],
  ['CONFIRM', [{ ...run, type: 'TEXT' }], 'FORM', false],
  ['FORM', [run], 'FORM', true],
  ['FORM', [{ ...run, allowOther: true }], 'FORM', false],
])('questions sent as %s with %j are shown as %s', (kind, questions, shown, byOnePress) => {
  const card = read({ kind, questions })!
  expect([card.kind, isAnsweredByOnePress(card)]).toEqual([shown, byOnePress])
})

test('the runner’s answers become one message, in the order of the questions', () => {
  const card = read({
    questions: [
      { id: 'pain', label: '疼几分？', type: 'SCALE' },
      { ...run, id: 'can', label: '能做什么', type: 'MULTI', options: options('a', 'b'), allowOther: true },
      { id: 'since', label: '从哪天起：', type: 'TEXT' },
    ],
  })!
  // A value of 0 is an answer, while 'other' with only spaces isn't. `b` is pressed before `a` to
  // show that the options' own order wins.
  const drafts = {
    pain: { ...emptyDraft(), value: 0 },
    can: { ...emptyDraft(), optionIds: ['b', 'other', 'a'], other: '  ' },
    since: { ...emptyDraft(), text: ' 上周\n三 ' },
  }
  expect(missingText(firstUnanswered(card, drafts)!)).toBe('还差「能做什么」没选')
  expect(buildAnswer(card, drafts)).toBeNull()
  // The same drafts are now complete, because this was the only gap.
  drafts.can.other = ' 椭圆  机'
  expect(buildAnswer(card, drafts)).toMatchObject({
    text: '疼几分：0 分\n能做什么：a!、b!、椭圆 机\n从哪天起：上周 三',
    formAnswer: {
      cardId: 'c1',
      answers: [{ value: 0 }, { optionIds: ['a', 'b', 'other'], other: '椭圆 机' }, { text: '上周 三' }],
    },
  })
})

const consent = { kind: 'CONFIRM', purpose: 'READ_TRAINING', questions: [yesNo] }
test.each<[object, string | null, boolean, string]>([
  [consent, 'yes', true, '已同意 · 这段对话里教练可以看你的训练'],
  [consent, null, false, '没有结合训练看'],
  [{ kind: 'CONFIRM', questions: [yesNo] }, 'no', false, 'no!'],
  [{ kind: 'CHOICE' }, 'rest', true, '选了「rest!」'],
  [{ kind: 'CHOICE' }, null, false, '跳过了'],
  [{ questions: [run, run] }, 'rest', true, '教练问了两件事 · 已回答'],
  [{ questions: [run, run] }, null, false, '教练问了两件事 · 跳过了'],
])(
  'for a card with %j and the answer %s, isDone is %s and the summary is “%s”',
  (change, optionId, isDone, text) => {
    // Forms are summed up by the number of questions alone, so one entry is enough for two of
    // them.
    const entry = { questionId: 'run', optionIds: [optionId!], other: null, value: null, text: null }
    const answer = optionId ? { cardId: 'c1', kind: null, purpose: null, answers: [entry] } : null
    expect(summaryOf(read(change)!, answer)).toEqual({ isDone, text })
  },
)

test('a figure at the end of a label is split off, so that it can be shown smaller', () => {
  expect(splitLabel('轻松跑 5:10–5:40')).toEqual({ main: '轻松跑', figure: '5:10–5:40' })
  expect(splitLabel('先歇 3 天')).toEqual({ main: '先歇 3 天', figure: null })
})
