/*
 * Turns the view model of an activity into a question for the coach and opens the coach with it.
 * The known figures become a bulleted list, while the opening request names the aspects to look
 * at, which differ for strength training.
 */
import { askCoach } from '@/lib/navigation'
import { quantityText } from '@/training/quantities'
import type { ActivityModel } from './model/useActivityModel'
import type { ActivityViewModel } from './model/view-model'

const factsOf = (activity: ActivityViewModel, isStrength: boolean) => {
  const { avgPace, avgSpeed, relativeLoadScore, avgElevation, elevationRange } = activity
  // A falsy first operand stays in the table as the value, which lets the filter below drop the
  // whole line.
  const facts: [label: string, value: string | number | null | undefined | false, unit?: string][] = [
    ['活动类型：', isStrength && activity.type],
    ['活动名称：', activity.title],
    ['日期：', activity.date],
    ['距离：', activity.distance && quantityText(activity.distance)],
    ['用时：', activity.duration],
    ['平均配速：', avgPace && quantityText(avgPace)],
    ['平均速度：', avgSpeed && quantityText(avgSpeed)],
    ['平均心率：', activity.avgHeartRate, ' bpm'],
    [`平均${activity.cadenceLabel}：`, activity.avgCadence, ` ${activity.cadenceUnit}`],
    ['训练负荷：', activity.absoluteLoad],
    ['相对负荷：', relativeLoadScore, `/100（${activity.relativeLoadLevel ?? '未分级'}）`],
    ['累计爬升：', activity.totalElevationGain, ' m'],
    ['平均海拔：', avgElevation, elevationRange ? ` m · ${elevationRange}` : ' m'],
    ['计划完成度：', activity.trainingCompletion, '%'],
  ]
  // Zero is a real figure and stays, so a completion of 0 gives "0%"; null, undefined, false and
  // empty text drop out.
  return facts.flatMap(([label, value, unit = '']) =>
    value || value === 0 ? `- ${label}${value}${unit}` : [],
  )
}

function focusOf(
  { duration, avgHeartRate, absoluteLoad, trainingCompletion }: ActivityViewModel,
  isStrength: boolean,
) {
  // Compared with null, because a plan that was completed to 0 percent still deserves a mention.
  if (!isStrength) return trainingCompletion === null ? '配速、心率和负荷' : '配速、心率、负荷和计划完成情况'
  const recorded = [duration && '时长', avgHeartRate !== null && '心率', absoluteLoad !== null && '训练负荷']
  return recorded.filter(Boolean).join('、') || '已记录的训练内容'
}

/** The question to the coach, with the figures that the page shows */
export function buildActivityAnalysisPrompt(activity: ActivityViewModel, isStrength: boolean): string {
  const facts = factsOf(activity, isStrength)
  return [
    `请分析这次训练活动的表现，重点看${focusOf(activity, isStrength)}，指出做得好的地方、风险点，以及下一次训练应该怎么调整。`,
    isStrength ? '只依据可读取的记录；缺失的指标请说明，不要补造。' : '',
    facts.length ? `\n\n已知活动信息：\n${facts.join('\n')}` : '',
  ].join('')
}

/**
 * Reads both refs at the moment of the call, so the question matches the figures held then.
 */
export const askForAnalysis = (
  { activityData, strengthConditioning }: Pick<ActivityModel, 'activityData' | 'strengthConditioning'>,
  trainResultId: number,
) =>
  askCoach(buildActivityAnalysisPrompt(activityData.value, strengthConditioning.value), {
    about: { kind: 'ACTIVITY', trainResultId },
  })
