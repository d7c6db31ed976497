/*
 * Maps error codes about binding a QQ account or group to the Chinese texts shown for them.
 */
import type { ErrorTexts } from '@/lib/requests/errors'

export const QQ_BOT_TEXTS: ErrorTexts = {
  'qq-personal-disabled': '个人打卡未启用，请联系管理员',
  'qq-personal-already-bound': '已绑定 QQ，请先解绑',
  'qq-personal-binding-conflict': '该 QQ 或账户已绑定，请先在原账户解绑',
  'invalid-personal-binding-code': '绑定码已失效，请重新生成',
  'qq-group-authorization-invalid': '群授权失效，请联系团队管理员',
  'qq-team-membership-required': '请先加入该群绑定的团队',
}
