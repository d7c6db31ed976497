/*
 * Turns records that are already loaded into Chinese prompts; nothing is requested or sent from
 * here. The helpers give an empty string or false for a missing value, and the activity prompt
 * leaves out such facts instead of sending blank ones.
 */
import type { TrainResultItem } from '@/lib/api/records'
import type { OpenInjury } from '@/lib/api/status'
import { isoDurationParts } from '@/lib/durations'
import type { WeekRange } from '@/lib/time'
import { doneKmText } from '@/training/days/day-text'
import type { DoneSession, PlannedSession } from '@/training/days/sessions'

/** Questions that home sends to the coach */

function timeText(text: string | null | undefined): string {
  const { hours, minutes, seconds } = isoDurationParts(text)
  // Parts that are zero drop out: 1 hour, 0 minutes and 5 seconds become 1 小时 5 秒. Without any
  // part the text is empty, and the caller omits the whole fact.
  const parts = [hours && `${hours} 小时`, minutes && `${minutes} 分`, seconds && `${seconds} 秒`]
  return parts.filter(Boolean).join(' ')
}

/**
 * False for null, undefined and NaN, but zero is a value: 0 with % gives the text 0%, which is
 * truthy and so stays among the facts.
 */
const withUnit = (value: number | null | undefined, unit: string, digits = 0) =>
  Number.isFinite(value) && `${value!.toFixed(digits)}${unit}`

export function activityAnalysisPrompt({ trainResult, summary }: TrainResultItem): string {
  // Used twice: as a fact, and to decide whether the coach is asked about the plan at all.
  const completion = withUnit(summary?.completePercentage, '%')
  const aspects = completion ? '训练负荷、计划完成情况与恢复需求' : '训练负荷与恢复需求'
  const facts = [
    ['活动 ID', trainResult.id],
    ['活动名称', trainResult.name],
    ['日期', trainResult.date],
    ['距离', withUnit(summary?.distance, ' 公里', 2)],
    ['运动时间', timeText(summary?.exerciseTime)],
    ['平均心率', withUnit(summary?.avgBPM, ' bpm')],
    ['训练负荷', withUnit(summary?.avgTrainLoad, '')],
    ['计划完成度', completion],
  ].flatMap(([label, value]) => (value ? `- ${label}：${value}` : []))
  return `分析活动 ID ${trainResult.id}，评估${aspects}，给出下次训练建议。\n\n活动信息：\n${facts.join('\n')}`
}

export const weeklyPlanPrompt = ({ dateFrom, dateTo }: WeekRange): string =>
  `生成 ${dateFrom} 至 ${dateTo} 周训练计划：结合近期训练、档案、目标与恢复，输出可应用到日历的结构化计划草案。`

export const injuryAskPrompt = ({ bodySite, days }: OpenInjury): string =>
  `我${bodySite}有伤（第 ${days ?? 1} 天），现在没跑。结合我的身体状态，养伤期间练什么，才不耽误恢复？`

export function todayAskPrompt(session?: PlannedSession | null, done?: DoneSession | null): string {
  // A planned session takes precedence: `done` only matters if no session is given.
  if (!session && done) {
    const { name, km } = done
    const what = `「${name}」练完了${km ? `（${doneKmText(km)} 公里）` : ''}`
    return `今天的${what}。结合我最近的训练和身体状态，接下来怎么安排比较好？`
  }
  if (!session) return '今天没排课。结合我最近的训练和身体状态，今天适合休息还是轻松动一动？'
  const { name, target, isRun } = session
  const what = `「${name}」${target && `（${target}）`}`
  return `今天排了${what}。结合我最近的训练和身体状态，这节课今天怎么${isRun ? '跑' : '练'}比较好？`
}
