/*
 * Pins the Chinese text that a runner reads for a failure, whether it arrives as an envelope, a
 * failed request or a bare code. The rows fix the order of sources in `resolveErrorText`: conflict
 * details, the caller's texts, the shared tables, Chinese from the service, the status, the
 * transport and at last the fallback. `planFormErrorText` is checked likewise for plans, with a
 * flag beside the message.
 */
import { expect, test, vi } from 'vitest'
import { RefusedError } from './envelope'
import { resolveErrorText } from './errors'
import { RequestError } from './request-error'
import { planFormErrorText } from '@/plans/making/plan-errors'

const refusal = (msg: string) => ({ code: 400, msg, data: null })
const answered = (status: number, body?: unknown) =>
  new RequestError('refused', `http-${status}`, { status, body })
const conflict = (fields: object) => answered(409, { code: 'CONSTRAINT_CONFLICT', ...fields })

// A suggestion that isn't Chinese is left out, and `。` is added only if the message has no closing
// mark of its own. `constructor` must give the fallback: a plain lookup would find the property
// that every object inherits, so the tables are asked for own keys.
test.each<[expected: string, error: unknown, texts?: Record<string, string>]>([
  ['团队不存在', refusal('team-not-found')],
  ['团队不存在', answered(404, refusal(' team-not-found '))],
  ['已不在该团队内', refusal('team-not-found'), { 'team-not-found': '已不在该团队内' }],
  ['膝伤未愈', refusal('generated-plan-blocked-by-governance: 膝伤未愈')],
  ['当前伤病/疲劳风险偏高，先按评估建议调整后再排课', refusal('generated-plan-blocked-by-governance:')],
  ['每周最多五练。建议：去掉周三', conflict({ message: '每周最多五练', suggestions: ['去掉周三'] })],
  [
    '每周最多五练！建议：去掉周三',
    conflict({ data: { message: '每周最多五练！', suggestions: ['去掉周三'] } }),
  ],
  [
    '每周最多五练。建议：去掉周三',
    new RefusedError('CONSTRAINT_CONFLICT', { message: '每周最多五练', suggestions: ['去掉周三'] }),
  ],
  ['每周最多五练', conflict({ message: '每周最多五练', suggestions: ['drop Wednesday'] })],
  ['训练约束存在冲突，请调整星期或每日练次设置后重试', conflict({ message: 'five at most' })],
  ['今天先到这里', refusal('今天先到这里')],
  ['加载失败', answered(500, { msg: 'Something broke.' })],
  ['应用正在升级，请稍后重试。', answered(503)],
  ['网络不可用，请恢复连接后重试', new RequestError('network')],
  ['请求超时，请稍后重试', new RequestError('timeout')],
  ['文件太大了，换一个小一点的试试', answered(413)],
  ['请少选几个', answered(413), { 413: '请少选几个' }],
  ['加载失败', 'constructor'],
  ['加载失败', null],
])('a failure is shown to the runner as "%s"', (expected, error, texts) => {
  expect(resolveErrorText(error, '加载失败', texts)).toBe(expected)
})

test('a code without a text is logged for the developer, not shown to the runner', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // `moon-too-far` has the shape of a code but is in no table, and no `*` text is passed, so the
  // fallback is shown.
  expect(resolveErrorText(refusal('moon-too-far'), '加载失败')).toBe('加载失败')
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('moon-too-far'))
})

// The code may sit in `errorCode`, in brackets within a longer detail, or in a JSON string, where
// the week's issue wins over the outer `job-not-found`. JSON that breaks off gives the fallback.
test.each<[message: string, isUserConflict: boolean, error: unknown]>([
  ['请先填写训练档案', true, 'athlete-profile-not-completed'],
  ['你已经有一份课表在排了，排好会通知你', false, { errorCode: 'plan-skeleton-already-running' }],
  ['请先选择比赛项目', true, { details: [{ msg: 'Value error, [race-project-required] missing' }] }],
  [
    '固定强度日必须包含在可用训练日内，请回到第 2 步把对应星期也勾为可练日',
    true,
    JSON.stringify({
      code: 'job-not-found',
      details: { week_issues: [{ code: 'quality-weekdays-outside-available' }] },
    }),
  ],
  ['周三和周四太近', true, { code: 'CONSTRAINT_CONFLICT', message: '周三和周四太近' }],
  ['没排成', false, '{"code": '],
])('a plan that couldn’t be made is reported with "%s"', (message, isUserConflict, error) => {
  expect(planFormErrorText(error, '没排成')).toEqual({ message, isUserConflict })
})
