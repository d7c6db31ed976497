/*
 * Pins down the short texts of a conversation and a few decisions about typed text, mostly as
 * tables of inputs and exact results. The cases are independent of each other and share just the
 * `message` helper. Where a result depends on the present time, that time is passed in, so no
 * clock has to be faked.
 */
import { expect, test } from 'vitest'
import type { DirectMessage, ForwardCard } from '@/lib/api/talk'
import { coachMentionQuestion, mayMeanCoach } from './coach-mention'
import { highlightSegments } from './highlight'
import {
  answerPreviewText,
  directMessagePreview,
  fileSizeText,
  forwardPreviewText,
  runInviteWhenText,
} from './message-texts'
import { chatDistanceText } from './quantities'
import { isBlockedFileName } from './rules'

/**
 * The cast lets a case name just the fields that matter to it. Unless it says otherwise, the
 * message is the other person's.
 */
const message = (kind: DirectMessage['kind'], more: Partial<DirectMessage> = {}) =>
  ({ kind, mine: false, ...more }) as DirectMessage

// A voice message shows its length if it is known: 75,000 ms are 1′15″. 8.04 km become 8, and a
// withdrawn message must not reveal its body.
test.each([
  [message('TEXT', { mine: true, body: '明早见' }), '你：明早见'],
  [message('VOICE', { mine: true, attachments: [{ id: 1, mediaType: 'AUDIO' }] }), '你：[语音]'],
  [message('VOICE', { attachments: [{ id: 1, mediaType: 'AUDIO', durationMs: 75_000 }] }), '[语音] 1′15″'],
  [message('POKE', { mine: true }), '你拍了拍对方'],
  [
    message('MEDIA', { body: '鞋', attachments: [1, 2].map((id) => ({ id, mediaType: 'VIDEO' })) }),
    '[2 个视频] 鞋',
  ],
  [
    message('ACTIVITY', { activity: { activityId: 1, distanceKm: 8.04 } }),
    '分享了一次训练 · 一次训练 · 8 公里',
  ],
  [message('TEXT', { body: '秘密', deleted: true }), '对方撤回了一条消息'],
])('in lists, the message %j is described as “%s”', (message, line) =>
  expect(directMessagePreview(message)).toBe(line),
)

test('the preview of the coach’s answer has his words, but no Markdown and no markers', () => {
  // The markers for doing and stopping keep their words, while the source marker vanishes whole.
  // The bold marks leave a space before the full stop, and the blank line shrinks to one space.
  const answer = '**别停**。\n\n[做：慢跑 20 分钟]，[停：疼就停]。[资料：跑步医学]'
  expect(answerPreviewText(answer)).toBe('别停 。 慢跑 20 分钟，疼就停。')
})

test('the preview of a forwarded message is cut after 60 characters', () => {
  const card = (body: string): ForwardCard => ({ kind: 'TEXT', body })
  // The limit from both sides: 60 characters stay whole, the 61st is replaced by an ellipsis, and
  // the prefix doesn't count.
  expect(forwardPreviewText(card('字'.repeat(60)))).toBe(`[转发] ${'字'.repeat(60)}`)
  expect(forwardPreviewText(card('字'.repeat(61)))).toBe(`[转发] ${'字'.repeat(60)}…`)
})

// The 24th is a Thursday. Monday the 28th is four days ahead and Monday the 21st three days back,
// so both get a weekday; 3 January is ten days ahead and gets a date. The spaces around the place
// are trimmed.
test.each([
  ['2026-12-24T07:05:00+08:00', '今天 07:05 · 南门'],
  ['2026-12-25T07:05:00+08:00', '明天 07:05 · 南门'],
  ['2026-12-28T07:05:00+08:00', '周一 07:05 · 南门'],
  ['2027-01-03T07:05:00+08:00', '1月3日 07:05 · 南门'],
  ['2026-12-23T07:05:00+08:00', '昨天 07:05 · 南门'],
  ['2026-12-21T07:05:00+08:00', '周一 07:05 · 南门'],
])('on 24 December, an invitation for %s reads “%s”', (inviteAt, text) =>
  expect(
    runInviteWhenText({ inviteAt, invitePlace: ' 南门 ' }, Date.parse('2026-12-24T06:00:00+08:00')),
  ).toBe(text),
)

test('distances and file sizes are rounded and have a fitting unit', () => {
  expect([0.4, 1.04, 12.44].map(chatDistanceText)).toEqual(['400 米', '1 公里', '12.4 公里'])
  // 1023 bytes are just below the first KB, and 1536 bytes are 1.5 KB, rounded to 2. Of the two
  // sizes in MB, the smaller keeps a decimal.
  expect([1023, 1536, 5 * 2 ** 20, 10 * 2 ** 20].map(fileSizeText)).toEqual([
    '1023 B',
    '2 KB',
    '5.0 MB',
    '10 MB',
  ])
})

test.each([
  ['@ai 今天怎么练', '今天怎么练'],
  ['@Orv 教练 今天怎么练', '今天怎么练'],
  ['大家好 @Orv教练，膝盖疼怎么办', '大家好 ，膝盖疼怎么办'],
  ['@Orv教练', ''],
  ['a@ai 今天', null],
  ['@教练们 明天几点', null],
])('the question to the coach in "%s" is %j', (text, question) =>
  expect(coachMentionQuestion(text)).toBe(question),
)

test('the coach is offered while his name is typed', () => {
  // Nothing typed yet also offers him, and so does his name with more text behind it.
  expect(['', 'j', 'Orv', 'orv教练你', 'zhang'].map(mayMeanCoach)).toEqual([true, true, true, true, false])
})

test('a file that could run as a program is blocked, also with capitals or spaces in its name', () => {
  // The last extension decides, so `a.exe.txt` passes; a name without an extension passes too.
  expect(['跑.APK', 'plan.pdf', 'run.sh ', 'README', 'a.exe.txt'].map(isBlockedFileName)).toEqual([
    true,
    false,
    true,
    false,
    false,
  ])
})

test('a search marks every hit, in upper and lower case, and leaves the text unchanged', () => {
  // The segments include the text between hits, hence the filter. Markup in a message stays
  // ordinary text.
  expect(highlightSegments('Run, run!', 'RUN').filter(({ isHit }) => isHit)).toHaveLength(2)
  expect(highlightSegments('<b>跑</b>', '跑').map(({ text }) => text)).toEqual(['<b>', '跑', '</b>'])
})
