/*
 * Checks which text a failure gets from the table for planned sessions and from the one for
 * activities, whether the reason comes as a business code, an HTTP status or an error class.
 */
import { expect, test } from 'vitest'
import { resolveErrorText } from '@/lib/requests/errors'
import { AuthExpiredError, RefusedError } from '@/lib/requests/http'
import { RequestError } from '@/lib/requests/request-error'
import { ACTIVITY_CHANGE_TEXTS, CHANGE_FAILED_TEXT, PLAN_CHANGE_TEXTS } from './schedule-errors'

const refused = (msg?: string) => ({ code: 500, msg, data: null })
const failed = (status: number, msg?: string) =>
  new RequestError('refused', `http-${status}`, { status, body: { msg } })

// The first code is known only for activities, so plans show the general text with the code.
// `toString` must not match an inherited property, and 409 has no entry.
test.each([
  [
    refused('merge-activities-overlap'),
    '操作失败，请稍后重试（merge-activities-overlap）',
    '时间有重叠，不能合并',
  ],
  [new RefusedError('invalid-request'), '参数无效', '参数无效'],
  [failed(403), '无权操作', '无权操作'],
  [failed(403, 'toString'), '无权操作', '无权操作'],
  [failed(409), '操作失败，请稍后重试', '操作失败，请稍后重试'],
  [new AuthExpiredError(), '登录已过期，请重新登录', '登录已过期，请重新登录'],
])(
  'the failure %o is explained as “%s” for a planned session, and as “%s” for an activity',
  (failure, ofPlan, ofActivity) => {
    const texts = [PLAN_CHANGE_TEXTS, ACTIVITY_CHANGE_TEXTS]
    expect(texts.map((table) => resolveErrorText(failure, CHANGE_FAILED_TEXT, table))).toEqual([
      ofPlan,
      ofActivity,
    ])
  },
)
