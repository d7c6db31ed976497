/*
 * Holds two tables from error codes to Chinese texts, one for changes to the login and one for
 * binding a QQ number. Several codes occur in both, some with different wording, so a text changed
 * in one table stays as it was in the other.
 */
import type { ErrorTexts } from '@/lib/requests/errors'

export const LOGIN_CHANGE_TEXTS: ErrorTexts = {
  500: '服务器内部错误',
  'invalid-password': '新密码需 8-128 位',
  'email-already-verified': '邮箱已验证',
  'verification-code-cooldown': '发送过于频繁，请稍后重试',
  'verification-code-hourly-limit': '发送已达上限，请稍后再试',
  'invalid-code': '验证码错误',
  'code-expired': '验证码已过期',
  'too-many-attempts': '尝试过多，请重新获取',
  'email-send-failed': '邮件发送失败',
}

export const QQ_BINDING_TEXTS: ErrorTexts = {
  'password-incorrect': '密码不正确，请重进安全设置',
  'invalid-qq-number': '请输入 5–12 位 QQ 号（首位非 0）',
  'qq-number-occupied': '该 QQ 号已被绑定',
  'qq-number-unchanged': '已绑定该 QQ 号',
  'verification-code-cooldown': '发送过于频繁，请稍后重试',
  'verification-code-hourly-limit': '本小时发送已达上限',
  'verification-code-required': '请输入验证码',
  'invalid-code': '验证码无效，请核对后重试',
  'code-expired': '验证码已过期',
  'too-many-attempts': '错误次数过多，请重新获取',
  'email-send-failed': '邮件发送失败',
}
