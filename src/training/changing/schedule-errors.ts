/*
 * Maps the codes with which the service refuses a change to the texts shown to the runner. Two
 * tables hold the reasons for sessions and for activities; each is combined with general texts
 * keyed by status, giving the tables that the write operations pass on.
 */
import type { ErrorTexts } from '@/lib/requests/errors'

/** Why a change of training was refused. */

export const SCHEDULE_ERROR_TEXTS: ErrorTexts = {
  'invalid-request': '参数无效',
  'cannot-update-historical-trainset': '不能修改历史训练计划',
  'cannot-update-today-having-result': '今日已有训练数据，不能修改',
  'trainset-not-found': '训练套装不存在',
}

export const TRAIN_RESULT_ERROR_TEXTS: ErrorTexts = {
  'distance-correction-mode-conflict': '请先撤销当前距离校正再切换',
  'total-distance-no-baseline': '没有可校正的原始距离',
  'total-distance-unacknowledged': '请先确认真实总距离',
  'invalid-request': '参数无效',
  'train-result-not-found': '训练记录不存在',
  'invalid-visibility': '可见性无效',
  'merge-activities-need-two': '至少选两条才能合并',
  'merge-activities-too-many': '最多合并 6 条',
  'merge-activities-manual': '手动记录不能合并',
  'merge-activities-need-series': '无逐秒数据，不能合并',
  'merge-activities-sport-mismatch': '运动类型不同，不能合并',
  'merge-activities-overlap': '时间有重叠，不能合并',
  'merge-activities-gap-too-long': '间隔超 3 小时，不能合并',
  'merge-activities-corrected': '含已校正记录，请先撤销校正',
  'train-result-not-merged': '非合并训练',
  'trim-activity-manual': '手动记录不能裁剪',
  'trim-activity-need-series': '无逐秒数据，不能裁剪',
  'trim-activity-corrected': '已校正记录，请先撤销校正',
  'trim-range-invalid': '裁剪范围无效，请重选',
  'trim-range-nothing': '未裁剪任何片段',
  'trim-range-too-short': '裁剪后不足 1 分钟',
  'train-result-not-trimmed': '未裁剪过',
}

/** For failures about which nothing more is known */
export const CHANGE_FAILED_TEXT = '操作失败，请稍后重试'
/**
 * The `*` entry covers codes without a text of their own and puts the code in place of `{code}`,
 * so an unknown reason can still be reported.
 */
const ANY_CHANGE_TEXTS: ErrorTexts = {
  400: '参数错误',
  402: '当前状态不允许操作',
  403: '无权操作',
  404: '数据不存在',
  500: '服务器错误，请稍后重试',
  '*': `${CHANGE_FAILED_TEXT}（{code}）`,
}

/**
 * The specific table is spread last, so its text would win if both had the same key.
 */
export const PLAN_CHANGE_TEXTS: ErrorTexts = { ...ANY_CHANGE_TEXTS, ...SCHEDULE_ERROR_TEXTS }
export const ACTIVITY_CHANGE_TEXTS: ErrorTexts = { ...ANY_CHANGE_TEXTS, ...TRAIN_RESULT_ERROR_TEXTS }
