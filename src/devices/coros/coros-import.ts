/*
 * Supplies what views need around sending COROS training: a reactive readiness flag, labels for
 * the import states, and texts for results and error codes. Only the flag reads from the service;
 * the rest maps given values to fixed ones.
 */
import { computed } from 'vue'
import { corosApi, type CorosImportState, type CorosWorkoutSendResult } from '@/lib/api/coros'
import type { ErrorTexts } from '@/lib/requests/errors'
import { backgroundOptions } from '@/lib/requests/requests'
import { useBinding } from '../binding-reads'

/** For all views that send training to a COROS watch */

/** Whether training can be sent to the runner's watch; false until that is known. Call it in a component's setup. */
export function loadCorosOAuthReady() {
  const { data: session } = useBinding('coros', () => corosApi.getSessionStatus(backgroundOptions))
  return computed(() => {
    // Without an answer the empty object leaves all three undefined, so the result is false. A
    // missing needsReauth doesn't block, but a missing authMode does.
    const { connected, authMode, needsReauth } = session.value ?? {}
    return connected === true && authMode === 'OAUTH' && needsReauth !== true
  })
}

export const COROS_IMPORT_STATUS_LABELS: Record<CorosImportState, string> = {
  pending: '未导入',
  queued: '排队中',
  sending: '正在导',
  sent: '已导入',
  already: '高驰里已有',
  skipped: '跳过',
  failed: '没导进去',
}

export const isCorosImportLanded = (state: CorosImportState) => state === 'sent' || state === 'already'

export function corosSendResultText({ alreadyThere, onCalendar }: CorosWorkoutSendResult) {
  // Has to come first: with alreadyThere true and onCalendar false, the session still counts as
  // landed.
  if (alreadyThere) return { landed: true, text: '高驰日历已有该课，未重复发送' }
  // Only an explicit false fails; an undefined onCalendar goes on to the success below.
  if (onCalendar === false) return { landed: false, text: '高驰已接收，但日历暂未查到，可重试' }
  return { landed: true, text: '已发到高驰训练日历' }
}

export const COROS_IMPORT_ERROR_TEXTS: ErrorTexts = {
  'coros-oauth-required': '请先到设备页完成高驰官方授权绑定',
  'coros-oauth-expired': '高驰授权已失效，请到设备页重新授权',
  'coros-draft-expired': '草稿已过期，请让Orv教练重新生成',
  'coros-draft-date-passed': '课程日期已过，请让Orv教练改期重拟',
  'coros-draft-not-yours': '仅本人可发送该课程卡',
  'coros-draft-invalid': '课程卡内容异常，请让Orv教练重拟',
  'coros-send-failed': '高驰未接收，请让Orv教练调整格式后重拟',
  'coros-import-running': '正在导入中，请稍候',
  'coros-import-nothing': '该时段暂无可导入课程',
  'ai-consent-required': '导入需 AI 转换课程格式，请先同意 AI 数据处理',
}
