import type { ErrorTexts } from '../requests/errors'

/** Error texts for accounts. If a code also has a shared text, the one here is shown. */

const SERVER_FAILED = '服务器内部错误'

export const LOGIN_ERROR_TEXTS: ErrorTexts = {
  'user-not-found': '账号不存在，请检查用户名或邮箱',
  'password-incorrect': '账号或密码不正确',
  'authentication-rate-limited': '尝试次数过多，请稍后重试',
}

export const ACCOUNT_ERROR_TEXTS: ErrorTexts = {
  500: SERVER_FAILED,
  'email-duplicated': '该邮箱已被注册',
  'user-not-found': '该邮箱未注册',
  'verification-code-cooldown': '发送过于频繁，请稍后重试',
  'verification-code-hourly-limit': '发送已达上限，请稍后再试',
  'invalid-code': '验证码错误，请重试',
  'code-expired': '验证码已过期，请重新获取',
  'too-many-attempts': '尝试次数过多，请重新获取',
  'verification-code-required': '请填写邮箱验证码',
  'email-send-failed': '邮件发送失败，请重试',
}

/** For requests about the runner's own record. */
export const RECORD_ERROR_TEXTS: ErrorTexts = { 400: '请求参数错误', 404: '用户不存在', 500: SERVER_FAILED }
