/*
 * Flattens the tree of a workout into lines for display and words what a step asks for.
 * `taskSummaryLines` goes down the tree, handing the zone of a group to its children, so that
 * `stepIntensity` can fall back on it. A step line carries its node, which is what the text
 * functions further down take. An empty target, weight or rest means that there is nothing to
 * show.
 */
import { type TaskTrainingTarget, type TrainTaskNode } from '@/lib/api/records'
import { isRecord, trimmedText } from '@/lib/checks'
import { formatHoursMinutes, formatIsoDurationClock, formatMetres } from '@/lib/durations'
import { zoneIntensityClass, type IntensityClass } from '../zones/anchors'
import { plainSessionText } from '../session/display'
import { childrenOf, isRecoveryStep, intensityText } from './tree'
import { isPlaceholderSessionName, localizeUnits } from './coach-words'
import { zoneFromRunningName, zoneName } from './zone-names'
import { normalizeTrainTarget, trainTargetText } from './targets'

/** A workout as a flat list: its groups, and what each step asks for. */

interface TaskGroupLine {
  depth: number
  name: string
  description: string
  repeatance: number
}

export interface TaskStepLine {
  depth: number
  task: TrainTaskNode
  intensity: IntensityClass
}

export type TaskSummaryLine = TaskGroupLine | TaskStepLine

/**
 * Relies on group lines having no `task` key; a group line that gained one would be taken for a
 * step.
 */
export const isStepLine = (line: TaskSummaryLine): line is TaskStepLine => 'task' in line

/** Without a zone of its own, a recovery is Z1; any other step takes the zone in its name, or else its group's. */
export function stepIntensity(step: TrainTaskNode, groupZone: string | undefined): IntensityClass {
  // The recovery check comes first, or else a recovery in a group named after Z5 would count as an
  // interval.
  const named = isRecoveryStep(step) ? 'Z1' : (zoneFromRunningName(step.name) ?? groupZone)
  // A zone in the intensity value wins even for a recovery. Without a zone from any source, the
  // result is `unknown`.
  return zoneIntensityClass(step.intensityValue?.zone ?? named)
}

/** An outer group that isn't repeated has no line of its own if its name says nothing new. */
export function taskSummaryLines(
  root: TrainTaskNode,
  sessionName: string | null | undefined,
): TaskSummaryLine[] {
  const lines: TaskSummaryLine[] = []

  function add(node: TrainTaskNode, depth: number, groupZone?: string) {
    // The key decides, not its value. A node that has it ends this branch, so children it might
    // have aren't listed.
    if ('targetType' in node) {
      lines.push({ depth, task: node, intensity: stepIntensity(node, groupZone) })
      return
    }
    const name = trimmedText(node.name)
    const repeatance = node.repeatance ?? 1
    const saysNothing = isPlaceholderSessionName(name) || name === trimmedText(sessionName)
    // The children of a frame stay at depth 0, so a frame directly inside another frame is left
    // out as well.
    const isFrame = depth === 0 && repeatance <= 1 && saysNothing
    if (!isFrame) {
      const description = plainSessionText(node.description)
      lines.push({ depth, name: name || '训练组', description, repeatance })
    }
    // A frame passes on its zone although it has no line: steps in an outer group called 阈值强度,
    // like its session, still count as Z3.
    const zone = zoneFromRunningName(name) ?? groupZone
    for (const child of childrenOf(node)) add(child, isFrame ? 0 : depth + 1, zone)
  }

  add(root, 0)
  return lines
}

// ---- What a step asks for ----

type TargetFields = Pick<TaskTrainingTarget, 'duration' | 'value' | 'unit'>

/**
 * Tries the zone's name, then the range, then a bare number. With `from` 240, `value` 250 and
 * neither zone nor mode, the first two are empty and the text is "240".
 */
function zoneOrPace({ intensityValue, zone, value }: TaskTrainingTarget): string {
  const intensity = isRecord(intensityValue) ? intensityValue : {}
  const type = trimmedText(intensity.intensityType)
  // The name depends on the intensity type, which picks the table: Z3 is 阈值强度 for a running pace,
  // but has no name without a type.
  const name = zoneName(trimmedText(intensity.zone ?? zone), type)
  return (
    name || intensityText({ intensityType: type, intensityValue }) || String(intensity.from ?? value ?? '')
  )
}

function heartRateShare({ intensityValue }: TaskTrainingTarget): string {
  return isRecord(intensityValue) ? `${intensityValue.from ?? ''}-${intensityValue.to ?? ''}%` : ''
}

const TARGET_TEXTS: Record<string, (fields: TargetFields, target: TaskTrainingTarget) => string> = {
  TIME: ({ duration }) => formatIsoDurationClock(duration),
  // Any unit other than M counts as kilometres, a missing one too: 0.4 becomes 400 metres.
  DISTANCE: ({ value, unit }) => (value == null ? '' : formatMetres(unit === 'M' ? value : value * 1000)),
  LOAD: ({ value }) => (value == null ? '' : `负荷 ${value}`),
  REPS: ({ value }) => (value && value > 0 ? `${value} 次` : ''),
  HEART_RATE_PERCENT: (_, target) => heartRateShare(target),
  PACE: (_, target) => zoneOrPace(target),
}

function textOfTarget(target: TaskTrainingTarget): string {
  // Each field falls back on its own, so a `targetValue` with a value but no unit still takes the
  // unit of the target.
  const own: TargetFields = isRecord(target.targetValue) ? target.targetValue : {}
  const fields = {
    duration: own.duration ?? target.duration,
    value: own.value ?? target.value,
    unit: own.unit ?? target.unit,
  }
  return TARGET_TEXTS[target.type ?? '']?.(fields, target) ?? ''
}

/** What is to be done, without the step's intensity, which is shown beside it. */
export function stepTargetText(step: TrainTaskNode): string {
  const { trainingTargets, targetType, targetValue, name } = step
  // Once the list has an entry, the step's own target isn't consulted, even if no text remains and
  // the result is empty.
  if (trainingTargets?.length) {
    const texts = trainingTargets.map(textOfTarget)
    // A pace target that reads the same as the step's intensity is dropped, or it would appear
    // twice.
    return texts.filter((text) => text && text !== intensityText(step)).join(' · ')
  }
  if (targetType === 'LOAD') return ''
  const text = trainTargetText(normalizeTrainTarget(targetType, targetValue))
  // 自由训练 is for a free step without a name; a name such as 随便跑 already says what to do.
  return text ?? (targetType === 'FREE' && !trimmedText(name) ? '自由训练' : '')
}

export const stepWeight = ({ targetWeightKg }: TrainTaskNode): string =>
  targetWeightKg == null ? '' : `${targetWeightKg} kg`

export function stepRest({ restSeconds }: TrainTaskNode): string {
  const rest = formatHoursMinutes(restSeconds)
  return rest && `休息 ${rest}`
}

export const stepName = (step: TrainTaskNode): string => localizeUnits(trimmedText(step.name)) || '训练'
