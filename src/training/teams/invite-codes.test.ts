/*
 * Checks that `parseInviteCode` finds a code in links, messages and loose text, including both
 * wordings that `buildTeamInviteMessage` writes.
 */
import { expect, test } from 'vitest'
import { buildTeamInviteMessage, formatInviteCode, parseInviteCode } from './invite-codes'

const message = (plainNames: boolean) =>
  buildTeamInviteMessage({ teamName: '晨跑团', code: 'ABCDEFGH', link: 'L', plainNames })

// Nine signs in a row yield nothing rather than their first eight, because a letter or digit may
// not touch the code on either side.
test.each([
  ['abcd-efgh', 'ABCDEFGH'],
  [' ab cd ef gh ', 'ABCDEFGH'],
  ['https://strivon.example/app/join?x=1&code=ABCD-EFGH', 'ABCDEFGH'],
  [message(true), 'ABCDEFGH'],
  [message(false), 'ABCDEFGH'],
  ['群里说的 WXYZ 2345，快来', 'WXYZ2345'],
  ['邀请码：abcd efgh 今晚有效', 'ABCDEFGH'],
  ['ABCDEFG1', ''],
  ['ABCDEFGO', ''],
  ['ABCDEFGHJ', ''],
  ['XABCD-EFGH', ''],
  ['', ''],
])('the invite code in "%s" is "%s"', (text, code) => {
  expect(parseInviteCode(text)).toBe(code)
})

test('codes are written in two halves, and invitations explain themed words', () => {
  expect([formatInviteCode('ab cd efgh'), formatInviteCode('ABCD EFG1')]).toEqual(['ABCD-EFGH', 'ABCD EFG1'])
  expect(message(true)).toBe(
    '邀请你加入 Strivon 团队「晨跑团」。\n点开链接加入：L\n或在 Strivon 的「群组」页点「用邀请码加入」，输入邀请码：ABCD-EFGH',
  )
  // `[^]*` also crosses line breaks: the team is named in the first line, the page in the third.
  expect(message(false)).toMatch(/门派（团队）「晨跑团」[^]*「江湖」页（群组）点/)
})
